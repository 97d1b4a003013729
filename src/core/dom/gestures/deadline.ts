/** A stretch of time, starting when it is armed, in which the event that trails a gesture is to be ignored. */
export function createDeadline() {
  let until = 0;
  return {
    arm(ms: number): void {
      until = performance.now() + ms;
    },
    end(): void {
      until = 0;
    },
    isAhead: () => performance.now() < until,
  };
}
