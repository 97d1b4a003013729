import type { MessageContent } from "../bubble/message-bubble";
import { formatDeliveryStatusTitle } from "../bubble/message-meta";
import type { AttachmentInfo } from "../media/attachment-info";
import { withoutProgress } from "../media/transfer-progress";

/** Without the transfer's progress, which is written into the drawn line instead. */
function fileInputs({ transfer, offer, ...plain }: AttachmentInfo): unknown[] {
  return [...Object.values(plain), ...Object.values(offer ?? {}), ...(transfer ? withoutProgress(transfer) : [])];
}

/** Every value that a bubble with this content is built from. They can be compared by identity. */
export function contentInputs({ message, info, ...people }: MessageContent): unknown[] {
  // The title of a scheduled message changes with the clock.
  return [message, formatDeliveryStatusTitle(message), ...Object.values(people), ...(info ? fileInputs(info) : [])];
}
