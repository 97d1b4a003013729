import { randomBytes } from "node:crypto";
import { expect } from "@playwright/test";
import type { User } from "../../../dev/gateway/data/records";
import { sha256, shareFile } from "../files";
import type { TestGateway } from "../test-gateway";
import { RECOVERY_MS, readAllLines, readLastLines, type Seat, say, whenOnline } from "./seat";

const FILE_BYTES = 300 * 1024;
const TAIL_LINES = 60;

/** What the users have sent, and the checks that it all arrived. Every message has a mark of its own, such as "№7.". */
export function createConversation(gateway: TestGateway, seats: Seat[]) {
  /** The marks in the order of sending, by the page that they were typed in. */
  const sent = new Map<Seat["page"], string[]>();
  const stored = () => [...gateway.db.messages.values()];
  const markOf = ({ text, file }: ReturnType<typeof stored>[number]) => file?.name.replace("bin", "") ?? text;
  const storedLines = () => stored().map((message) => `${message.id} ${markOf(message)}`);
  const texts = new Set<string>();
  let count = 0;

  function nextMark({ page }: Seat): string {
    const mark = `№${++count}.`;
    sent.set(page, [...(sent.get(page) ?? []), mark]);
    return mark;
  }

  /** These seats send one message each, at the same moment. But a user has one keyboard, and a draft shows in all tabs. */
  async function talk(speakers: Seat[]): Promise<string[]> {
    const typed = speakers.map((seat) => ({ seat, mark: nextMark(seat) }));
    for (const { mark } of typed) texts.add(mark);
    const typeAll = async (user: User) => {
      for (const { seat, mark } of typed) if (seat.user === user) await say(seat, mark);
    };
    await Promise.all([...new Set(speakers.map(({ user }) => user))].map(typeAll));
    return typed.map(({ mark }) => mark);
  }

  function expectArrived(marks: string[]): Promise<void> {
    return expect.poll(() => stored().map(markOf)).toEqual(expect.arrayContaining(marks));
  }

  /** A file has no outbox: its sender stays until the server has all of it. */
  async function sendFile(seat: Seat): Promise<void> {
    const bytes = randomBytes(FILE_BYTES);
    const name = `${nextMark(seat)}bin`;
    await whenOnline(seat);
    await shareFile(seat.page, name, "application/octet-stream", bytes);
    const digest = () => stored().find(({ file }) => file?.name === name)?.file?.sha256;
    await expect.poll(digest, { message: `${name} is uploaded`, timeout: RECOVERY_MS }).toBe(sha256(bytes));
  }

  async function expectEachStoredOnce(): Promise<void> {
    const marks = () => stored().map(markOf);
    await expect.poll(() => marks().sort(), { timeout: RECOVERY_MS }).toEqual([...sent.values()].flat().sort());
    for (const ofPage of sent.values()) {
      const typed = ofPage.filter((mark) => texts.has(mark));
      expect(
        marks().filter((mark) => typed.includes(mark)),
        "one tab's texts keep their order",
      ).toEqual(typed);
    }
  }

  /** Nothing waits any longer, and every tab shows the newest messages as the server has them. */
  async function expectSettled(): Promise<void> {
    await expectEachStoredOnce();
    for (const seat of seats) {
      const outbox = () => seat.page.evaluate((id) => localStorage.getItem(`tolvira_outbox_v1:${id}`), seat.user.id);
      await expect.poll(outbox, { timeout: RECOVERY_MS }).toBe("{}");
      const tail = () => readLastLines(seat, TAIL_LINES);
      const message = `the end of the chat in tab ${seats.indexOf(seat)}`;
      await expect.poll(tail, { message, timeout: RECOVERY_MS / 3 }).toEqual(storedLines().slice(-TAIL_LINES));
    }
    await expectEachStoredOnce();
  }

  async function expectShownWhole(seat: Seat): Promise<void> {
    const lines = storedLines();
    expect(await readAllLines(seat, lines[0] ?? ""), `the chat in tab ${seats.indexOf(seat)}`).toEqual(lines);
  }

  return { talk, expectArrived, sendFile, expectSettled, expectShownWhole, count: () => count };
}

export type Conversation = ReturnType<typeof createConversation>;
