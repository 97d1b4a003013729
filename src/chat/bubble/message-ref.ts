/*
 * Draws the block that quotes the message a bubble answers or forwards. The kind is settled first
 * and then decides which ref is read, which titles apply and how the block is laid out. An answer
 * can carry a file badge beside its text, while a named forward has the quoted person's avatar in
 * its header. The result is null when there is no ref or no described person.
 */
import { buildElement, classNames } from "../../core/dom/build-element";
import { fileBadge } from "../../core/format/files/file-badge";
import { formatHandle } from "../../core/format/labels";
import { collapseWhitespace, formatRefPreview } from "../../core/format/message-preview";
import { UNNAMED_FILE } from "../../core/model/files";
import type { ChatMessage, MessageRef } from "../../core/model/message";
import { renderAvatar } from "../avatar";
import type { Sender } from "./sender";

export type RefKind = "reply" | "forward";

const TITLES = {
  reply: { bare: "Ответ", named: "Ответ:" },
  forward: { bare: "Переслано", named: "Переслано от" },
};

/** A message that both answers and forwards is shown as an answer. */
export function messageRefKind({ reply, forward }: ChatMessage): RefKind | null {
  if (reply) return "reply";
  return forward ? "forward" : null;
}

function renderRefHeader(sender: Sender, ref: MessageRef, kind: RefKind): HTMLElement {
  // An empty id names nobody. A hidden profile takes the name and avatar from a forward only; a
  // reply with the same flag keeps its name and merely gains the note in the meta row.
  const isNamed = sender.id !== "" && !(kind === "forward" && ref.hidden_profile);
  const title = isNamed ? `${TITLES[kind].named} ${sender.name}` : TITLES[kind].bare;
  // Absent parts are falsy and are dropped before the join, so no stray separator appears, and
  // with none left the row is not built.
  const meta = [
    ref.hidden_profile ? "Скрытый профиль" : sender.handle,
    ref.via_bot && `через ${formatHandle(ref.via_bot)}`,
    ref.post_author && `Автор: ${ref.post_author}`,
  ].filter(Boolean);
  return buildElement("div", { class: "msg-ref-header" }, [
    kind === "forward" && isNamed && renderAvatar("dm", sender.id, "msg-ref-avatar"),
    buildElement("div", { class: "msg-ref-title-wrap" }, [
      buildElement("div", { class: "msg-ref-title" }, [title]),
      meta.length > 0 && buildElement("div", { class: "msg-ref-meta" }, [meta.join(" · ")]),
    ]),
  ]);
}

function renderRefBadge({ attachment }: MessageRef): HTMLElement | null {
  if (attachment?.kind !== "file") return null;
  const { kind, label, hue } = fileBadge(attachment.name || UNNAMED_FILE, attachment.mime);
  const badge = buildElement("div", { class: `msg-ref-media msg-ref-media-${kind}`, "aria-hidden": true }, [label]);
  badge.style.setProperty("--msg-ref-media-hue", String(hue));
  return badge;
}

/** The quote of the message that `message` answers or forwards. */
export function renderMessageRef(message: ChatMessage, quoted: Sender | null): HTMLElement | null {
  const kind = messageRefKind(message);
  // The kind doubles as the field name: "reply" reads `message.reply`.
  const ref = kind && message[kind];
  if (!ref || !quoted) return null;
  // A forwarded file stands in the message itself.
  const badge = kind === "reply" ? renderRefBadge(ref) : null;
  const text = formatRefPreview(ref);
  // A message forwarded without a comment has the quoted text as its own.
  const isRepeated = kind === "forward" && text === collapseWhitespace(message.text);
  const content = [
    renderRefHeader(quoted, ref, kind),
    !isRepeated && buildElement("div", { class: "msg-ref-text" }, [text]),
  ];
  const className = classNames(
    `msg-ref msg-ref-${kind}`,
    kind === "reply" && "msg-ref-quote",
    badge && "msg-ref-with-media",
  );
  // Beside a badge the header and text need a wrapper of their own to act as one column; without
  // it they sit directly in the block.
  const children = badge ? [badge, buildElement("div", { class: "msg-ref-body" }, content)] : content;
  return buildElement("div", { class: className }, children);
}
