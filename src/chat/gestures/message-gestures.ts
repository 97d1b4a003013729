import { createMessageContextClickFeature } from "./context-click";
import { createDragSelectFeature } from "./drag-select";
import type { MessageGestureOptions } from "./gesture-options";
import { createMessageLongPressFeature } from "./message-long-press";
import { createReplySwipeFeature } from "./reply-swipe";

/** Once per page. The order is the one in which the gestures hear of an event. */
export function installMessageGestures(options: MessageGestureOptions): void {
  createDragSelectFeature(options).installEventListeners();
  createMessageContextClickFeature(options).installEventListeners();
  const longPress = createMessageLongPressFeature(options);
  longPress.installEventListeners();
  createReplySwipeFeature({ ...options, onClearLongPress: longPress.clearLongPress }).installEventListeners();
}
