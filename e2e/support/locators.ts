// The parts of the screen that tests of every topic look at.

import type { Page } from "@playwright/test";

export const signInPage = (page: Page) => page.locator("#auth-pages");
export const statusLine = (page: Page) => page.locator(".hdr-status");
export const updateAnnouncement = (page: Page) => page.locator(".modal", { hasText: "Обнаружено обновление клиента" });
export const sidebarTab = (page: Page, name: string) => page.locator(".sidebar").getByRole("tab", { name });
export const chatRow = (page: Page, id: string) => page.locator(`.row[data-ctx-id="${id}"]`);

/** The open chat while the user is signed in. While a session resumes, the chat is shown, but sends nothing. */
export const readyChat = (page: Page) => page.locator(".chat:not([aria-busy])");

/** The text of a message in the open chat. */
export const line = (page: Page, text: string) => page.locator(".chat-lines").getByText(text, { exact: true });
