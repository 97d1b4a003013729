/*
 * Turns a message's reaction counts into a row of buttons: up to twelve emoji chips, a button for
 * the rest when there are more, and one for adding a reaction. No listeners are attached here.
 * Each button names its purpose in `data-action`, and a chip also carries its emoji in
 * `data-emoji`.
 */
import { type Attributes, buildElement, type Child, classNames } from "../../core/dom/build-element";
import type { ChatMessage, MessageReactions } from "../../core/model/message";
import { reactionPickerTitle, reactionTitle } from "./reaction-titles";

export const DEFAULT_REACTION_ORDER: readonly string[] = ["👍", "❤️", "😂", "😮", "😢", "🔥"];

const MAX_CHIPS = 12;

export interface ReactionCount {
  emoji: string;
  count: number;
}

function rank({ emoji }: ReactionCount): number {
  // The match is by exact string, variation selector included. Unlisted emoji all share rank 6,
  // just past the last default at 5, which leaves their order to the count.
  const place = DEFAULT_REACTION_ORDER.indexOf(emoji);
  return place < 0 ? DEFAULT_REACTION_ORDER.length : place;
}

/** The default emoji in their fixed order, then the others by count. */
export function sortReactionCounts({ counts }: MessageReactions): ReactionCount[] {
  // With 🎉 3, 🔥 9 and 👍 1 the order is 👍, 🔥, 🎉. The final comparison by emoji keeps equal counts
  // from depending on the key order of the object.
  return Object.entries(counts)
    .map(([emoji, count]) => ({ emoji, count }))
    .filter(({ count }) => count > 0)
    .sort((a, b) => rank(a) - rank(b) || b.count - a.count || a.emoji.localeCompare(b.emoji));
}

function renderButton(title: string, attributes: Attributes, children: readonly Child[]): HTMLElement {
  // The caller's attributes come last so that they win: a chip replaces the `aria-label` with its
  // emoji and count but keeps the title.
  return buildElement("button", { type: "button", title, "aria-label": title, ...attributes }, children);
}

export function renderReactionChip({ emoji, count }: ReactionCount, mine: string | null, action: string): HTMLElement {
  const isMine = emoji === mine;
  const attributes = {
    class: classNames("msg-react", isMine && "is-active"),
    "data-action": action,
    "data-emoji": emoji,
    "aria-pressed": isMine,
    "aria-label": `${emoji} ${count}`,
  };
  return renderButton(reactionTitle(emoji, mine), attributes, [
    buildElement("span", { class: "msg-react-emoji", "aria-hidden": true }, [emoji]),
    buildElement("span", { class: "msg-react-count" }, [String(count)]),
  ]);
}

export function renderReactionsBar({ reactions }: ChatMessage): HTMLElement | null {
  const entries = reactions ? sortReactionCounts(reactions) : [];
  // Without a positive count there is no bar at all, not even the button for adding.
  if (entries.length === 0) return null;
  const mine = reactions?.mine ?? null;
  // Fifteen entries give 3 and the label "+3"; twelve or fewer give zero or less, and no button.
  const hidden = entries.length - MAX_CHIPS;
  const more = { class: "msg-react msg-react-more", "data-action": "msg-react-more" };
  const add = { class: "msg-react msg-react-add icon-only", "data-action": "msg-react-add" };
  return buildElement("div", { class: "msg-reacts" }, [
    ...entries.slice(0, MAX_CHIPS).map((entry) => renderReactionChip(entry, mine, "msg-react")),
    hidden > 0 && renderButton("Показать все реакции", more, [`+${hidden}`]),
    renderButton(reactionPickerTitle(mine), add, ["＋"]),
  ]);
}
