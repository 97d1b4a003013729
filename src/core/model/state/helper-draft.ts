import { formatRefPreview, writtenTextOf } from "../../format/message-preview";
import type { AppState } from "../app-state";
import type { HelperDraft } from "../composer";
import { type ChatMessage, fileOf, type MessageRef } from "../message";
import { getSelectedChatKeyAllowingMenu } from "./selected-chat";

/** A message of the conversation `key`, made ready to be answered or forwarded. System lines give none. */
export function buildHelperDraft(key: string, message: ChatMessage | undefined): HelperDraft | null {
  if (!key || !message || message.kind === "sys") return null;
  const { from, id, localId } = message;
  const attachment = fileOf(message);
  const text = writtenTextOf(message);
  return {
    key,
    preview: formatRefPreview(message),
    ...(from && { from }),
    ...(text && { text }),
    ...(attachment && { attachment }),
    ...(typeof id === "number" && { id }),
    ...(localId && { localId }),
  };
}

export function helperDraftToRef({ key: _key, preview: _preview, ...ref }: HelperDraft): MessageRef {
  return ref;
}

/** The draft shown above the open chat's composer: none during an edit, and a reply before a forward. */
export function resolveComposerHelperDraft(state: AppState) {
  const key = getSelectedChatKeyAllowingMenu(state);
  if (!key || state.editing?.key === key) return null;
  if (state.replyDraft?.key === key) return { kind: "reply" as const, key, draft: state.replyDraft };
  return state.forwardDraft?.key === key ? { kind: "forward" as const, key, draft: state.forwardDraft } : null;
}
