/*
 * Makes a table from the names of answer buttons to their handlers. Each handler goes through
 * `answer`, which reads the ids from the button, gives up if one is missing, closes the mobile
 * sidebar and calls the feature concerned. The two block handlers add a step to this path: they
 * try to block the inviter before they decline.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import { requireOnline, requireSent } from "../../core/guards";
import type { Send } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";

type AnswerById = (id: string) => void;
/**
 * A request to join is known by its group and by who asks, as one group can have several requests.
 */
type JoinAnswer = (groupId: string, peer: string) => void;

export interface AnswerActionOptions {
  store: Store;
  send: Send;
  showToast: ShowToast;
  closeMobileSidebar: () => void;
  authRequestsActions: Record<"acceptAuth" | "declineAuth" | "cancelAuth", AnswerById>;
  groupBoardJoinActions: Record<"acceptGroupInvite" | "declineGroupInvite", AnswerById>;
  roomInviteResponsesActions: Record<"acceptGroupJoin" | "declineGroupJoin", JoinAnswer> &
    Record<"joinBoardFromInvite" | "declineBoardInvite", AnswerById>;
  fileOffersAccept: AnswerById;
  beginFileDownload: AnswerById;
  retryOwnFile: AnswerById;
}

/** The buttons that answer a contact request, an invitation, a request to join or a file offer. */
export function createAnswerActions(options: AnswerActionOptions) {
  const { store, send, showToast, closeMobileSidebar } = options;
  const { authRequestsActions: contacts, groupBoardJoinActions: groups, roomInviteResponsesActions: rooms } = options;

  /** An answer needs every id that it is about; they are the button's data attributes of these names. */
  function answer(names: readonly string[], act: (...ids: string[]) => void): (button: HTMLElement) => void {
    return ({ dataset }) => {
      // `dataset` turns hyphens into camel case, so the name `groupId` reads the attribute
      // `data-group-id`.
      const ids = names.map((name) => asText(dataset[name]));
      // One missing id stops everything, the closing of the sidebar included: `group-join-accept`
      // with a `data-group-id` but no `data-peer` calls nothing.
      if (!ids.every(Boolean)) return;
      closeMobileSidebar();
      act(...ids);
    };
  }

  function block(peer: string): void {
    // The order matters: nothing is sent while offline, and the toast is reached only once the
    // request has gone out.
    if (!requireOnline(store) || !requireSent(store, send, { type: "block_set", peer, value: true })) return;
    showToast(`Заблокировано: ${peer}`, { kind: "warn" });
  }

  function blockAndDecline(name: string, findInviter: (id: string) => string | undefined, decline: AnswerById) {
    return (button: HTMLElement) =>
      answer([name], (roomId) => {
        // The button's own `data-from` wins, and the pending invitation is looked up only without
        // it. This happens before declining, which may remove that invitation from the store.
        const inviter = asText(button.dataset.from) || findInviter(roomId);
        if (inviter) block(inviter);
        // Declining does not depend on the block: an invitation is turned down even when its
        // inviter is unknown or the block could not be sent.
        decline(roomId);
      })(button);
  }

  // The store is read at the click and not when the table is made, so invitations that arrived
  // since are found.
  const groupInviter = (id: string) => store.get().pendingGroupInvites.find(({ groupId }) => groupId === id)?.from;
  const boardInviter = (id: string) => store.get().pendingBoardInvites.find(({ boardId }) => boardId === id)?.from;

  // These names also stand in `CHAT_SURFACE_DEFERRED_ACTIONS`, so renaming a button means changing
  // both.
  return {
    "auth-accept": answer(["peer"], contacts.acceptAuth),
    "auth-decline": answer(["peer"], contacts.declineAuth),
    "auth-cancel": answer(["peer"], contacts.cancelAuth),
    "group-invite-accept": answer(["groupId"], groups.acceptGroupInvite),
    "group-invite-decline": answer(["groupId"], groups.declineGroupInvite),
    "group-invite-block": blockAndDecline("groupId", groupInviter, groups.declineGroupInvite),
    "group-join-accept": answer(["groupId", "peer"], rooms.acceptGroupJoin),
    "group-join-decline": answer(["groupId", "peer"], rooms.declineGroupJoin),
    "board-invite-accept": answer(["boardId"], rooms.joinBoardFromInvite),
    "board-invite-decline": answer(["boardId"], rooms.declineBoardInvite),
    "board-invite-block": blockAndDecline("boardId", boardInviter, rooms.declineBoardInvite),
    "file-accept": answer(["fileId"], options.fileOffersAccept),
    "file-download": answer(["fileId"], options.beginFileDownload),
    "file-retry": answer(["localId"], options.retryOwnFile),
  };
}
