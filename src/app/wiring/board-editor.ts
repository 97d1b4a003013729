/*
 * Builds the board owner's tools around one schedule and one preview. The posting feature and the
 * editor get the same schedule object, so what the one works on is what the other sees. The
 * editor's and the formatting tools' buttons are then routed by action name from the composer's
 * wrap.
 */
import { routeButtonClicks } from "../../core/dom/action-clicks";
import { createBoardEditorFeature } from "../../features/board-editor/board-editor";
import { createBoardPostFeature } from "../../features/board-editor/board-post";
import { createBoardEditorPreviewFeature } from "../../features/board-editor/board-preview";
import { createBoardToolsFeature } from "../../features/board-editor/board-tools";
import { createSharedSchedule } from "../../features/board-editor/shared-schedule";
import type { AppContext } from "../app-context";

/** The composer's second face, for the owner of a board: formatting tools, a preview and scheduled posts. */
export function wireBoardEditor({ store, layout, features, provide, showToast }: AppContext): void {
  const { input, boardScheduleInput, boardEditorPreviewBody: previewBody } = layout;
  const preview = provide("boardEditorPreviewFeature", createBoardEditorPreviewFeature({ store, input, previewBody }));

  const schedule = createSharedSchedule(store);
  schedule.followOtherTabs();
  const { sendChat } = features.sendChatFeature;
  provide("boardPostFeature", createBoardPostFeature({ store, schedule, sendChat, showToast }));

  // Both sets of handlers are spread into one table. Should they ever share an action name, the
  // editor's handler would win, as it is spread last.
  routeButtonClicks(layout.inputWrap, {
    ...createBoardToolsFeature({ input }),
    ...createBoardEditorFeature({
      store,
      boardScheduleInput,
      schedule,
      composerInput: features.composerInput,
      scheduleBoardEditorPreview: preview.scheduleBoardEditorPreview,
      scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
      showToast,
    }),
  });
}
