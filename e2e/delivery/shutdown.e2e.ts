/*
 * Plays a machine shutdown after which browser storage falls back to an older state. A message, a
 * file and a draft are made while the gateway is down, and localStorage is copied at that moment.
 * Then the connection returns, the work goes out and more is changed, so the copy is stale when
 * the restart receives it. The chat must still show the later state, and the server must hold each
 * text once.
 */
import { expect } from "@playwright/test";
import { composer, openChat, say } from "../support/chat";
import { restartComputer } from "../support/device/crash";
import { fileRow, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { line } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { signIn } from "../support/sign-in";

test("after a shutdown that took back what the browser had not yet written to the disk, everything is as it was", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Ты где?");
  seed.message(boris, anna, "Забудь");
  const evening = await openAs(anna);
  await openChat(evening, boris);
  gateway.jam(anna, "requests", "file_offer");
  await shareFile(evening, "Билет.pdf", "application/pdf", Buffer.alloc(1000));
  const comeBack = gateway.goDown();
  await say(evening, "Еду");
  await composer(evening).fill("Старое");
  const storage = () => evening.evaluate(() => ({ ...localStorage }));
  // The copy below is worth taking only once all three are in storage; without this wait it could
  // miss one.
  for (const waiting of ["Еду", "Билет.pdf", "Старое"])
    await expect.poll(async () => JSON.stringify(await storage())).toContain(waiting);
  const kept = await storage();

  comeBack();
  await gateway.waitFor("send");
  await chooseFromMenu(line(evening, "Забудь"), "msg_delete_local");
  await say(evening, "Старое");
  await composer(evening).fill("Захвати хлеба");
  // The newer state must have been written too, or the restart would have nothing to take back.
  for (const later of ["Захвати хлеба", "uploaded"])
    await expect.poll(async () => JSON.stringify(await storage())).toContain(later);

  const morning = await restartComputer(evening, kept);
  await signIn(morning, anna);
  await openChat(morning, boris);
  await expect(composer(morning)).toHaveValue("Захвати хлеба");
  for (const text of ["Ты где?", "Еду", "Старое"]) await expect(line(morning, text)).toHaveCount(1);
  await expect(fileRow(morning, "Билет.pdf")).toHaveCount(1);
  await expect(line(morning, "Забудь")).toBeHidden();
  await say(morning, "Доброе утро");
  // Whatever still waited would have gone out before it.
  await expect
    .poll(() => [...gateway.db.messages.values()].flatMap(({ text }) => text || []))
    .toEqual(["Ты где?", "Забудь", "Еду", "Старое", "Доброе утро"]);
});
