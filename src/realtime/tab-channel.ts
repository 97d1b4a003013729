/** A line to the other tabs of this origin. Posts arrive in order and never come back to their sender. */
export function openTabChannel(name: string, onPost: (data: unknown) => void) {
  const channel = tryOpen(name);
  channel?.addEventListener("message", (event) => onPost(event.data));

  /** Answers whether the post left this tab, not whether anyone heard it. */
  function post(data: object): boolean {
    try {
      channel?.postMessage(data);
      return channel !== null;
    } catch {
      return false;
    }
  }

  return { isOpen: channel !== null, post, close: () => channel?.close() };
}

/** A browser that blocks cookies refuses channels too. */
function tryOpen(name: string): BroadcastChannel | null {
  try {
    return new BroadcastChannel(name);
  } catch {
    return null;
  }
}
