export type Inputs = readonly unknown[];

export function sameInputs(a: Inputs | undefined, b: Inputs): boolean {
  return a?.length === b.length && b.every((value, index) => Object.is(value, a[index]));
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
