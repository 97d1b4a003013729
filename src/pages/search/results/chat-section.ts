/*
 * Draws one card of matching contacts, groups or boards out of a local search result; `list` picks
 * the texts and the field of the result to read. Rows come from a cache keyed by target id, with
 * title, sub, online flag and avatar revision as the inputs that call for a new one. With no match
 * the caller gets null in place of a card.
 */
import { buildElement } from "../../../core/dom/build-element";
import { createElementCache } from "../../../core/dom/reconcile";
import type { ChatTarget } from "../../../core/model/chat-target";
import type { LocalSearchResult } from "../local/local-search";
import type { ChatHit } from "../local/rank-chats";
import { buildChatSummary, buildNote, buildPresenceDot, buildResultRow, createSection } from "./result-parts";

const TEXTS = {
  contacts: { title: "Контакты", counted: "контактов" },
  groups: { title: "Группы", counted: "групп" },
  boards: { title: "Доски", counted: "досок" },
};

/** The user's own contacts, groups or boards that match. */
export function createChatSection(list: keyof typeof TEXTS, onSelectTarget: (target: ChatTarget) => void) {
  const drawSection = createSection("search-group-contacts");
  const items = createElementCache();
  const { title, counted } = TEXTS[list];

  function buildItem(hit: ChatHit): HTMLElement {
    const content = buildChatSummary(hit);
    if (list === "contacts") content.push(buildElement("span", { class: "row-tail" }, [buildPresenceDot(hit.online)]));
    return buildResultRow("row", content, () => onSelectTarget(hit.target)).item;
  }

  return function draw(local: LocalSearchResult, avatarsRev: number): HTMLElement | null {
    const rows = local[list].map((hit) =>
      items.get(hit.target.id, [hit.title, hit.sub, hit.online, avatarsRev], () => buildItem(hit)),
    );
    // Stands before the early return, so that an empty result is swept from the cache too.
    items.sweep();
    if (rows.length === 0) return null;
    const total = local.totals[list];
    // With 50 matches in the totals and 20 rows in the list, the note says that the first 20 are
    // shown. Otherwise this is false, which the section takes as no child.
    const cutNote = total > rows.length && buildNote(`Показаны первые ${rows.length} ${counted}`);
    return drawSection(`${title} (${total})`, [...rows, cutNote]);
  };
}
