/*
 * Turns ids into the labels that the search matches and shows. `createSearchLabels` indexes the
 * directory once, and its two functions then look ids up in those maps, so labels for a changed
 * directory need a new call. An unknown id still gets a label, titled by the id if nothing better
 * is found.
 */
import { joinDetails } from "../../../core/format/details";
import { formatDisplayLabel, formatHandle } from "../../../core/format/labels";
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";

export type Directory = Pick<AppState, "friends" | "profiles" | "groups" | "boards">;

/** How a person or a room is named in the results, with the fields that the name was made from. */
export interface SearchLabel {
  target: ChatTarget;
  /**
   * Empty when there is none; `title` holds the fallback.
   */
  name: string;
  /** As stored: with or without the "@". */
  handle: string;
  title: string;
  sub: string;
  online: boolean;
}

function subLine(title: string, handle: string, id: string): string {
  const atHandle = formatHandle(handle);
  return joinDetails(atHandle !== title && atHandle, id !== title && `ID: ${id}`);
}

function byId<Entry extends { id: string }>(entries: readonly Entry[]): Map<string, Entry> {
  // If an id occurs twice, the later entry wins.
  return new Map(entries.map((entry) => [entry.id, entry]));
}

export function createSearchLabels({ friends, profiles, groups, boards }: Directory) {
  const contacts = byId(friends);
  const rooms = { group: byId(groups), board: byId(boards) };

  function searchPeerLabel(id: string): SearchLabel {
    const friend = contacts.get(id);
    // `||` lets a blank name in the friend entry give way to the profile's. Name and handle fall
    // back separately, so they may come from different sources.
    const name = friend?.display_name?.trim() || profiles[id]?.display_name?.trim() || "";
    const handle = friend?.handle?.trim() || profiles[id]?.handle?.trim() || "";
    const title = formatDisplayLabel(name, handle, id);
    const online = friend?.online ?? false;
    return { target: { kind: "dm", id }, name, handle, title, sub: subLine(title, handle, id), online };
  }

  /** Unlike a person's, a room's handle never becomes its title. */
  function searchRoomLabel(id: string): SearchLabel {
    // Boards are checked first, and an id in neither map counts as a group.
    const kind = rooms.board.has(id) ? "board" : "group";
    const room = rooms[kind].get(id);
    const name = room?.name?.trim() ?? "";
    const handle = room?.handle?.trim() ?? "";
    const title = name || id;
    return { target: { kind, id }, name, handle, title, sub: subLine(title, handle, id), online: false };
  }

  return { searchPeerLabel, searchRoomLabel };
}

export type SearchLabels = ReturnType<typeof createSearchLabels>;
