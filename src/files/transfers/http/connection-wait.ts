import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import type { Store } from "../../../core/store";

/**
 * Waits for the server while it is out of reach, and answers whether that was so. A transfer that fails then
 * has not been refused: it goes on where it stopped.
 */
export async function waitForConnection(store: Store, signal?: AbortSignal): Promise<boolean> {
  if (isSignedInAndConnected(store.get())) return false;
  await new Promise<void>((resolve) => {
    store.once(isSignedInAndConnected, resolve);
    signal?.addEventListener("abort", () => resolve());
  });
  return true;
}
