import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asRawText, isRecord } from "../../core/readers";

export function readGatewayMessage(value: unknown): GatewayMessage | null {
  return isRecord(value) ? { ...value, type: asRawText(value.type) } : null;
}

/** An exception in the handling of one frame must not stop the next. The frame is never logged: it may hold a token. */
export function deliverFrame(frame: GatewayMessage, handle: (frame: GatewayMessage) => void): void {
  try {
    handle(frame);
  } catch (error) {
    console.error("A server frame could not be handled", error);
  }
}
