import type { MemberScope } from "../../core/dom/fields/chips-field";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { normalizeSearchResults } from "../../realtime/handlers/people/search-results";
import { listenToMemberFields } from "./field-events";
import { createForwardSearch } from "./forward-search";
import { createMemberField, type MemberField } from "./member-field";

export interface MembersChipsOptions {
  store: Store;
  /** Holds every inline dialog and page. */
  chatHost: HTMLElement;
  sendSearch: (query: string) => void;
}

/** The three member fields and the forward picker's search: all who ask the directory, the search page aside. */
export function createMembersChipsFeature({ store, chatHost, sendSearch }: MembersChipsOptions) {
  const sentLookupExpiry = new Map<string, number>();
  const createField = (scope: MemberScope) => createMemberField(scope, { store, sendSearch, sentLookupExpiry });
  const fields: Record<MemberScope, MemberField> = {
    members_add: createField("members_add"),
    group_create: createField("group_create"),
    board_create: createField("board_create"),
  };
  const forwardSearch = createForwardSearch(store, sendSearch);

  function installEventListeners(): void {
    chatHost.addEventListener("input", forwardSearch.handleForwardSearchInput);
    listenToMemberFields(chatHost, Object.values(fields));
  }

  /** Answers whether the frame was the answer to a query sent from here. */
  function handleSearchResultMessage(frame: GatewayMessage): boolean {
    const query = asText(frame.query);
    const results = normalizeSearchResults(frame.results);
    if (forwardSearch.claimForwardSearchResult(query, results)) return true;

    // A recent lookup stays ours even when its chip or its form has gone.
    const isRecentLookup = (sentLookupExpiry.get(query) ?? 0) >= Date.now();
    if (!isRecentLookup) sentLookupExpiry.delete(query);
    const takers = Object.values(fields).filter((field) => field.applyResults(query, results));
    return isRecentLookup || takers.length > 0;
  }

  return { fields, installEventListeners, handleSearchResultMessage };
}
