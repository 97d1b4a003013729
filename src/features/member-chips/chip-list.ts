/*
 * Draws the chips of a member list from its tokens and the directory's findings. Each call takes
 * the whole list: it fetches or builds an element per token, refreshes its status and hands the
 * ordered result to `setChildren`. The returned function owns its cache, so one list needs one
 * such function for its elements to last between draws.
 */
import { buildElement } from "../../core/dom/build-element";
import { createElementCache, setAttribute, setChildren } from "../../core/dom/reconcile";
import { type ChipStatus, getChipStatus, type MemberFindings } from "./member-tokens";

const chipStatusTitle: Record<ChipStatus, string> = {
  ok: "Найден",
  warn: "Найден, но может не добавиться (нет доступа)",
  pending: "Проверка…",
  invalid: "Некорректный формат",
  bad: "Не найден",
};

function buildChip(token: string): HTMLElement {
  // The chip and its remove button both carry the token, so a handler can tell which one was hit
  // without counting positions.
  const chip = { class: "chip icon", role: "button", tabindex: 0, "data-action": "chip-edit", "data-token": token };
  const remove = { class: "chip-remove icon-only", type: "button", "data-action": "chip-remove", "data-token": token };
  return buildElement("span", chip, [
    buildElement("span", { class: "ellipsis" }, [token]),
    buildElement("button", { ...remove, "aria-label": `Удалить: ${token}` }, ["×"]),
  ]);
}

/** Draws one chip per token. A chip keeps its element, and so its focus, when its status changes. */
export function createChipList() {
  const cache = createElementCache();

  return function drawChips(list: HTMLElement, tokens: readonly string[], findings: MemberFindings): void {
    const chips = tokens.map((token) => {
      // The token is the cache key and the builder's sole input; whatever can change later is set
      // below, outside the builder.
      const chip = cache.get(token, [], () => buildChip(token));
      const status = getChipStatus(token, findings);
      setAttribute(chip, "data-status", status);
      setAttribute(chip, "title", chipStatusTitle[status]);
      return chip;
    });
    cache.sweep();
    setChildren(list, chips);
  };
}
