import { isOffline } from "../../../core/platform/network/offline";
import type { Store } from "../../../core/store";

/**
 * Waits for the server while it is out of reach, and answers whether that was so. A transfer that fails then
 * has not been refused: it goes on where it stopped.
 */
export async function waitForConnection(store: Store, signal?: AbortSignal): Promise<boolean> {
  // The socket may seem open for most of a minute after the network has gone, so the browser is asked as well.
  const isReachable = () => !isOffline() && store.get().authed;
  if (isReachable()) return false;
  const listening = new AbortController();
  await new Promise<void>((resolve) => {
    const check = () => (signal?.aborted || isReachable()) && resolve();
    listening.signal.addEventListener("abort", store.subscribe(check));
    window.addEventListener("online", check, { signal: listening.signal });
    signal?.addEventListener("abort", check, { signal: listening.signal });
  });
  listening.abort();
  return true;
}
