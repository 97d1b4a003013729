/** The revision of each user's picture that the server was last asked for. */
const requests = new Map<string, { revision: number; isAnswered: boolean }>();

/**
 * Answers whether the server may be asked for this revision. One that it has sent is not asked for again while the page
 * lives: the picture was unfit, or the device had no room for it.
 */
export function startAvatarRequest(id: string, revision: number): boolean {
  if (requests.get(id)?.revision === revision) return false;
  requests.set(id, { revision, isAnswered: false });
  return true;
}

/** The revision of an answer tells whether an earlier request was meant. It is 0 when the answer names none. */
export function endAvatarRequest(id: string, revision: number): void {
  const request = requests.get(id);
  if (request && (revision === 0 || revision >= request.revision)) request.isAnswered = true;
}

export function forgetAvatarRequest(id: string): void {
  requests.delete(id);
}

/** What was lost with a connection may be asked for on the next one. */
export function forgetUnansweredAvatarRequests(): void {
  for (const [id, { isAnswered }] of requests) if (!isAnswered) requests.delete(id);
}
