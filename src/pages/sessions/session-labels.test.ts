/*
 * Checks the texts that describe a session, from one with no known fields to the current device.
 * Each case overrides some fields of a blank session and lists the card title, the chip and then
 * the detail lines in one array, so a line that should be dropped shows up as an extra entry.
 */
import { expect, test } from "vitest";
import type { SessionDevice } from "../../core/model/directory";
import { sessionCardTitle, sessionChipText, sessionMetaLines } from "./session-labels";

const UNKNOWN: SessionDevice = {
  current: false,
  online: false,
  client_kind: null,
  client_version: null,
  user_agent: null,
  ip_masked: null,
  issued_at: null,
  last_used_at: null,
  expires_at: null,
};
/**
 * Months count from zero, so 2 is March. The date is built in local time and divided by 1000, as
 * sessions keep seconds.
 */
const MARCH = new Date(2026, 2, 5, 14, 7).getTime() / 1000;

test.each<[Partial<SessionDevice>, string[]]>([
  [{}, ["Устройство", "Недавно", "Устройство", "Последняя активность: —"]],
  [
    { current: true, online: true, client_kind: "desktop", client_version: "1.2", ip_masked: "10.0.*.*" },
    ["Это устройство", "Текущее", "DESKTOP · v1.2", "Сейчас онлайн", "Сеть 10.0.*.*"],
  ],
  [
    { client_kind: "pwa", user_agent: "iPhone; like Mac OS X", issued_at: MARCH, expires_at: MARCH + 60 },
    ["PWA · iPhone", "Недавно", "PWA · iPhone", "Последняя активность: 05.03, 14:07", "истекает 05.03, 14:08"],
  ],
  [
    { online: true, client_kind: "web", user_agent: "Linux; Android 14" },
    ["Веб · Android", "Онлайн", "Веб · Android", "Сейчас онлайн"],
  ],
])("the session %o is described", (fields, texts) => {
  const session = { ...UNKNOWN, ...fields };
  expect([sessionCardTitle(session), sessionChipText(session), ...sessionMetaLines(session)]).toEqual(texts);
});
