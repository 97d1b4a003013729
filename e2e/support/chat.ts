import { expect, type Page } from "@playwright/test";
import type { Room, User } from "../../dev/gateway/data/records";
import { chatRow, sidebarTab } from "./locators";

const ROOM_TABS = { group: "Группы", board: "Каналы" };

/** Turns the sidebar to the tab that lists this chat. */
export async function showTabOf(page: Page, chat: User | Room): Promise<void> {
  const tab = "members" in chat ? ROOM_TABS[chat.kind] : "Контакты";
  await sidebarTab(page, tab).click();
}

export async function openChat(page: Page, chat: User | Room): Promise<void> {
  await showTabOf(page, chat);
  await chatRow(page, chat.id).first().click();
  await expect(page.locator(".chat-lines > [data-msg-idx]").last()).toBeInViewport();
}

export const sendButton = (page: Page) => page.locator('[data-action="composer-send"]');

export const composer = (page: Page) => page.locator(".input-wrap textarea");

/** Opens a chat that may hold no message yet, and waits for the caret. */
export async function openChatToWrite(page: Page, chat: User | Room): Promise<Page> {
  await showTabOf(page, chat);
  await chatRow(page, chat.id).click();
  await expect(composer(page)).toBeFocused();
  return page;
}

export async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await composer(page).press("Enter");
}

/** Resolves once the browser has laid out, and reported, whatever was just changed. */
export function afterPaint(page: Page): Promise<unknown> {
  return page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
}

/** Scrolls as the user's hand does, to a position or, when negative, to that far above the bottom. */
export async function scrollChatTo(page: Page, px: number): Promise<void> {
  await page.locator(".chat-host").evaluate((host, to) => {
    host.dispatchEvent(new WheelEvent("wheel"));
    host.scrollTop = to < 0 ? host.scrollHeight - host.clientHeight + to : to;
  }, px);
  await afterPaint(page);
}

export function distanceFromBottom(page: Page): Promise<number> {
  return page.locator(".chat-host").evaluate((host) => host.scrollHeight - host.clientHeight - host.scrollTop);
}

/** The texts of the messages in view, with their heights on the screen. */
export function messagesInView(page: Page): Promise<{ text: string; y: number }[]> {
  return page.locator(".chat-host").evaluate((host) => {
    const view = host.getBoundingClientRect();
    return [...host.querySelectorAll(".msg-text")]
      .map((text) => ({ text: text.textContent, y: text.getBoundingClientRect().top }))
      .filter(({ y }) => y >= view.top && y < view.bottom);
  });
}
