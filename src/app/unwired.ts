/** Marks a dependency whose feature is still to be connected: it does nothing and answers `fallback`. */
export function unwired<Result = void>(_target: string, fallback?: Result): (...args: unknown[]) => Result {
  return () => fallback as Result;
}
