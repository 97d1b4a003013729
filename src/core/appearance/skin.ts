import { buildElement } from "../dom/build-element";
import { deviceStorage } from "../platform/storage";
import { asText } from "../readers";
import { scheduleThemeColorSync } from "./theme-color";

export const DEFAULT_SKIN_ID = "tolvira-modern";
export const DEFAULT_SKIN_TITLE = "Tolvira Modern";

/** Offered until the list that ships with the client has loaded. */
export const BUILT_IN_SKINS = [
  { id: DEFAULT_SKIN_ID, title: DEFAULT_SKIN_TITLE },
  { id: "velmora-exact", title: "Velmora (точный)" },
];

const SKIN_KEY = "tolvira_skin";
const SKIN_LINK_ID = "tolvira-skin-css";
/** The id becomes a file name, so it may hold nothing that needs escaping. */
const SKIN_ID_PATTERN = /^[a-z0-9_-]{1,32}$/;

export function normalizeSkinId(value: unknown): string {
  const id = asText(value).toLowerCase();
  return id !== "default" && SKIN_ID_PATTERN.test(id) ? id : DEFAULT_SKIN_ID;
}

export function loadStoredSkin(): string {
  return normalizeSkinId(deviceStorage.get(SKIN_KEY));
}

export function saveSkin(id: string): void {
  deviceStorage.set(SKIN_KEY, normalizeSkinId(id));
}

export function applySkin(id: string): void {
  const skin = normalizeSkinId(id);
  document.documentElement.setAttribute("data-skin", skin);
  const href = `./skins/${skin}.css`;
  const link = document.getElementById(SKIN_LINK_ID) ?? appendSkinLink();
  // Adding the same listener again is a no-op, so these never pile up.
  link.addEventListener("load", scheduleThemeColorSync);
  link.addEventListener("error", scheduleThemeColorSync);
  if (link.getAttribute("href") !== href) link.setAttribute("href", href);
  scheduleThemeColorSync();
}

function appendSkinLink(): HTMLElement {
  return document.head.appendChild(buildElement("link", { id: SKIN_LINK_ID, rel: "stylesheet" }));
}
