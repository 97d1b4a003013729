/**
 * A follower's estimate of what the shared socket has yet to send: the leader's last answer, and whatever
 * this tab has posted that the answer could not include. The bus keeps its order, so an answer covers
 * everything posted before its question.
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
