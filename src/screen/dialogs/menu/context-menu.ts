/*
 * Draws a context menu, either as a popover at given coordinates or as a bottom sheet, and returns
 * its root with a `focus` function. Head, reaction row and items are built apart and report
 * through the callbacks handed down to them; a reaction goes the same way as an item, as an id
 * made of `react:` and the emoji. The root has to be on the page before `focus` is called, because
 * a popover is measured and moved into view there.
 */
import { reactionPickerTitle, reactionTitle } from "../../../chat/bubble/reaction-titles";
import {
  buildBlock,
  buildElement,
  type Child,
  classNames,
  optionalSpan,
  presentIf,
} from "../../../core/dom/build-element";
import { buildButton } from "../../../core/dom/button";
import { focusElement } from "../../../core/dom/focus";
import type { ContextMenuItem, ContextMenuPayload, ReactionBar } from "../../../core/model/dialogs/context-menu";
import type { MenuItemId } from "../../../core/model/dialogs/menu-items";
import type { DialogView } from "../dialog-view";
import { handleContextMenuKey } from "./menu-keys";
import { fitContextMenu } from "./menu-placement";

type OnSelect = (itemId: MenuItemId) => void;

interface ContextMenuActions {
  onClose: () => void;
  onSelect: OnSelect;
}

const GENERIC_TITLE = "Меню";

/** A drawn menu, with its focus and its place, serves for as long as this text stays the same. */
export function contextMenuSignature({ title, x, y, items, reactionBar }: ContextMenuPayload, sheet: boolean): string {
  // A sheet ignores the pointer, so its coordinates don't count. For a popover, 10.2 and 10.4 both
  // round to 10 and count as the same place.
  const place = sheet ? "sheet" : [Math.round(x), Math.round(y)];
  // Separators are all alike, hence null. `Boolean` makes a missing flag equal to false.
  // `subLabel` and `meta` are left out, so a change in them alone keeps the signature.
  const entries = items.map(({ separator, id, label, icon, danger, disabled }) =>
    separator ? null : [id, label, icon, Boolean(danger), Boolean(disabled)],
  );
  return JSON.stringify([title, place, entries, reactionBar?.emojis, reactionBar?.active]);
}

function renderHead(title: string, sheet: boolean, onClose: () => void): Child[] {
  // False draws no line. The generic title would tell nothing, yet it still serves as the menu's
  // label for screen readers.
  const titleLine = title !== "" && title !== GENERIC_TITLE && buildBlock("ctx-title ellipsis", title);
  if (!sheet) return [titleLine];
  const close = buildButton("btn btn-icon ctx-close", "×", onClose, { title: "Закрыть", "aria-label": "Закрыть" });
  return [
    buildElement("div", { class: "ctx-handle", "aria-hidden": true }),
    buildBlock("ctx-header", titleLine, close),
  ];
}

/**
 * Picking the active emoji reports the same id as picking it for the first time; whether that sets
 * or takes back the reaction isn't decided here.
 */
function renderReactionRow({ emojis, active }: ReactionBar, onSelect: OnSelect): HTMLElement {
  const pickerTitle = reactionPickerTitle(active);
  return buildElement("div", { class: "ctx-reacts", role: "group", "aria-label": "Реакции" }, [
    ...emojis.map((emoji) =>
      buildButton(classNames("ctx-react", emoji === active && "is-active"), emoji, () => onSelect(`react:${emoji}`), {
        title: reactionTitle(emoji, active),
        "aria-pressed": emoji === active,
      }),
    ),
    buildButton("ctx-react icon-only", "＋", () => onSelect("react_picker"), {
      title: pickerTitle,
      "aria-label": pickerTitle,
    }),
  ]);
}

function renderItem(item: ContextMenuItem, sheet: boolean, onSelect: OnSelect): HTMLElement {
  // Not a button, so the key handling, which collects buttons, passes over it.
  if (item.separator) return buildElement("div", { class: "ctx-sep", role: "separator", "aria-hidden": true });
  const { id, label, icon, subLabel, meta, danger = false, disabled = false } = item;
  // The id in the attribute keeps only ASCII letters, digits, `_`, `:` and `-`, so two ids may
  // look alike there, and null stands for one with nothing left. The click reports the full id.
  const attributes = {
    class: classNames("ctx-item", danger && "ctx-danger", subLabel && "ctx-item-multiline"),
    type: "button",
    role: sheet ? null : "menuitem",
    "data-item-id": id.replace(/[^\w:-]/g, "") || null,
    "data-danger": presentIf(danger),
    disabled: presentIf(disabled),
  };
  const button = buildElement("button", attributes, [
    icon
      ? buildElement("span", { class: "ctx-icon icon-only", "data-glyph": icon, "aria-hidden": true }, [icon])
      : null,
    buildElement("span", { class: "ctx-main" }, [
      optionalSpan("ctx-label ellipsis", label),
      optionalSpan("ctx-sub ellipsis", subLabel),
    ]),
    optionalSpan("ctx-meta", meta),
  ]);
  // A disabled button fires no click, so there is nothing to check here.
  button.addEventListener("click", () => onSelect(id));
  return button;
}

/** A popover at the pointer, or a bottom sheet for fingers. */
export function renderContextMenu(
  payload: ContextMenuPayload,
  sheet: boolean,
  actions: ContextMenuActions,
): DialogView {
  const { onClose, onSelect } = actions;
  const { target, x, y, items, reactionBar } = payload;
  const title = payload.title.trim();
  const attributes = {
    class: classNames("ctx-menu", `ctx-menu-${target.kind}`, sheet && "ctx-menu-sheet", "popover"),
    role: "menu",
    tabindex: -1,
    "aria-label": title || "Контекстное меню",
    "data-target-kind": target.kind,
    "data-menu-layout": sheet ? "compact-sheet" : "popover",
  };
  // An empty reaction bar is left out altogether, since its row would hold the picker button
  // alone.
  const root = buildElement("div", attributes, [
    ...renderHead(title, sheet, onClose),
    reactionBar && reactionBar.emojis.length > 0 && renderReactionRow(reactionBar, onSelect),
    buildBlock("ctx-list", ...items.map((item) => renderItem(item, sheet, onSelect))),
  ]);
  // The starting place is the pointer itself. `fitContextMenu` reads it back from the offsets, so
  // it must be set before `focus` runs.
  if (!sheet) Object.assign(root.style, { left: `${x}px`, top: `${y}px` });
  // The root can hold the focus itself, so the keys work before any item has been reached.
  root.addEventListener("keydown", (event) => handleContextMenuKey(event, root, onClose));

  function focus(): void {
    // Off the page the offsets are 0, and the fit would put the menu in the top left corner.
    if (!sheet) fitContextMenu(root);
    focusElement(root);
  }

  return { root, focus };
}
