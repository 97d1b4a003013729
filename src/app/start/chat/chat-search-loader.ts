/*
 * Keeps the in-chat search usable before its main code arrives. Opening it uses the panel and
 * begins the load; changes of query, date, filter or position go to the store at once and are also
 * held as commands. Held commands run on the loaded feature, unless the search was closed first,
 * which empties the hold.
 */
import type { ChatSearchUiFeature, ChatSearchUiOptions } from "../../../chat/search/search-feature";
import { createChatSearchPanel, withChatSearchQuery } from "../../../chat/search/search-panel";
import { holdCalls } from "../../../core/async/held-calls";
import { lazyModule } from "../../../core/async/lazy-module";

type Command = (search: ChatSearchUiFeature) => void;

/** Stands in for the in-chat search: until it has loaded, what the user enters is stored and the rest waits. */
export function createChatSearchUiLoader(options: ChatSearchUiOptions): ChatSearchUiFeature {
  const { store } = options;
  const panel = createChatSearchPanel(options);
  const feature = lazyModule(async () => {
    const { createChatSearchUiFeature } = await import("../../../chat/search/search-feature");
    return createChatSearchUiFeature(options);
  });
  const commands = holdCalls(feature);

  store.subscribe(() => {
    // What was entered into one search is not meant for the next.
    if (!store.get().chatSearchOpen) commands.clear();
  });

  // Storing the value does not replace the command: the same change still reaches the feature's
  // own setter after the load. Once the feature is here, showMeanwhile is skipped and the setter
  // alone acts.
  function run(command: Command, showMeanwhile?: () => void): void {
    if (!feature.peek()) {
      showMeanwhile?.();
      feature.startAfresh();
    }
    commands.run(command);
  }

  return {
    ...panel,
    stepChatSearch: (step) => run((search) => search.stepChatSearch(step)),

    openChatSearch() {
      panel.openChatSearch();
      feature.preload();
    },

    setChatSearchQuery: (query) =>
      run(
        (search) => search.setChatSearchQuery(query),
        () => store.set((state) => withChatSearchQuery(state, query)),
      ),

    setChatSearchDate: (date) =>
      run(
        (search) => search.setChatSearchDate(date),
        () => store.set({ chatSearchDate: date }),
      ),

    setChatSearchFilter: (filter) =>
      run(
        (search) => search.setChatSearchFilter(filter),
        () => store.set({ chatSearchFilter: filter, chatSearchPos: 0 }),
      ),

    setChatSearchPos: (position) =>
      run(
        (search) => search.setChatSearchPos(position),
        () => store.set({ chatSearchPos: position }),
      ),

    // The caller needs its answer during the click, so nothing is held: before the load, the click
    // is reported as not handled.
    handleSearchResultClick(row) {
      feature.preload();
      return feature.peek()?.handleSearchResultClick(row) ?? false;
    },
  };
}
