export type Inputs = readonly unknown[];

export function sameInputs(a: Inputs | undefined, b: Inputs): boolean {
  if (a?.length !== b.length) return false;
  for (let index = 0; index < b.length; index += 1) if (!Object.is(a[index], b[index])) return false;
  return true;
}

/** Answers whether the inputs differ, by identity, from those of the call before. The first call does. */
export function createChangeDetector(): (...inputs: Inputs) => boolean {
  let last: Inputs | undefined;
  return (...inputs) => {
    if (sameInputs(last, inputs)) return false;
    last = inputs;
    return true;
  };
}

/** Computes again only when an argument differs, by identity, from that of the call before. */
export function memoizeLast<Args extends Inputs, Result>(compute: (...args: Args) => Result) {
  let last: { args: Args; result: Result } | undefined;
  return (...args: Args): Result => {
    if (!last || !sameInputs(last.args, args)) last = { args, result: compute(...args) };
    return last.result;
  };
}
