import { PRODUCT_DOMAIN } from "../network/endpoints";
import { deviceStorage, tabStorage } from "../storage";

/** Earlier builds kept the session token under this name, in both storages and in a cookie. */
const LEGACY_SESSION_KEY = "tolvira_session";

export function purgeLegacySessionStorage(): void {
  deviceStorage.remove(LEGACY_SESSION_KEY);
  tabStorage.remove(LEGACY_SESSION_KEY);
  expireLegacySessionCookie();
}

/** A cookie is only removed by one of the same domain, so every domain it may have had is tried. */
function expireLegacySessionCookie(): void {
  const secure = location.protocol === "https:" ? "; Secure" : "";
  const expired = `${LEGACY_SESSION_KEY}=; Path=/; Max-Age=0; SameSite=Strict${secure}`;
  writeCookie(expired);
  for (const domain of cookieDomainsFor(location.hostname)) writeCookie(`${expired}; Domain=${domain}`);
}

function cookieDomainsFor(hostName: string): string[] {
  const host = hostName.trim().toLowerCase();
  if (!host) return [];
  return host.endsWith(`.${PRODUCT_DOMAIN}`) ? [host, PRODUCT_DOMAIN] : [host];
}

function writeCookie(cookie: string): void {
  try {
    // biome-ignore lint/suspicious/noDocumentCookie: the Cookie Store API is missing on plain http and older iOS
    document.cookie = cookie;
  } catch {
    // Where cookies are blocked there is none to remove.
  }
}
