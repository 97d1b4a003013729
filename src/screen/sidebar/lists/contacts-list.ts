import { memoizeLast } from "../../../core/dom/reconcile";
import type { TopPeer } from "../../../core/model/directory";
import type { ContactIndex } from "../model/contact-index";
import type { SidebarModel } from "../model/sidebar-model";
import { type ChatItem, type ListItem, type ListPlan, NOTHING_FOUND, section } from "./list-plan";

const MAX_TOP_PEERS = 12;
const DM_PREFIX = "dm:";

/** The one walk over all contacts; messages and drafts change none of its inputs. */
const groupContacts = memoizeLast(
  ({ ordered, byId }: ContactIndex, pinnedKeys: readonly string[], topPeers: readonly TopPeer[], query: string) => {
    const find = (ids: readonly string[]) => [...new Set(ids)].flatMap((id) => byId.get(id) ?? []);
    const pinned = find(
      pinnedKeys.filter((key) => key.startsWith(DM_PREFIX)).map((key) => key.slice(DM_PREFIX.length)),
    );
    const top = find(query ? [] : topPeers.map(({ id }) => id))
      .filter((contact) => !pinned.includes(contact))
      .slice(0, MAX_TOP_PEERS);
    const placed = new Set([...pinned, ...top]);
    return {
      pinned: pinned.filter(({ searchText }) => searchText.includes(query)),
      top,
      activeContacts: ordered.filter((contact) => contact.searchText.includes(query) && !placed.has(contact)),
    };
  },
);

function unknownAttnPeers({ attention, contacts, query }: SidebarModel): ChatItem[] {
  const ids = [...attention.keys()].filter((id) => !contacts.byId.has(id) && id.toLowerCase().includes(query));
  return ids.sort().map((id) => ({ kind: "stranger", id }));
}

function headingOver(items: readonly ChatItem[], text: string): ListItem[] {
  return items.length > 0 ? [section(text)] : [];
}

export function planContactsList(model: SidebarModel): ListPlan {
  const { state, query } = model;
  const { pinned, top, activeContacts } = groupContacts(model.contacts, state.pinned, state.topPeers, query);
  const strangers = unknownAttnPeers(model);
  if (query) {
    const rows = strangers.concat(activeContacts);
    return { head: [...pinned, ...headingOver(rows, `Результаты (${rows.length})`)], rows, emptyText: NOTHING_FOUND };
  }
  const head = [
    pinned,
    headingOver(strangers, "Внимание"),
    strangers,
    headingOver(top, "Топ"),
    top,
    headingOver(activeContacts, "Контакты"),
  ];
  return { head: head.flat(), rows: activeContacts };
}
