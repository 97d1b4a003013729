/*
 * Shows the reactions to one message and lets the user change their own. The dialog keeps only the
 * message's key and id and looks the message up again in each new state, so the chips, hint and
 * buttons follow it while the dialog is open. Chips are cached by emoji.
 */
import { reactionPickerTitle } from "../../../chat/bubble/reaction-titles";
import { renderReactionChip, sortReactionCounts } from "../../../chat/bubble/reactions-bar";
import { buildBlock, buildElement } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { createElementCache, setChildren, setText } from "../../../core/dom/reconcile";
import type { AppActions } from "../../../core/model/app-actions";
import type { AppState } from "../../../core/model/app-state";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import { buildDialog } from "../dialog-frame";
import type { DialogView } from "../dialog-view";

/**
 * Picks the hint from two facts: whether there are chips at all, then whether one of them is the
 * user's own.
 */
function describeChoice(hasReactions: boolean, mine: string | null): string {
  if (!hasReactions) return "Реакций нет (или сообщение ещё не синхронизировано).";
  return mine
    ? "Нажмите реакцию, чтобы заменить; нажмите активную — чтобы убрать."
    : "Нажмите реакцию, чтобы поставить.";
}

/** All reactions to one message. The chat's click handler serves its `data-action` buttons. */
export function renderReactionsModal({ chatKey, msgId }: ModalOf<"reactions">, actions: AppActions): DialogView {
  const line = buildBlock("modal-line modal-copy");
  const group = buildElement("div", { class: "msg-reacts", role: "group", "aria-label": "Реакции" });
  const picker = buildElement("button", { class: "btn", type: "button", "data-action": "modal-react-picker" });
  const close = buildButton("btn btn-primary", "Закрыть", actions.onCloseModal);
  const body = buildBlock("modal-body");
  const buttons = buildBlock("modal-actions");
  const root = buildDialog({ title: "Реакции", onClose: actions.onCloseModal }, [body, buttons]);
  const cache = createElementCache();

  function update({ conversations }: AppState): void {
    // An unknown chat or a message that is not in it gives undefined, which is drawn like a
    // message without reactions.
    const reactions = conversations[chatKey]?.findLast(({ id }) => id === msgId)?.reactions;
    const mine = reactions?.mine || null;
    // The user's own choice is a dependency of each chip, since each is drawn with it: moving from
    // one emoji to another rebuilds them all, while a new count rebuilds just its own chip.
    const chips = (reactions ? sortReactionCounts(reactions) : []).map((entry) =>
      cache.get(entry.emoji, [entry.count, mine], () => renderReactionChip(entry, mine, "modal-react-set")),
    );
    cache.sweep();
    const hasReactions = chips.length > 0;
    setText(line, describeChoice(hasReactions, mine));
    setText(picker, reactionPickerTitle(mine));
    setChildren(group, chips);
    // A false entry draws nothing, so without reactions only the hint and the close button remain.
    setChildren(body, [line, hasReactions && group]);
    setChildren(buttons, [hasReactions && picker, close]);
  }

  return { root, update, focus: () => focusElement(root) };
}
