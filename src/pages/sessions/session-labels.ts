/*
 * Puts a session into words for its card: a title, a short status chip and up to three detail
 * lines. Missing fields fall back to a general word or a dash, or drop out of the text.
 */
import { joinDetails } from "../../core/format/details";
import { NO_LABEL } from "../../core/format/labels";
import { formatShortDateAndTime } from "../../core/format/time/day";
import type { SessionDevice } from "../../core/model/directory";

export const THIS_DEVICE = "Это устройство";

// The order matters: an iPhone also calls itself Mac OS, and Android calls itself Linux.
const PLATFORMS = [
  [/iphone/i, "iPhone"],
  [/ipad/i, "iPad"],
  [/android/i, "Android"],
  [/windows/i, "Windows"],
  [/mac os|macintosh/i, "macOS"],
  [/linux/i, "Linux"],
] as const;

/**
 * A null or blank kind takes the general word; "desktop" becomes "DESKTOP", and only web has a
 * label of its own.
 */
function clientKindLabel(kind: string | null): string {
  const name = kind?.trim().toUpperCase() || "Устройство";
  return name === "WEB" ? "Веб" : name;
}

/**
 * The first matching pattern wins. An agent that matches none is called a browser, while a missing
 * one adds nothing.
 */
function platformLabelFromUserAgent(userAgent: string | null): string {
  if (!userAgent) return "";
  return PLATFORMS.find(([pattern]) => pattern.test(userAgent))?.[1] ?? "Браузер";
}

/**
 * Takes seconds, while the formatter gets milliseconds. Null and zero both give the placeholder.
 */
function formatSessionTime(seconds: number | null): string {
  return (seconds && formatShortDateAndTime(seconds * 1000)) || NO_LABEL;
}

export function sessionCardTitle({ current, client_kind, user_agent }: SessionDevice): string {
  if (current) return THIS_DEVICE;
  const kind = clientKindLabel(client_kind);
  const platform = platformLabelFromUserAgent(user_agent);
  return joinDetails(kind, platform !== kind && platform);
}

export function sessionChipText({ current, online }: SessionDevice): string {
  if (current) return "Текущее";
  return online ? "Онлайн" : "Недавно";
}

/**
 * Without a last use, the time of issue stands in for it. The network and expiry line is empty
 * when both are unknown, and the filter removes it.
 */
export function sessionMetaLines(session: SessionDevice): string[] {
  const { client_kind, client_version, user_agent, online, last_used_at, issued_at, ip_masked, expires_at } = session;
  return [
    joinDetails(
      clientKindLabel(client_kind),
      platformLabelFromUserAgent(user_agent),
      client_version && `v${client_version}`,
    ),
    online ? "Сейчас онлайн" : `Последняя активность: ${formatSessionTime(last_used_at ?? issued_at)}`,
    joinDetails(ip_masked && `Сеть ${ip_masked}`, expires_at !== null && `истекает ${formatSessionTime(expires_at)}`),
  ].filter(Boolean);
}
