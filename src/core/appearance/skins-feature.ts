/*
 * Switches skin and theme at run time. A change goes to the store first and is then saved and
 * applied, so subscribers hear of it before the page is restyled. An id that the list lacks falls
 * back to the default skin.
 */
import type { AppState, SkinEntry } from "../model/app-state";
import type { Store } from "../store";
import { applySkin, DEFAULT_SKIN_ID, DEFAULT_SKIN_TITLE, normalizeSkinId, saveSkin } from "./skin";
import { loadSkinList } from "./skin-list";
import { applyTheme, saveTheme } from "./theme";

const THEME_NAMES = { light: "светлая", dark: "тёмная" };

export function createSkinsFeature({ store }: { store: Store }) {
  /** Loads the list of skins, and gives up a stored skin that the client no longer ships. */
  async function initSkins(): Promise<void> {
    const skins = await loadSkinList();
    // Without a list the stored skin cannot be judged, so it stays.
    if (!skins) return;
    store.set({ skins });
    if (findSkin(store.get(), store.get().skin)) return;
    store.set({ skin: DEFAULT_SKIN_ID });
    keepSkin(DEFAULT_SKIN_ID);
  }

  function setSkin(wantedId: string): void {
    const { id, title } = findSkin(store.get(), wantedId) ?? { id: DEFAULT_SKIN_ID, title: DEFAULT_SKIN_TITLE };
    store.set({ skin: id, status: `Скин: ${title}` });
    keepSkin(id);
  }

  function setTheme(value: string): void {
    // Anything but exactly "light" means dark, "LIGHT" included.
    const theme = value === "light" ? "light" : "dark";
    store.set({ theme, status: `Тема: ${THEME_NAMES[theme]}` });
    saveTheme(theme);
    applyTheme(theme);
  }

  return { initSkins, setSkin, setTheme };
}

export type SkinsFeature = ReturnType<typeof createSkinsFeature>;

function findSkin({ skins }: AppState, id: string): SkinEntry | undefined {
  // Only the wanted id is normalised; the listed ids are compared as they stand.
  return skins.find((skin) => skin.id === normalizeSkinId(id));
}

function keepSkin(id: string): void {
  saveSkin(id);
  applySkin(id);
}
