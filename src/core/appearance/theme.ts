/*
 * Chooses the theme to start with, stores the user's choice and puts a theme on the page. Saving
 * and applying are separate steps, so a theme can be shown without becoming the stored choice.
 */
import type { Theme } from "../model/app-state";
import { deviceStorage } from "../platform/storage";
import { asOneOf, asText } from "../readers";
import { BUILT_IN_SKINS, normalizeSkinId } from "./skin";
import { scheduleThemeColorSync } from "./theme-color";

const THEME_KEY = "tolvira_theme";
const THEMES = ["light", "dark"] as const;

/** The user's choice; without one, the built-in skins start light and every other dark. */
export function resolveInitialTheme(skin: string): Theme {
  // Lower-casing lets a stored "Dark" count as "dark".
  const stored = asOneOf(asText(deviceStorage.get(THEME_KEY)).toLowerCase(), THEMES);
  return stored ?? (BUILT_IN_SKINS.some(({ id }) => id === normalizeSkinId(skin)) ? "light" : "dark");
}

export function saveTheme(theme: Theme): void {
  deviceStorage.set(THEME_KEY, theme);
}

export function applyTheme(theme: Theme): void {
  document.documentElement.setAttribute("data-theme", theme);
  scheduleThemeColorSync();
}
