import type { MessageContent } from "../bubble/message-bubble";
import { formatDeliveryStatusTitle } from "../bubble/message-meta";
import type { Sender } from "../bubble/sender";
import type { AttachmentInfo } from "../media/attachment-info";
import { withoutProgress } from "../media/transfer-progress";

/** Without the transfer's progress, which is written into the drawn line instead. */
function fileInputs({ transfer, offer, ...plain }: AttachmentInfo): unknown[] {
  return [...Object.values(plain), ...Object.values(offer ?? {}), ...(transfer ? withoutProgress(transfer) : [])];
}

/** Every value that a bubble with this content is built from. They can be compared by identity. */
export function contentInputs({ message, info, ...people }: MessageContent): unknown[] {
  // The title of a scheduled message changes with the clock.
  const inputs = [message, formatDeliveryStatusTitle(message), ...(info ? fileInputs(info) : [])];
  for (const person of Object.values<Sender | null>(people)) if (person) inputs.push(...Object.values(person));
  return inputs;
}
