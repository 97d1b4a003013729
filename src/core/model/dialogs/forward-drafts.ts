import type { HelperDraft } from "../composer";
import type { ModalOf } from "./modal-state";

export function getForwardDrafts({ forwardDraft, forwardDrafts }: ModalOf<"forward_select">): HelperDraft[] {
  return forwardDrafts?.length ? forwardDrafts : [forwardDraft];
}

/** A drawn picker, with all that is typed and ticked in it, serves for as long as this text stays the same. */
export function forwardDraftsSignature(modal: ModalOf<"forward_select">): string {
  return getForwardDrafts(modal)
    .map(({ key, id, localId }) => `${key}:${id ?? localId ?? ""}`)
    .join("|");
}
