/**
 * The session token lives in this module's memory and nowhere else in the page: a reload signs the user
 * out. Only the desktop shell may keep it, and gives it back after a Touch ID check.
 */
import { asRecord, asText } from "../../readers";
import { askBridge, bridgeOffers, readBridge } from "../shells/bridge-access";
import { getDesktopBridge } from "../shells/desktop-bridge";
import { purgeLegacySessionStorage } from "./legacy-session";

const SESSION_TOKEN_PATTERN = /^[\w-]{16,512}$/;
const TOUCH_ID_PROMPT = "Войти в Толвиру";

let heldToken: string | null = null;

function validateSessionToken(value: unknown): string | null {
  const token = asText(value);
  return SESSION_TOKEN_PATTERN.test(token) ? token : null;
}

export function getSessionToken(): string | null {
  purgeLegacySessionStorage();
  return heldToken;
}

/** An invalid value changes nothing. */
export function setSessionToken(value: unknown): void {
  const token = validateSessionToken(value);
  if (!token) return;
  hold(token);
  void askBridge(getDesktopBridge(), "saveSessionToken", token);
}

export function dropSessionToken(): void {
  hold(null);
  void askBridge(getDesktopBridge(), "clearSessionToken");
}

export function canUnlockSessionWithTouchId(): boolean {
  const bridge = getDesktopBridge();
  return Boolean(readBridge(bridge, "features")?.touchId) && bridgeOffers(bridge, "unlockSession");
}

export async function hasTouchIdSession(): Promise<boolean> {
  const { available, touchId } = asRecord(await askBridge(getDesktopBridge(), "hasSessionToken"));
  return Boolean(available && touchId);
}

export async function unlockSessionWithTouchId(): Promise<string | null> {
  const answer = asRecord(await askBridge(getDesktopBridge(), "unlockSession", TOUCH_ID_PROMPT));
  const token = answer.ok ? validateSessionToken(answer.token) : null;
  if (token) hold(token);
  return token;
}

function hold(token: string | null): void {
  heldToken = token;
  purgeLegacySessionStorage();
}
