/*
 * Builds the answer buttons for system lines that ask for a decision. The payload's kind selects
 * the labels and action names, and the ids that the answer is about travel in data attributes. The
 * rendering of a single button is exported, because the invitation cards use it with answers of
 * their own.
 */
import { type Attributes, buildElement, classNames } from "../../core/dom/build-element";
import type { ActionPayload } from "../../core/model/action-payload";

export interface Answer {
  label: string;
  action: string;
  accent?: "btn-primary" | "btn-danger";
}

/**
 * Attaches no listener: the button only carries its action in data-action and the ids from `data`.
 */
export function renderMessageActionButton({ label, action, accent }: Answer, data: Attributes, variant: string) {
  const attributes = { class: classNames("btn", variant, accent), type: "button", "data-action": action, ...data };
  return buildElement("button", attributes, [label]);
}

/**
 * The subject is the prefix of both actions: "auth" gives "auth-accept" and "auth-decline".
 */
function acceptOrDecline(subject: string): Answer[] {
  return [
    { label: "Принять", action: `${subject}-accept`, accent: "btn-primary" },
    { label: "Отклонить", action: `${subject}-decline`, accent: "btn-danger" },
  ];
}

/** An answer needs every id that it is about. */
function renderAnswers(answers: readonly Answer[], data: Record<string, string>): HTMLElement | null {
  // One empty id suppresses the whole row, so a join request that lacks its sender shows no
  // buttons even if the group is known.
  if (!Object.values(data).every(Boolean)) return null;
  const buttons = answers.map((answer) => renderMessageActionButton(answer, data, "msg-action-btn"));
  return buildElement("div", { class: "msg-actions" }, buttons);
}

export function renderSysActionButtons(payload: ActionPayload): HTMLElement | null {
  switch (payload.kind) {
    case "auth_in":
      return renderAnswers(acceptOrDecline("auth"), { "data-peer": payload.peer });
    case "auth_out":
      return renderAnswers([{ label: "Отменить", action: "auth-cancel", accent: "btn-danger" }], {
        "data-peer": payload.peer,
      });
    case "group_invite":
      return renderAnswers(acceptOrDecline("group-invite"), { "data-group-id": payload.groupId });
    case "group_join_request":
      return renderAnswers(acceptOrDecline("group-join"), {
        "data-group-id": payload.groupId,
        "data-peer": payload.from,
      });
    case "board_invite":
      return renderAnswers(acceptOrDecline("board-invite"), { "data-board-id": payload.boardId });
    case "file_offer":
    case "unknown":
      return null;
  }
}
