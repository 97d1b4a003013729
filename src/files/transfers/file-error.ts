import { asName } from "../../core/bounded-text";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";

/** Reads a "file_error" frame. The label is kept with the transfer. */
export function readFileError(frame: GatewayMessage) {
  const reason = asName(frame.reason) || "ошибка";
  const peer = asText(frame.peer);
  return { fileId: asText(frame.file_id), reason, peer, label: peer ? `${reason} (${peer})` : reason };
}
