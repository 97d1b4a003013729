import { buildElement, classNames } from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import { createElementCache, setChildren, setHidden, setText } from "../../../core/dom/reconcile";
import type { SelectionKind } from "./selection";
import type { SelectionAction } from "./selection-actions";

const CHOICE_LABELS = { history: "Выбрать историю", server: "Выбрать сервер" };

export function createSelectionBar(onSwitch: (kind: SelectionKind | null) => void) {
  const root = buildElement("div", { class: "search-selection hidden" });
  const cancel = buildButton("btn btn-small", "Отмена", () => onSwitch(null));
  const counter = buildElement("span", { class: "search-selection-count", role: "status" });
  const actionRow = buildElement("div", { class: "search-selection-actions" });
  const buttons = createElementCache();
  /** A button outlives the draw that made it, so it looks up what it stands for at the click. */
  let current: readonly SelectionAction[] = [];

  function drawButtons(actions: readonly SelectionAction[]): HTMLElement[] {
    current = actions;
    const drawn = actions.map(({ label, danger }) => {
      const run = () => current.find((action) => action.label === label)?.run();
      return buttons.get(label, [], () => buildButton(classNames("btn btn-small", danger && "btn-danger"), label, run));
    });
    buttons.sweep();
    return drawn;
  }

  function show(children: readonly HTMLElement[]): void {
    const hadFocus = root.contains(document.activeElement);
    setHidden(root, children.length === 0);
    setChildren(root, children);
    // The pressed button has just left the bar; the keyboard must not be left nowhere.
    if (hadFocus && !root.contains(document.activeElement)) focusElement(children[0]);
  }

  /** Outside selection mode: a way in for each kind of row on the page. */
  function drawChoices(kinds: readonly SelectionKind[]): void {
    const labelOf = (kind: SelectionKind) => (kinds.length > 1 ? CHOICE_LABELS[kind] : "Выбрать");
    show(drawButtons(kinds.map((kind) => ({ label: labelOf(kind), run: () => onSwitch(kind) }))));
  }

  function thenLeave(action: SelectionAction): SelectionAction {
    function run(): void {
      action.run();
      onSwitch(null);
    }
    return { ...action, run };
  }

  function drawActions(count: number, actions: readonly SelectionAction[]): void {
    setText(counter, `Выбрано: ${count}`);
    show([cancel, counter, actionRow]);
    setChildren(actionRow, drawButtons(actions.map(thenLeave)));
  }

  return { root, drawChoices, drawActions };
}
