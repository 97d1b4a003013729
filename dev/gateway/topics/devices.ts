import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { asRecord, asText } from "../../../src/core/readers";
import type { Handlers } from "../socket/request";

const BUILD_ID = /\d+\.\d+\.\d+-[0-9a-f]{12}/;

function servedBuildId(siteDir: string): string | undefined {
  const worker = join(siteDir, "sw.js");
  return existsSync(worker) ? BUILD_ID.exec(readFileSync(worker, "utf8"))?.[0] : undefined;
}

export const deviceHandlers = {
  client_info(frame, { hub, user, session, reply }) {
    session.clientVersion = asText(frame.version) || null;
    user.clientVersion = session.clientVersion;
    // A first visit names no build yet, and a client that has just updated names the served one.
    const named = [asText(frame.version), asText(frame.build_id)].filter((text) => BUILD_ID.test(text));
    const latest = servedBuildId(hub.siteDir);
    if (latest && named.length > 0 && !named.includes(latest)) reply({ type: "update_required", latest });
  },

  client_incident(frame, { user }) {
    console.warn(`Incident from ${user.id}:`, JSON.stringify([frame.incident_kind, frame.detail]));
  },

  pwa_push_subscribe(frame, { session, accept, refuse }) {
    const endpoint = asText(asRecord(frame.subscription).endpoint);
    if (!endpoint) return refuse("bad_args");
    session.pushEndpoint = endpoint;
    // The subscription is kept, but this gateway never talks to a push service.
    accept({ active: false });
  },

  pwa_push_unsubscribe(frame, { session, accept }) {
    if (session.pushEndpoint === asText(frame.endpoint)) session.pushEndpoint = null;
    accept();
  },
} satisfies Partial<Handlers>;
