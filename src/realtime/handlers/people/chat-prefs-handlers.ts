import type { AppState } from "../../../core/model/app-state";
import { roomKey } from "../../../core/model/chat-target";
import type { ChatPrefs } from "../../../core/model/frames/contact-frames";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asNumber, asRecord, asTextList, type UnknownRecord } from "../../../core/readers";
import { applyChatFoldersFromSource, normalizeChatFolders } from "../../../persistence/stores/chat-folders";
import { normalizeArchivedList, normalizePins } from "../../../persistence/stores/chat-lists";
import { joinReadMarks, saveLastReadForUser } from "../../../persistence/stores/last-read";
import { noteServerPrefs, readChatPrefs, sendPrefs, takeUnsentPrefs } from "../../../persistence/stores/unsent-prefs";
import type { FrameHandlers } from "../frame-handlers";
import { stampRosterSync } from "./roster";

/** The users whose local preferences this page has already offered to the server. */
const prefsPushedUsers = new Set<string>();

export const chatPrefsHandlers = {
  prefs(frame, context) {
    const lists = {
      muted: asTextList(frame.muted),
      blocked: asTextList(frame.blocked),
      blockedBy: asTextList(frame.blocked_by),
    };
    context.patch((state) => stampRosterSync({ ...state, ...lists }));
    const userId = context.state.selfId ?? "";
    noteServerPrefs(userId, frame);
    // Only the tab that owns the socket settles the differences with the server. The other tabs read the result from
    // the device's storage.
    if (!context.state.netLeader) return;
    // What the user has arranged while offline is joined with the server's copy, and sent to the server.
    const unsent = takeUnsentPrefs(userId);
    context.patch((state) => adoptChatPrefs(state, { ...frame, ...unsent }));
    const values = { ...localPrefsToOffer(frame, context.state), ...unsent };
    if (Object.keys(values).length > 0) sendPrefs(context.send, userId, values);
  },

  room_reads(frame, { state, patch }) {
    const told = Object.entries(asRecord(frame.reads)).map(([id, upToId]) => [
      roomKey(id),
      { id: asNumber(upToId) ?? 0 },
    ]);
    const lastRead = joinReadMarks(state.lastRead, Object.fromEntries(told));
    if (lastRead === state.lastRead) return;
    saveLastReadForUser(state.selfId ?? "", lastRead);
    patch({ lastRead });
  },
} satisfies FrameHandlers;

/** Takes over what the server has; a key that it leaves out keeps its local value. */
function adoptChatPrefs(state: AppState, frame: UnknownRecord): AppState {
  const { chat_pins: pinned, chat_archived: archived, chat_folders: folders } = readChatPrefs(frame);
  const next = { ...state, ...(pinned && { pinned }), ...(archived && { archived }) };
  return folders ? applyChatFoldersFromSource(next, folders) : next;
}

function localPrefsToOffer(frame: GatewayMessage, state: AppState): ChatPrefs {
  if (!state.selfId || prefsPushedUsers.has(state.selfId)) return {};
  prefsPushedUsers.add(state.selfId);
  return localPrefsMissingFrom(frame, state);
}

function localPrefsMissingFrom(frame: GatewayMessage, state: AppState): ChatPrefs {
  const pins = normalizePins(state.pinned);
  const archived = normalizeArchivedList(state.archived);
  const folders = normalizeChatFolders({ active: state.sidebarFolderId, folders: state.chatFolders });
  const hasFolders = folders.folders.length > 0 || folders.active !== "all";
  return {
    ...(!("chat_pins" in frame) && pins.length > 0 && { chat_pins: pins }),
    ...(!("chat_archived" in frame) && archived.length > 0 && { chat_archived: archived }),
    ...(!("chat_folders" in frame) && hasFolders && { chat_folders: folders }),
  };
}
