type Method = (...args: never[]) => unknown;

/** Only methods can be forwarded; a plain field has no value before its owner exists. */
export type Methods<Target> = { [Name in keyof Target as Target[Name] extends Method ? Name : never]: Target[Name] };

/** An object that makes each member on first access and then keeps it. */
export function membersOnDemand<Members extends object>(create: (name: string) => unknown): Members {
  const made = new Map<string, unknown>();
  return new Proxy({} as Members, {
    get(_, name) {
      // Being awaited must not look like a call.
      if (typeof name !== "string" || name === "then") return undefined;
      if (!made.has(name)) made.set(name, create(name));
      return made.get(name);
    },
  });
}

export function callMethod(target: object, name: string, args: readonly unknown[]): unknown {
  return Reflect.apply(Reflect.get(target, name), target, args);
}

/**
 * Stands in for an object that is built later. Each method looks its target up when it is called,
 * so it can be handed out at once. A call made before the target exists is a mistake in the wiring, and throws.
 */
export function lateBound<Target extends object>(getTarget: () => Target | undefined, key: string): Methods<Target> {
  return membersOnDemand((name) => (...args: unknown[]) => {
    const target = getTarget();
    if (!target) throw new Error(`${key}.${name} was called before ${key} was built`);
    return callMethod(target, name, args);
  });
}
