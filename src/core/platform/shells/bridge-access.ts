/** An object that a shell put on the window. Nothing about its members can be trusted. */
export type Bridge = Readonly<Record<string, unknown>>;

/** The member of that name when it is an object. Bridges are proxies, so even reading may throw. */
export function readBridge(owner: object | null, name: string): Bridge | null {
  try {
    const member = owner && Reflect.get(owner, name);
    return typeof member === "object" ? member : null;
  } catch {
    return null;
  }
}

export function bridgeOffers(bridge: Bridge | null, method: string): boolean {
  try {
    return typeof bridge?.[method] === "function";
  } catch {
    return false;
  }
}

/** The method's answer; undefined when the bridge lacks it or it throws. */
export function callBridge(bridge: Bridge | null, method: string, ...args: unknown[]): unknown {
  try {
    const member = bridge?.[method];
    return typeof member === "function" ? member.apply(bridge, args) : undefined;
  } catch {
    return undefined;
  }
}

/** `callBridge` for a method that answers later: a rejection also gives undefined. */
export function askBridge(bridge: Bridge | null, method: string, ...args: unknown[]): Promise<unknown> {
  return Promise.resolve(callBridge(bridge, method, ...args)).catch(() => undefined);
}

/** For a caller that reports failures: rejects when the method throws or its promise is rejected. */
export async function demandOfBridge(bridge: Bridge | null, method: string): Promise<unknown> {
  const member = bridge?.[method];
  return typeof member === "function" ? member.call(bridge) : undefined;
}
