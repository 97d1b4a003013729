import type { ChatSearchUiFeature, ChatSearchUiOptions } from "../../../chat/search/search-feature";
import { createChatSearchPanel, withChatSearchQuery } from "../../../chat/search/search-panel";
import { lazyModule } from "../../../core/async/lazy-module";

type Command = (search: ChatSearchUiFeature) => void;

/** Stands in for the in-chat search: until it has loaded, what the user enters is stored and the rest waits. */
export function createChatSearchUiLoader(options: ChatSearchUiOptions): ChatSearchUiFeature {
  const { store } = options;
  const panel = createChatSearchPanel(options);
  // Unlike calls waiting on a load, these outlive a failed one, but not the search that they were given to.
  let queued: Command[] = [];

  const feature = lazyModule(async () => {
    const { createChatSearchUiFeature } = await import("../../../chat/search/search-feature");
    const search = createChatSearchUiFeature(options);
    for (const command of queued.splice(0)) command(search);
    return search;
  });

  store.subscribe(() => {
    if (!store.get().chatSearchOpen) queued = [];
  });

  function run(command: Command, showMeanwhile?: () => void): void {
    const search = feature.peek();
    if (search) {
      command(search);
      return;
    }
    showMeanwhile?.();
    queued.push(command);
    feature.preload();
  }

  /** Text typed during the load is not selected, or the next key would wipe it. */
  function focusWhenLoaded(): void {
    const { chatSearchQuery } = store.get();
    run((search) => search.focusChatSearch(store.get().chatSearchQuery === chatSearchQuery));
  }

  return {
    focusChatSearch: (select) => run((search) => search.focusChatSearch(select)),
    closeChatSearch: panel.closeChatSearch,
    toggleChatSearchResults: panel.toggleChatSearchResults,
    stepChatSearch: (step) => run((search) => search.stepChatSearch(step)),

    openChatSearch() {
      const search = feature.peek();
      if (search) search.openChatSearch();
      else if (panel.showChatSearch()) focusWhenLoaded();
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

    handleSearchResultClick(row) {
      feature.preload();
      return feature.peek()?.handleSearchResultClick(row) ?? false;
    },
  };
}
