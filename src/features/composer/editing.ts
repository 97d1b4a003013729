import type { EditingState } from "../../core/model/composer";
import { getSelectedChatKey, getSelectedChatKeyAllowingMenu } from "../../core/model/state/selected-chat";
import { protectLiveWork } from "../../core/platform/updates/live-work";
import type { Store } from "../../core/store";
import { HOUR_MS } from "../../core/units";
import type { ComposerInputStateFeature } from "./composer-input";

interface EditingOptions {
  store: Store;
  composerInputStateFeature: ComposerInputStateFeature;
  scheduleFocusComposer: () => void;
}

/** While a sent message is being edited it takes the composer's place; the unsent text waits in `prevDraft`. */
export function createEditingFeature({ store, composerInputStateFeature, scheduleFocusComposer }: EditingOptions) {
  /** What the server has refused, by message, with the text that the message had then. */
  const refusedEdits = new Map<number, { text: string; line?: string; refusedAt: number }>();
  protectLiveWork(() => {
    const { editing, waitingEdits } = store.get();
    if (editing !== null || Object.keys(waitingEdits).length > 0) return true;
    // Nobody may ever take up a refused edit again, so it must not hold restarts back for good.
    return [...refusedEdits.values()].some(({ refusedAt }) => Date.now() - refusedAt < HOUR_MS);
  });
  /** The edit that the user has just ended, until they do anything else or the connection ends. */
  let lastEdit: EditingState | null = null;

  store.subscribe(() => {
    const { authed, selfId, editing } = store.get();
    lastEdit = authed ? (editing ?? lastEdit) : null;
    if (!selfId) refusedEdits.clear();
  });
  function noteAction(): void {
    lastEdit = store.get().editing;
  }
  for (const type of ["keydown", "pointerdown", "input"])
    document.addEventListener(type, noteAction, { capture: true });

  const findText = (key: string, id: number) => store.get().conversations[key]?.find((line) => line.id === id)?.text;

  function showEdit(key: string, id: number, text: string): void {
    composerInputStateFeature.commitInputUpdate();
    const { editing } = store.get();
    const prevDraft = editing?.key === key ? editing.prevDraft : composerInputStateFeature.getComposerText();
    composerInputStateFeature.setComposerText(text);
    store.set({ editing: { key, id, prevDraft }, input: text, replyDraft: null, forwardDraft: null });
  }

  function beginEditingMessage(key: string, id: number, text: string): void {
    if (!key || id <= 0) return;
    const refused = refusedEdits.get(id);
    refusedEdits.delete(id);
    // Without a `line`, the refusal came while the page held only newer messages of the chat.
    const isCurrent = refused && [undefined, findText(key, id)].includes(refused.line);
    showEdit(key, id, isCurrent ? refused.text : text);
    scheduleFocusComposer();
  }

  /**
   * The server has refused an edit. It comes back to a user who still waits for the answer. Anybody else would write the
   * next message into the old one, so the text waits until that message is edited again.
   */
  function resumeEditing(key: string, id: number, text: string): void {
    const state = store.get();
    if (lastEdit?.id === id && !state.editing && getSelectedChatKey(state) === key) showEdit(key, id, text);
    else refusedEdits.set(id, { text, line: findText(key, id), refusedAt: Date.now() });
  }

  function cancelEditing(): void {
    const { editing } = store.get();
    if (!editing) return;
    const text = editing.key === getSelectedChatKeyAllowingMenu(store.get()) ? editing.prevDraft : "";
    composerInputStateFeature.setComposerText(text);
    store.set({ editing: null, input: text });
    scheduleFocusComposer();
  }

  return { beginEditingMessage, resumeEditing, cancelEditing };
}

export type EditingFeature = ReturnType<typeof createEditingFeature>;
