/*
 * Plans the contacts tab out of the sidebar model: pinned contacts, peers needing attention, top
 * peers, then the remaining contacts. The grouping of contacts is remembered for its four inputs,
 * while the strangers are filtered again on every call. A contact placed among the pinned or the
 * top ones is kept out of the remaining ones, so the groups don't overlap.
 */
import type { TopPeer } from "../../../core/model/directory";
import { memoizeLast } from "../../../core/same-inputs";
import { type Contact, type ContactIndex, matchesFriend } from "../model/contact-index";
import type { SidebarModel } from "../model/sidebar-model";
import { type ChatItem, type ListItem, type ListPlan, NOTHING_FOUND, section } from "./list-plan";

const MAX_TOP_PEERS = 12;
const DM_PREFIX = "dm:";

/** The contacts among these ids, each once and in the given order. */
function buildContactRows({ byId }: ContactIndex, ids: readonly string[]): Contact[] {
  return [...new Set(ids)].flatMap((id) => byId.get(id) ?? []);
}

function buildTopPeerContactRows(index: ContactIndex, topPeers: readonly TopPeer[], pinned: readonly Contact[]) {
  const ids = topPeers.map(({ id }) => id);
  // Pinned contacts go before the cut, so they don't use up the twelve places. `includes` compares
  // by identity, which works because both lists take their objects from the same index.
  return buildContactRows(index, ids)
    .filter((contact) => !pinned.includes(contact))
    .slice(0, MAX_TOP_PEERS);
}

/** The one walk over all contacts; messages and drafts change none of its inputs. */
const groupContacts = memoizeLast(
  (index: ContactIndex, pinnedKeys: readonly string[], topPeers: readonly TopPeer[], sidebarQuery: string) => {
    // Pins are conversation keys, so "dm:7" gives the ID "7" and "room:7" is dropped here.
    const pinnedIds = pinnedKeys.filter((key) => key.startsWith(DM_PREFIX)).map((key) => key.slice(DM_PREFIX.length));
    const pinned = buildContactRows(index, pinnedIds);
    // A search has no top group; a top peer that matches then turns up in `activeContacts`, since
    // it was not placed.
    const top = sidebarQuery ? [] : buildTopPeerContactRows(index, topPeers, pinned);
    const placed = new Set([...pinned, ...top]);
    return {
      pinnedContactEntries: pinned.filter((contact) => matchesFriend(contact, sidebarQuery)),
      top,
      activeContacts: index.ordered.filter((contact) => matchesFriend(contact, sidebarQuery) && !placed.has(contact)),
    };
  },
);

function headingOver(items: readonly ChatItem[], text: string): ListItem[] {
  return items.length > 0 ? [section(text)] : [];
}

export function planContactsList(model: SidebarModel): ListPlan {
  const { state, contacts, sidebarQuery, unknownAttnPeers, matchesQuery } = model;
  const { pinnedContactEntries, top, activeContacts } = groupContacts(
    contacts,
    state.pinned,
    state.topPeers,
    sidebarQuery,
  );
  const unknownAttnRows = unknownAttnPeers.filter(matchesQuery).map((id): ChatItem => ({ kind: "stranger", id }));
  if (model.hasSidebarQuery) {
    // Strangers and contacts share one counted run: 2 and 3 of them give "Результаты (5)". Pinned
    // matches stand above it, uncounted.
    const rows = unknownAttnRows.concat(activeContacts);
    const head = [...pinnedContactEntries, ...headingOver(rows, `Результаты (${rows.length})`)];
    return { head, rows, emptyText: NOTHING_FOUND };
  }
  const head = [
    pinnedContactEntries,
    headingOver(unknownAttnRows, "Внимание"),
    unknownAttnRows,
    headingOver(top, "Топ"),
    top,
    headingOver(activeContacts, "Контакты"),
  ];
  return { head: head.flat(), rows: activeContacts };
}
