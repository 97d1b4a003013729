import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import type { Seeder } from "../../dev/gateway/demo/seeder";
import { openChat } from "../../e2e/support/chat";
import { attachMeter } from "./page-meter";
import { seedContacts, seedTalk } from "./workload";

const CHATS = 5;
/** More than a preview or a skeleton has. */
const FIRST_PAGE_LINES = 50;

/** A user who has had each of a few chats open, in the order of `peerIds`. */
export async function visitChats(seed: Seeder, openAs: (user: User) => Promise<Page>, messagesPerChat: number) {
  const reader = seed.user("Анна");
  const peers = seedContacts(seed, reader, CHATS);
  for (const peer of peers) seedTalk(seed, reader, peer, messagesPerChat);

  const page = await openAs(reader);
  const meter = await attachMeter(page);
  for (const peer of peers) {
    await openChat(page, peer);
    await expect(
      page.locator(`.chat-host[data-chat-key$="${peer.id}"] .chat-lines > .msg`).nth(FIRST_PAGE_LINES),
    ).toBeAttached();
  }
  await meter.untilQuiet();
  return { page, meter, peerIds: peers.map(({ id }) => id) };
}
