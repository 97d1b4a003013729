/*
 * Supplies the first value of the state fields that are not read from the device. The return type
 * omits the names in DeviceField, so the compiler demands that a required field of the app state
 * be either set here or listed there. The result is spread first into the initial state, and the
 * device's values are added after it. Objects and arrays written out here are new on each call,
 * while those from the spread or named constants are shared between calls, so updates must copy
 * them instead of changing them in place.
 */
import type { AppState } from "../app-state";
import { CLOSED_CHAT_SEARCH } from "../chat-view";
import { EMPTY_DELIVERY_SYNC, EMPTY_ROSTER_SYNC } from "../sync-status";
import { INITIAL_SIDEBAR_STATE } from "./sidebar";

/** The fields whose first value comes from the device. */
type DeviceField =
  | "skin"
  | "skins"
  | "theme"
  | "messageView"
  | "authRememberedId"
  | "authMode"
  | "status"
  | "pwaPushSupported"
  | "pwaPushPermission"
  | "pwaPushOptOut"
  | "notifyInAppEnabled"
  | "notifySoundEnabled"
  | "clientVersion";

/** The first values of all other fields. */
export function createBlankState(): Omit<AppState, DeviceField> {
  // With `selfId` null, isReturning stays false even if the device supplies the mode "auto", so
  // the sign-in screens apply until a user is known. The welcome dialog counts as one of those,
  // which lets an announced update take its place.
  return {
    conn: "connecting",
    isOutage: false,
    netLeader: false,
    authed: false,
    selfId: null,
    serverAheadSeconds: null,
    serverVersion: null,

    ...INITIAL_SIDEBAR_STATE,
    presenceTick: 0,

    friends: [],
    topPeers: [],
    pendingIn: [],
    pendingOut: [],
    muted: [],
    blocked: [],
    blockedBy: [],
    pinned: [],
    archived: [],
    pinnedMessages: {},
    pinnedMessageActive: {},
    pinnedBarHidden: {},
    pendingGroupInvites: [],
    pendingGroupJoinRequests: [],
    pendingBoardInvites: [],
    groups: [],
    boards: [],

    fileOffersIn: [],
    fileTransfers: [],
    fileThumbs: {},

    selected: null,
    conversations: {},
    hiddenMessages: [],
    historySync: {},
    rosterSync: EMPTY_ROSTER_SYNC,
    profileSync: {},
    historyLoaded: {},
    historyPreviewOnly: {},
    historyCursor: {},
    historyHasMore: {},
    historyLoading: {},
    historyLoadingSlots: {},
    historyVirtualStart: {},
    lastRead: {},
    outbox: {},
    deliverySync: EMPTY_DELIVERY_SYNC,

    drafts: {},
    input: "",
    editing: null,
    waitingEdits: {},
    replyDraft: null,
    forwardDraft: null,
    chatSelection: null,
    boardComposerOpen: false,
    boardScheduledPosts: [],

    ...CLOSED_CHAT_SEARCH,

    page: "main",
    rightPanel: null,
    userViewId: null,
    groupViewId: null,
    boardViewId: null,
    searchQuery: "",
    searchResults: [],
    groupCreateMessage: "",
    boardCreateMessage: "",
    creatingRoom: null,
    profiles: {},
    profileDraftDisplayName: "",
    profileDraftHandle: "",
    profileDraftBio: "",
    profileDraftStatus: "",
    sessionDevices: [],
    sessionDevicesStatus: null,

    toast: null,
    modal: { kind: "welcome" },
    waitingDialogs: [],
    updateLatest: null,
    updateDismissedLatest: null,
    pwaUpdateAvailable: false,
    pwaPushSubscribed: false,
    pwaPushPublicKey: null,
    pwaPushStatus: null,
    avatarsRev: 0,
  };
}
