/*
 * Receives what pages post to the worker and passes it to the part that does the work.
 * handlePageMessage finds the handler by the message's type and waits for its result, so its own
 * promise settles only after the work has ended. Handlers take loosely typed messages, so ids pass
 * through `asText` on their way. Most work is done in other modules; only the question about the
 * build is answered here, to the page that asked where possible.
 */
import type { MessageToPage, MessageToWorker } from "../../core/platform/service-worker/protocol";
import { asRecord, asText, type UnknownRecord } from "../../core/readers";
import { offersOwnBuild, restoreInstallation } from "./app-shell";
import { endStream, failStream, feedStream } from "./file-streams";
import { saveNotifyPrefs } from "./notify-prefs";
import { clearOutboxForUser } from "./outbox/database";
import { answerOutboxRequest, storeOutboxCopy } from "./outbox/mirror";
import { broadcast, postToPage, scope } from "./scope";
import { flushShareQueue } from "./share-target";

export const BUILD_NOTICE: MessageToPage = { type: "BUILD_ID", buildId: BUILD_ID };

type MessageHandler = (message: UnknownRecord, event: ExtendableMessageEvent) => unknown;

/** Pages restart into the build that they are told of, so one that a restart would not start stays unnamed. */
async function answerBuildId({ source, ports }: ExtendableMessageEvent): Promise<void> {
  if (!(await offersOwnBuild())) return;
  // `some` stops at the first receiver that takes the notice, so the port is tried only if the
  // source is absent or could not be reached. Failing both, all pages are told.
  const answered = [source, ports[0]].some((receiver) => receiver && postToPage(receiver, BUILD_NOTICE));
  if (!answered) await broadcast(BUILD_NOTICE);
}

/**
 * In a Map, a type such as "toString" finds nothing, whereas a plain object would give an
 * inherited function. The `satisfies` below makes the compiler demand a handler for each type in
 * the protocol.
 */
const handlers = new Map<unknown, MessageHandler>(
  Object.entries({
    SKIP_WAITING: () => scope.skipWaiting(),
    // Every page asks this when it starts, which is also the moment to notice a lost installation.
    GET_BUILD_ID: (_, event) => answerBuildId(event).then(restoreInstallation),
    PWA_OUTBOX_SYNC: ({ userId, outbox }) => storeOutboxCopy(asText(userId), outbox),
    PWA_OUTBOX_REQUEST: ({ userId }, { ports }) => answerOutboxRequest(asText(userId), ports[0]),
    PWA_OUTBOX_CLEAR: ({ userId }) => clearOutboxForUser(asText(userId)),
    PWA_NOTIFY_PREFS: ({ prefs }) => saveNotifyPrefs(prefs),
    PWA_STREAM_CHUNK: ({ streamId, chunk }) => feedStream(asText(streamId), chunk),
    PWA_STREAM_END: ({ streamId }) => endStream(asText(streamId)),
    PWA_STREAM_ERROR: ({ streamId, error }) => failStream(asText(streamId), asText(error)),
    // The queue is handed to one particular page, so a message whose source is not a client is
    // passed over.
    PWA_SHARE_READY: (_, { source }) => source instanceof Client && flushShareQueue(source),
  } satisfies Record<MessageToWorker["type"], MessageHandler>),
);

/**
 * A message of unknown type, or without one, is ignored and causes no error.
 */
export async function handlePageMessage(event: ExtendableMessageEvent): Promise<void> {
  const message = asRecord(event.data);
  await handlers.get(message.type)?.(message, event);
}
