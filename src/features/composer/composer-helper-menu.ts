/*
 * Opens the context menu for the reply or forward that is pending in the composer, at a point the
 * caller gives. The state decides which of the two fixed item lists is shown, and the menu itself
 * is only a `context_menu` dialog written to the store.
 */
import type { ContextMenuItem } from "../../core/model/dialogs/context-menu";
import { withDialog } from "../../core/model/state/dialogs";
import { resolveComposerHelperDraft } from "../../core/model/state/helper-draft";
import type { Store } from "../../core/store";

/**
 * The keys match the helper draft's `kind`, which picks the menu. Both lists use the same cancel
 * id, so one handler can serve either.
 */
const HELPER_MENUS: Record<"reply" | "forward", { title: string; items: ContextMenuItem[] }> = {
  reply: {
    title: "Ответ",
    items: [
      { id: "composer_helper_show_message", label: "Показать сообщение", icon: "↥" },
      { id: "composer_helper_reply_another", label: "Ответить на другое", icon: "↩" },
      { id: "composer_helper_quote", label: "Цитировать", icon: "❝" },
      { id: "composer_helper_cancel", label: "Не отвечать", icon: "×", danger: true },
    ],
  },
  forward: {
    title: "Переслано",
    items: [{ id: "composer_helper_cancel", label: "Отменить", icon: "×", danger: true }],
  },
};

interface HelperMenuOptions {
  store: Store;
  markUserActivity: () => void;
}

/** The menu of the bar above the composer. */
export function createComposerHelperMenuFeature({ store, markUserActivity }: HelperMenuOptions) {
  function openComposerHelperMenu(x: number, y: number): void {
    const { modal, selected } = store.get();
    const helper = resolveComposerHelperDraft(store.get());
    // An open dialog is not replaced, and without a selected chat or a helper there is nothing to
    // act on. These cases return before the activity is marked.
    if (modal || !selected || !helper) return;
    markUserActivity();
    const target = { kind: "composer_helper", id: selected.id } as const;
    const payload = { x, y, target, ...HELPER_MENUS[helper.kind] };
    store.set((state) => withDialog(state, { kind: "context_menu", payload }));
  }

  return { openComposerHelperMenu };
}

export type ComposerHelperMenuFeature = ReturnType<typeof createComposerHelperMenuFeature>;
