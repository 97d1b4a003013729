/*
 * Puts the viewer's dialog together from its header, stage, footer and bottom row, and returns the
 * root with the calls that drive it. What is on offer is worked out once, from the state and modal
 * at the time of building, and handed to the parts as handlers. Later states come in through
 * `update` and reach only the notice and the lookup behind a rail click. One abort signal spans
 * the dialog's life, and `dispose` ends it.
 */
import { buildElement, classNames } from "../../../core/dom/build-element";
import { focusElement } from "../../../core/dom/focus";
import { captionFromText } from "../../../core/format/message-preview";
import type { AppActions } from "../../../core/model/app-actions";
import type { AppState } from "../../../core/model/app-state";
import type { FileViewerModal } from "../../../core/model/dialogs/modal-state";
import { type ChatMessage, fileOf, findSameMessage, isFileUnsent } from "../../../core/model/message";
import { sanitizeMediaUrl } from "../../../core/platform/network/urls";
import { deletableMessageId, locateViewedMessage } from "../viewed-message";
import { renderBottomRow, renderHeaderActions, renderSwitcher, type ViewerHandlers } from "./viewer-controls";
import { renderViewerCaption, renderViewerFooter, viewerRailItems } from "./viewer-footer";
import { renderViewerAuthor, renderViewerTitle, viewerAuthorInfo } from "./viewer-info";
import { createViewerNotice } from "./viewer-notice";
import { renderStage, renderUnsafeStage, stageKindOf } from "./viewer-stage";

/**
 * Decides which controls exist. Those that act on a message need it to be found in the state, and
 * deleting has a condition of its own. Forwarding has two levels: no message means no button,
 * while an edit in progress or a file not yet sent leaves the button there but disabled. A url
 * that does not pass `sanitizeMediaUrl` takes the download away altogether.
 */
function offeredHandlers(state: AppState, modal: FileViewerModal, actions: AppActions): ViewerHandlers {
  const { name, fileId, standIn } = modal;
  const url = sanitizeMediaUrl(modal.url);
  const message = locateViewedMessage(state)?.message;
  const canDelete = deletableMessageId(state) !== null;
  const onFetch = standIn && fileId ? () => actions.onFileViewerDownload(fileId) : null;
  return {
    onPrev: modal.prevIdx === null ? null : () => actions.onFileViewerNavigate("prev"),
    onNext: modal.nextIdx === null ? null : () => actions.onFileViewerNavigate("next"),
    onJump: message ? actions.onFileViewerJump : null,
    onForward: message ? actions.onFileViewerForward : null,
    canForward: !state.editing && message !== undefined && !isFileUnsent(message),
    onDelete: canDelete ? actions.onFileViewerDelete : null,
    onShare: actions.onFileViewerShare,
    onClose: actions.onCloseModal,
    download: url ? { url, name, onFetch } : null,
  };
}

/**
 * For an image or a video the author takes the place of the title. The title is shown for the
 * other kinds, next to the author if there is one, and for a picture or video whose author is not
 * known.
 */
function renderHeaderInfo(state: AppState, modal: FileViewerModal, isVisual: boolean, actions: AppActions) {
  function openAuthor(userId: string): void {
    actions.onCloseModal();
    actions.onOpenUser(userId);
  }
  const author = modal.line && viewerAuthorInfo(state, modal.line);
  return buildElement("div", { class: "viewer-header-info" }, [
    author && renderViewerAuthor(author, openAuthor),
    (!isVisual || !author) && renderViewerTitle(modal),
  ]);
}

/**
 * The url is sanitized again here because the stage is given the address itself; a rejected one
 * ends in a message instead of a player or frame. The poster comes from the thumbnail kept for the
 * line's file.
 */
function renderStageOf(
  state: AppState,
  modal: FileViewerModal,
  options: Pick<Parameters<typeof renderStage>[1], "steps" | "onRecover" | "signal">,
) {
  const url = sanitizeMediaUrl(modal.url);
  if (!url) return renderUnsafeStage();
  const posterUrl = sanitizeMediaUrl(state.fileThumbs[fileOf(modal.line)?.fileId ?? ""]?.url);
  const autoplay = modal.autoplay ?? false;
  return renderStage(stageKindOf(modal), { ...options, url, name: modal.name, autoplay, posterUrl });
}

/** The viewer for one record; a new record, such as the full file after its thumbnail, gets a new one. */
export function renderFileViewerHeavyModal(state: AppState, modal: FileViewerModal, actions: AppActions) {
  const viewed = locateViewedMessage(state);
  const kind = stageKindOf(modal);
  const isVisual = kind === "image" || kind === "video";
  const captionText = captionFromText(modal.caption ?? "");
  const railItems = isVisual && viewed ? viewerRailItems(state, viewed) : [];
  const handlers = offeredHandlers(state, modal, actions);
  // The stage ties its listeners, players and PDF url to this signal. An aborted controller cannot
  // be used again, so a disposed dialog has to be replaced by a new one.
  const life = new AbortController();
  const onRecover = actions.onFileViewerRecover;
  const stage = renderStageOf(state, modal, { steps: handlers, onRecover, signal: life.signal });
  const notice = createViewerNotice(state);
  let latest = state;

  // The rail holds messages as they were when the dialog was built. The conversation may have
  // changed since, so the message is looked up in the latest state, and not by a remembered index.
  function onOpenAt(message: ChatMessage): void {
    actions.onFileViewerOpenAt(findSameMessage(latest.conversations[modal.chatKey ?? ""] ?? [], message));
  }

  const classes = classNames(
    "modal modal-viewer",
    isVisual && "viewer-visual",
    kind !== "file" && `viewer-kind-${kind}`,
    captionText && "viewer-has-caption",
    railItems.length > 0 && "viewer-has-rail",
  );
  const dialog = { role: "dialog", "aria-modal": true, "aria-label": modal.name, tabindex: -1 };
  // Only pictures and videos get arrows over the stage; for the other kinds the header's buttons
  // are the way to step.
  const switchers = isVisual ? [renderSwitcher("prev", handlers.onPrev), renderSwitcher("next", handlers.onNext)] : [];
  const root = buildElement("div", { class: classes, ...dialog }, [
    buildElement("div", { class: "viewer-header" }, [
      renderHeaderInfo(state, modal, isVisual, actions),
      renderHeaderActions(handlers, stage.controls),
    ]),
    buildElement("div", { class: "viewer-stage" }, [...stage.content, ...switchers, notice.element]),
    isVisual && renderViewerFooter({ captionText, railItems, onOpenAt }),
    !isVisual && captionText !== "" && renderViewerCaption(captionText),
    renderBottomRow(handlers),
  ]);

  return {
    root,
    // `latest` must follow each state, or a rail click would search an outdated conversation. The
    // rest of the dialog is not redrawn.
    update(current: AppState): void {
      latest = current;
      notice.update(current);
    },
    // Has an effect only once `root` is in the page, since a detached element takes no focus and
    // cannot be scrolled to. The active thumbnail is centred along the rail; "nearest" keeps
    // vertical scrolling to the least needed.
    focus(): void {
      focusElement(root);
      root.querySelector(".viewer-rail-item.active")?.scrollIntoView({ inline: "center", block: "nearest" });
    },
    // Leaves `root` where it is; taking it off the page is up to the caller.
    dispose: () => life.abort(),
  };
}
