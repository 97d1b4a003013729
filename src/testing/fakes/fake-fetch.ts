/*
 * Replaces the global `fetch` with a function that records each request and leaves the answer to
 * the test. The returned array is the live record, so it keeps growing while the code under test
 * runs.
 */
import { vi } from "vitest";

export interface SeenRequest {
  url: string;
  method: string;
  headers: Record<string, string>;
  body: Blob | undefined;
  at: number;
}

/** Answers every `fetch` through `respond`, which may throw to play a lost connection. */
export function stubFetch(
  respond: (request: SeenRequest, index: number) => Response | Promise<Response>,
): SeenRequest[] {
  const requests: SeenRequest[] = [];
  vi.stubGlobal("fetch", async (url: string, { method = "GET", headers = {}, body }: Partial<SeenRequest> = {}) => {
    const request = { url, method, headers, body, at: Date.now() };
    // `push` returns the new length, so the first request has index 0. It is recorded even when
    // `respond` throws.
    return respond(request, requests.push(request) - 1);
  });
  return requests;
}

export function emptyResponse(status: number, headers: Record<string, string> = {}): Response {
  // The body is null because statuses such as 204 and 304 allow no other.
  return new Response(null, { status, headers });
}
