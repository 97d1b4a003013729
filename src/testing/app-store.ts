import type { AppState } from "../core/model/app-state";
import { createInitialState } from "../core/model/state/initial-state";
import { Store } from "../core/store";
import { PEER_ID, SELF_ID } from "./messages";

export const ONLINE = { conn: "connected", authed: true, isOutage: false } as const;
export const OUTAGE = { conn: "disconnected", authed: false, isOutage: true, authMode: "auto" } as const;

/** Signed in and connected, in the tab that owns the connection, with the peer's chat open. */
export function signedInState(overrides: Partial<AppState> = {}): AppState {
  const { conn = "connected" } = overrides;
  return {
    ...createInitialState(),
    ...(conn === "disconnected" ? OUTAGE : ONLINE),
    netLeader: true,
    authed: conn === "connected",
    selfId: SELF_ID,
    status: "",
    modal: null,
    selected: { kind: "dm", id: PEER_ID },
    ...overrides,
  };
}

export function signedInStore(overrides: Partial<AppState> = {}): Store {
  return new Store(signedInState(overrides));
}

/** The store of a page that has just started: nobody is signed in. */
export function testStore(overrides: Partial<AppState> = {}): Store {
  return new Store({ ...createInitialState(), ...overrides });
}
