/*
 * Routes the clicks on buttons around the composer's input to the board tools, the editor toggle
 * and the schedule input, and returns the preview so that others can reach it.
 */
import { routeButtonClicks } from "../../core/dom/action-clicks";
import { createBoardEditorPreviewFeature } from "../../features/board-editor/board-preview";
import { createBoardToolsFeature } from "../../features/board-editor/board-tools";
import { createBoardEditorToggleFeature } from "../../features/board-editor/editor-toggle";
import { createBoardScheduleInputFeature } from "../../features/board-editor/schedule-input";
import type { AppContext } from "../app-context";

/** The composer's second face, for the owner of a board: formatting tools, a preview and the scheduling of posts. */
export function wireBoardEditor({ store, layout, features, showToast }: AppContext) {
  const { input, boardScheduleInput, boardEditorPreviewBody: previewBody } = layout;
  // Made first because the toggle below takes its members and the caller gets the same object
  // back.
  const boardEditorPreviewFeature = createBoardEditorPreviewFeature({ store, input, previewBody });

  const { scheduleFocusComposer } = features.composerFocus;
  // The three sets of handlers are spread into one table, so their keys must differ: a later set
  // silently replaces an equal key of an earlier one.
  routeButtonClicks(layout.inputWrap, {
    ...createBoardToolsFeature({ input }),
    ...createBoardEditorToggleFeature({ store, ...boardEditorPreviewFeature, scheduleFocusComposer }),
    ...createBoardScheduleInputFeature({
      store,
      boardScheduleInput,
      schedule: features.boardSchedule,
      composerInputStateFeature: features.composerInputStateFeature,
      scheduleFocusComposer,
      showToast,
    }),
  });
  return { boardEditorPreviewFeature };
}
