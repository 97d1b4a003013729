import type { LazyModule } from "./lazy-module";

type Call<Value> = (loaded: Value) => void;

/**
 * For calls that a lazy module must not miss, such as the frames of the server. Until the module is here they wait
 * in one line, also through failed loads.
 */
export function holdCalls<Value>(module: LazyModule<Value>) {
  const held: Call<Value>[] = [];

  function deliver(): void {
    const loaded = held.length > 0 ? module.want(deliver) : null;
    if (loaded === null) return;
    for (let call = held.shift(); call; call = held.shift()) call(loaded);
  }

  function run(call: Call<Value>): void {
    held.push(call);
    deliver();
  }

  /** Forgets what is held, for instance because it was meant for a user who has signed out. */
  function clear(): void {
    held.length = 0;
  }

  return { run, clear };
}
