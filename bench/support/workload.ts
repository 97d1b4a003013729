import { expect, type Page } from "@playwright/test";
import type { Message, User } from "../../dev/gateway/data/records";
import type { Seeder } from "../../dev/gateway/demo/seeder";
import { historyRow } from "../../dev/gateway/socket/views";
import { openChat } from "../../e2e/support/chat";
import type { TestGateway } from "../../e2e/support/test-gateway";
import { attachMeter } from "./page-meter";

const PHRASES = [
  "Привет! Как дела?",
  "Отправила отчёт за квартал, посмотри, пожалуйста, до вечера",
  "Да",
  "Встречаемся завтра в десять у главного входа. Если буду опаздывать, напишу заранее, а вы начинайте без меня",
  "Спасибо 🙂",
  "Всё описано здесь: https://example.com/docs/start",
  "Хорошо, договорились",
];
const NAMES = ["Вера", "Глеб", "Дарья", "Егор", "Жанна", "Игорь", "Ксения", "Лев"];
const MESSAGE_GAP_SECONDS = 90;
const MESSAGES_PER_TURN = 3;
/** The cache is cut back to its limit only a while after a write, which a shorter calm would take for rest. */
const CACHE_TRIM_WAIT_MS = 2000;

export interface Load {
  messages: number;
  contacts: number;
}

export const LIGHT_LOAD: Load = { messages: 400, contacts: 100 };
export const HEAVY_LOAD: Load = { messages: 10_000, contacts: 2000 };

export const describeLoad = ({ messages, contacts }: Load) => `${messages} messages and ${contacts} contacts`;

export const phrase = (index: number) => PHRASES[index % PHRASES.length] ?? "";

export function seedContacts(seed: Seeder, owner: User, count: number): User[] {
  const contacts = Array.from({ length: count }, (_, index) => seed.user(`${NAMES[index % NAMES.length]} ${index}`));
  seed.contacts(owner, ...contacts);
  return contacts;
}

/** Two people taking turns, with messages of mixed lengths that end now. */
export function seedTalk(seed: Seeder, one: User, other: User, count: number): Message[] {
  const start = Date.now() / 1000 - count * MESSAGE_GAP_SECONDS;
  return Array.from({ length: count }, (_, index) => {
    const [from, to] = Math.floor(index / MESSAGES_PER_TURN) % 2 ? [one, other] : [other, one];
    return seed.message(from, to, phrase(index), { ts: start + index * MESSAGE_GAP_SECONDS });
  });
}

/** Hands the client a whole conversation at once, as if the reader had paged back through it. */
export function pushTalk(gateway: TestGateway, reader: User, peer: User, messages: Message[]): void {
  const rows = messages.map((message) => historyRow(message, reader.id));
  gateway.push(reader, { type: "history_result", peer: peer.id, before_id: 0, has_more: false, rows });
}

/** A new user, at the end of an open chat that holds all its messages, in a page that has come to rest. */
export async function openLoadedChat(gateway: TestGateway, openAs: (user: User) => Promise<Page>, load: Load) {
  const { seed } = gateway;
  const [reader, peer] = [seed.user("Анна"), seed.user("Борис")];
  seed.contacts(reader, peer);
  seedContacts(seed, reader, load.contacts - 1);
  const messages = seedTalk(seed, reader, peer, load.messages);

  const page = await openAs(reader);
  const meter = await attachMeter(page);
  await openChat(page, peer);
  // The client asks for the last message of every chat, a few chats at a time.
  const previewsAsked = () => gateway.received("history", reader).length;
  await expect.poll(previewsAsked).toBeGreaterThanOrEqual(load.contacts);
  await meter.untilQuiet();
  pushTalk(gateway, reader, peer, messages);
  await expect(page.locator(`.msg[data-msg-idx="${load.messages - 1}"]`)).toBeInViewport();
  await meter.untilQuiet(CACHE_TRIM_WAIT_MS);
  // While the browser marks what the start has left behind, everything on the page takes longer.
  await meter.collectGarbage();
  return { page, meter, reader, peer };
}
