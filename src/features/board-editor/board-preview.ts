/*
 * Draws the post being written as its readers will see it, for as long as the board composer is
 * open. A request only schedules the draw, and the text is read when the draw runs, so it shows
 * the newest input. A text of nothing but blanks gives way to a hint.
 */
import { renderBoardPost } from "../../chat/text/board-post";
import { oncePerFrame } from "../../core/async/next-frame";
import { buildElement } from "../../core/dom/build-element";
import type { Store } from "../../core/store";
import { isBoardComposerOpen } from "../composer/composer-keys";

const NEAR_BOTTOM_PX = 48;

interface BoardPreviewOptions {
  store: Store;
  input: HTMLTextAreaElement;
  previewBody: HTMLElement;
}

export function createBoardEditorPreviewFeature({ store, input, previewBody }: BoardPreviewOptions) {
  function showPost(text: string): void {
    const { scrollTop, scrollHeight, clientHeight } = previewBody;
    const atBottom = scrollHeight - clientHeight - scrollTop <= NEAR_BOTTOM_PX;
    // A caret at the end of the text means that the user is writing there, so the preview sticks
    // to its bottom. Otherwise it keeps its old offset, unless it was within 48 px of the end.
    const followsWriting = atBottom || input.selectionStart === input.value.length;
    const restoreScroll = () => {
      previewBody.scrollTop = followsWriting ? previewBody.scrollHeight : scrollTop;
    };
    previewBody.replaceChildren(renderBoardPost(text));
    restoreScroll();
    // The composer grows in this same frame, which changes the room left for the preview.
    requestAnimationFrame(restoreScroll);
  }

  function drawPreview(): void {
    if (!isBoardComposerOpen(store.get())) return;
    const text = input.value.trimEnd();
    if (text) {
      showPost(text);
      return;
    }
    const hint = buildElement("div", { class: "board-editor-preview-empty" }, ["Пусто — напишите новость выше"]);
    previewBody.replaceChildren(hint);
    previewBody.scrollTop = 0;
  }

  return { scheduleBoardEditorPreview: oncePerFrame(drawPreview).schedule };
}

export type BoardEditorPreviewFeature = ReturnType<typeof createBoardEditorPreviewFeature>;
