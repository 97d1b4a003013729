/*
 * Checks that `write` copies a partial view before transferring it, using a fake worker.
 */
import { expect, test } from "vitest";
import { fakeServiceWorker } from "../../../testing/fakes/fake-service-worker";
import { openFileStream } from "./file-stream";

test("handing a part of a buffer to the worker leaves the rest of it with the page", () => {
  const { controller } = fakeServiceWorker({});
  const received: unknown[] = [];
  controller.postMessage.mockImplementation((message, transfer) => {
    // Cloning with the transfer list detaches the buffer here, as a real `postMessage` would.
    received.push(structuredClone(message, { transfer }));
  });
  const bytes = Uint8Array.of(1, 2, 3, 4);
  const stream = openFileStream("s", true);
  // The view has 2 bytes and its buffer 4, so `write` must copy.
  stream.write(bytes.subarray(0, 2));
  stream.release();
  expect(received).toMatchObject([{ chunk: Uint8Array.of(1, 2) }]);
  expect([...bytes]).toEqual([1, 2, 3, 4]);
});
