/*
 * Checks what becomes of message text. The link tests go through `renderMessageText`, so finding a
 * link, cutting its end and judging its host are tested together on the finished elements. Where
 * `textContent` is compared with the input, it shows that no character gets lost. The later tests
 * call the post parser, the emoji checks and the message counter directly and compare plain
 * values.
 */
import { expect, test } from "vitest";
import { formatMessageCount } from "../../core/format/message-preview";
import { parseBoardPost } from "./board-markup";
import { isEmojiOnlyText, isPictographsOnly } from "./emoji-only";
import { renderMessageText } from "./message-text";

test.each([false, true])("only web links and mentions become elements (board: %s)", (boardUi) => {
  const text = "<img src=x> javascript:alert(1) (https://a.example/x?y=1). http://[ @ab @abcdefghijklmnopqrst!";
  const element = renderMessageText(text, { boardUi });

  expect(element.textContent).toBe(text);
  expect([...element.querySelectorAll(":not(div)")].map((piece) => [piece.className, piece.textContent])).toEqual([
    ["msg-link", "https://a.example/x?y=1"],
    ["msg-mention", "@abcdefghijklmnop"],
  ]);
  expect(element.querySelector("a")?.rel).toBe("noopener noreferrer");
});

// In the second row the match ends in `)),`. The comma goes first; two closing brackets against
// one opening leave a surplus of 1, so one bracket goes as well and the other stays with the link.
test.each([
  ["«https://a.example/a» и “https://a.example/b”.", ["https://a.example/a", "https://a.example/b"]],
  ["(см. https://a.example/Ключ_(значения)), далее", ["https://a.example/Ключ_(значения)"]],
  ["<https://a.example/a>, (https://a.example/b…)", ["https://a.example/a", "https://a.example/b"]],
  ["https://a.example/%3E https://a.example/…/?a>b", ["https://a.example/%3E", "https://a.example/…/?a>b"]],
  ["https://a.example/\u202Emoc.knab", ["https://a.example/"]],
  ["https://a.example\u200b и https://a.example/b\u2060.", ["https://a.example", "https://a.example/b"]],
  ["https://a.example/@anna?to=b@c.example", ["https://a.example/@anna?to=b@c.example"]],
])("the links of %j end where their addresses do", (text, links) => {
  const anchors = [...renderMessageText(text, { boardUi: false }).querySelectorAll("a")];
  expect(anchors.map((anchor) => anchor.textContent)).toEqual(links);
  expect(anchors.every(({ dir }) => dir === "ltr")).toBe(true);
});

// Signs that resemble a slash may stand behind the host, as in `#╱` and `/ʔ/`, because the host
// pattern looks no further than the first slash, question mark or hash. The `u` with a separate
// accent passes only once `normalize` has joined the two.
test.each([
  "http://[2001:db8::1]:8080/",
  "https://bu\u0308cher_2.xn--p1ai:443?a=b",
  "https://ĐƠN-străße.example#╱",
  "https://вики.рф/ʔ/Ключ",
  "https://%D0%B2%D0%B8%D0%BA%D0%B8.рф",
])("%s is a link as a whole", (text) => {
  expect(renderMessageText(text, {}).querySelector("a")?.textContent).toBe(text);
});

// The first seven fail the host pattern: after the letters of `bank.example`, or after its port,
// comes a sign that neither belongs to a host nor ends one. The last has a plain host and is
// refused for the blanks in its path.
test.each([
  "https://bank.example\u2800\u2800\u2800@evil.example",
  "https://bank.example\u2800\u2800\u2800.evil.example",
  "https:///bank.example\u2044login.evil.example",
  "HTTPS://bank.example:80@evil.example/",
  "https://bank.example\u2571login.evil.example",
  "https://bank.example\u0294login.evil.example",
  "https://bank.example\u200b.evil.example",
  "https://evil.example/\u2800\u2800https://bank.example",
])("%s, which reads as another host, is no link", (text) => {
  const element = renderMessageText(text, {});
  expect(element.textContent).toBe(text);
  expect(element.children).toHaveLength(0);
});

test("the lines of slides and of Apple's notes are drawn as lines", () => {
  expect(renderMessageText("раз\vдва @anna\u2028три", {}).textContent).toBe("раз\nдва @anna\nтри");
});

// Brackets are counted once and the surplus then falls from 20,000 by one per step. Counting anew
// for each bracket would make the work grow with the square of the length.
test("a link with endless brackets does not hold up the page", () => {
  const element = renderMessageText(`https://a.example/${")".repeat(20_000)}`, {});
  expect(element.querySelector("a")?.textContent).toBe("https://a.example/");
});

const paragraph = (...lines: string[]) => ({ kind: "paragraph", lines });
const section = (changelogKind: string, title: string, ...items: string[]) => ({
  kind: "changelog",
  changelogKind,
  title,
  items,
});

test.each([
  ["", [paragraph("")]],
  ["a\r\nb\vc\n\u2028d", [paragraph("a", "b", "c"), paragraph("d")]],
  ["—\n----\n>x\n-y", [{ kind: "divider" }, paragraph("----", ">x", "-y")]],
  ["a\n##\nb\n####### c", [paragraph("a"), paragraph("##", "b", "####### c")]],
  ["## Добавлено:\n\n- a\n b\n\nc", [section("added", "Добавлено:", "a", "b"), paragraph("c")]],
  ["##!\n• a\n# ИСПРАВЛЕНО", [section("fixed", "Исправлено", "a"), section("fixed", "ИСПРАВЛЕНО")]],
  ["###+ a", [{ kind: "heading", level: 3, text: "a" }]],
  [
    "- a\n• b\n> c\n> d",
    [
      { kind: "list", items: ["a", "b"] },
      { kind: "quote", lines: ["c", "d"] },
    ],
  ],
])("the post %j is split into its blocks", (text, blocks) => {
  expect(parseBoardPost(text)).toEqual(blocks);
});

test.each([
  ["❤️ ❤️", true, true],
  ["👍🏽", true, false],
  ["ok 👍", false, false],
  ["1️⃣", false, false],
  [" ", false, false],
])("%s: emoji only in a bubble %s, in a system line %s", (text, inBubble, inSystemLine) => {
  expect([isEmojiOnlyText(text), isPictographsOnly(text)]).toEqual([inBubble, inSystemLine]);
});

// Numbers ending in 1 take the singular, but 11 does not, and 112 follows 12 rather than 2. A
// fraction is cut off, not rounded, and a negative count reads as 0.
test("a count of messages takes the form that its number asks for", () => {
  expect([21, 2.7, 11, 112, -3].map(formatMessageCount).join()).toBe(
    "21 сообщение,2 сообщения,11 сообщений,112 сообщений,0 сообщений",
  );
});
