/**
 * Estimates for a follower how many bytes still wait on the leader's socket, so that an upload does not flood it. The
 * estimate is the leader's last answer, plus what this tab has posted since it asked. Posts arrive in order, so the
 * answer includes everything that was posted before the question.
 */
export function createRelayBacklog(askLeader: () => void) {
  let knownBytes = 0;
  let bytesSinceQuestion = 0;
  let asking = false;

  function add(bytes: number): void {
    bytesSinceQuestion += bytes;
  }

  function read(): number {
    if (!asking) {
      asking = true;
      knownBytes += bytesSinceQuestion;
      bytesSinceQuestion = 0;
      askLeader();
    }
    return knownBytes + bytesSinceQuestion;
  }

  function settle(bufferedBytes: number): void {
    knownBytes = bufferedBytes;
    asking = false;
  }

  return { add, read, settle };
}
