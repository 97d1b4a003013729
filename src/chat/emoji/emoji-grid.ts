/*
 * Draws emoji sections in one scrolling pane with a tab for each, and keeps the two in step.
 * Scrolling marks the tab of the section reached, and pressing a tab scrolls to its section. Emoji
 * clicks are caught once on the pane and passed to `onPick`. `renderSections` does not mark a tab
 * itself, so `followScroll` has to be called after it.
 */
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { createElementCache, setAttribute, setChildren } from "../../core/dom/reconcile";
import type { EmojiSection } from "./emoji-catalogue";

/** A section counts as reached a little before its title touches the top. */
const ACTIVE_MARGIN_PX = 8;
/**
 * Kept below the active margin so that a section jumped to counts as reached: one at 300 is
 * scrolled to 296, and 300 is within 296 + 8.
 */
const SCROLL_MARGIN_PX = 4;

function buildSection({ id, title, items }: EmojiSection): HTMLElement {
  const buttons = items.map((emoji) =>
    buildElement(
      "button",
      { class: "emoji-btn", type: "button", role: "option", "data-emoji": emoji, title: emoji, "aria-label": emoji },
      [emoji],
    ),
  );
  return buildElement("section", { class: "emoji-section", id: `emoji-section-${id}`, "data-section": id }, [
    buildElement("div", { class: "emoji-section-title" }, [title]),
    buildElement("div", { class: "emoji-grid", role: "listbox", "aria-label": title }, buttons),
  ]);
}

/** The scrolling sections of the picker, and the tabs that follow and steer the scrolling. */
export function createEmojiGrid(onPick: (emoji: string) => void) {
  const tabs = buildElement("div", { class: "emoji-tabs", role: "tablist", "aria-label": "Категории эмодзи" });
  const content = buildElement("div", { class: "emoji-content", role: "tabpanel", "aria-label": "Список эмодзи" });
  const keptTabs = createElementCache();
  const keptSections = createElementCache();
  // Queried anew at each use, because a redraw may replace the sections.
  const drawnSections = () => [...content.querySelectorAll<HTMLElement>(".emoji-section")];
  let activeId = "recent";

  function activateTab(id: string): void {
    activeId = id;
    for (const tab of tabs.children) {
      const isActive = tab.getAttribute("data-emoji-section") === id;
      tab.classList.toggle("is-active", isActive);
      setAttribute(tab, "aria-selected", String(isActive));
    }
  }

  function followScroll(): void {
    const drawn = drawnSections();
    // Sections stand in order of offset, so the last one that qualifies is the current one. With
    // offsets 0, 300 and 700 and a scroll of 295, the limit is 303 and the second wins. If none
    // qualifies the first is taken, and with nothing drawn the active tab stays.
    const reached = drawn.findLast(({ offsetTop }) => offsetTop <= content.scrollTop + ACTIVE_MARGIN_PX) ?? drawn[0];
    activateTab(reached?.dataset.section ?? activeId);
  }

  function scrollToSection(id: string): void {
    // The tab is marked even when a search has filtered its section out, in which case nothing
    // scrolls.
    activateTab(id);
    const section = drawnSections().find(({ dataset }) => dataset.section === id);
    if (section) content.scrollTo({ top: Math.max(0, section.offsetTop - SCROLL_MARGIN_PX), behavior: "smooth" });
  }

  function buildTab({ id, title, icon }: EmojiSection): HTMLElement {
    return buildButton("emoji-tab", icon, () => scrollToSection(id), {
      role: "tab",
      title,
      "data-emoji-section": id,
    });
  }

  /** Every section has a tab, whether or not it is among the `shown` ones. */
  function renderSections(all: readonly EmojiSection[], shown: readonly EmojiSection[], emptyText: string): void {
    const tabElements = all.map((section) => {
      const tab = keptTabs.get(section.id, [], () => buildTab(section));
      const isShown = shown.some(({ id }) => id === section.id);
      // A tab whose section is not drawn must not refer to an element id that is absent from the
      // page.
      setAttribute(tab, "aria-controls", isShown ? `emoji-section-${section.id}` : null);
      return tab;
    });
    // The items go along with the id because they can differ between two draws of the same
    // section.
    const sections = shown.map((section) => keptSections.get(section.id, section.items, () => buildSection(section)));
    keptTabs.sweep();
    keptSections.sweep();
    setChildren(tabs, tabElements);
    setChildren(content, sections.length > 0 ? sections : [buildElement("div", { class: "emoji-empty" }, [emptyText])]);
  }

  content.addEventListener("scroll", followScroll, { passive: true });
  // A phone's keyboard goes with the focus, and the picker would move under the finger.
  content.addEventListener("mousedown", (event) => event.preventDefault());
  content.addEventListener("click", (event) => {
    // An emoji button holds only text, so the click's target is the button itself; titles and gaps
    // have no `data-emoji` and are ignored.
    const emoji = event.target instanceof HTMLElement && event.target.dataset.emoji;
    if (!emoji) return;
    event.preventDefault();
    onPick(emoji);
  });

  return { tabs, content, renderSections, followScroll };
}
