import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asRawText, isRecord } from "../../core/readers";

export function readGatewayMessage(value: unknown): GatewayMessage | null {
  return isRecord(value) ? { ...value, type: asRawText(value.type) } : null;
}

/** A fault in handling one frame ends with that frame. The frame itself is never logged: it may hold a token. */
export function deliverFrame(frame: GatewayMessage, handle: (frame: GatewayMessage) => void): void {
  try {
    handle(frame);
  } catch (error) {
    console.error("A server frame could not be handled", error);
  }
}
