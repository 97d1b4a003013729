import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { signOut } from "../topics/sessions";
import { dispatch } from "./dispatch";
import type { Client, Hub } from "./hub";

const SERVER_VERSION = "local";

/** Greets a client and handles what it sends, one frame after another. */
export function openConnection(hub: Hub, client: Client) {
  let pending = Promise.resolve();

  // Answers must keep the order of the requests, also where a handler waits for the disk.
  function inTurn(step: () => void | Promise<void>): Promise<void> {
    pending = pending.then(step).catch((error: unknown) => {
      console.error(error);
      client.write({ type: "error", message: "server_error" });
    });
    return pending;
  }

  hub.clients.add(client);
  client.write({ type: "welcome", server_version: SERVER_VERSION, pwa_push_public_key: hub.db.pushPublicKey });

  return {
    receive: (frame: GatewayMessage) => inTurn(() => dispatch(hub, client, frame)),
    close: () =>
      inTurn(() => {
        signOut(hub, client);
        hub.clients.delete(client);
      }),
  };
}
