import { oncePerFrame } from "../../../core/async/next-frame";
import type { AppState } from "../../../core/model/app-state";
import type { Store } from "../../../core/store";
import { truncateText } from "../debug-values";
import { summarizeAppState } from "../state-summary";
import type { HookContext } from "./hook-context";

const NO_CHAT = -1;

function observe(state: AppState) {
  const { conn, authed, page, selected, modal, chat_key: chatKey } = summarizeAppState(state);
  const loading = chatKey !== null && state.historyLoading[chatKey] === true;
  const len = chatKey === null ? NO_CHAT : (state.conversations[chatKey]?.length ?? 0);
  const { status, updateLatest } = state;
  return { conn, authed, page, selected, modal, chatKey, loading, len, status, updateLatest };
}

type Observation = ReturnType<typeof observe>;

/** Records how the state moves, at most once a frame. */
export function watchStoreForDebug(store: Store, { push, logToHud, refreshPanel, signal }: HookContext): void {
  let seen: Partial<Observation> = { authed: false, selected: null, modal: null, loading: false, len: NO_CHAT };

  function recordChanges(): void {
    const now = observe(store.get());
    const { conn, authed, page, selected, modal, chatKey, loading, len, status, updateLatest } = now;
    const changed = (field: keyof Observation) => now[field] !== seen[field];

    if (changed("conn")) {
      push("state.conn", { conn });
      logToHud(`conn:${conn}`);
    }
    if (changed("authed")) push("state.authed", { authed });
    if (changed("authed") && authed) push("user.login", { at: new Date().toISOString() });
    if (changed("page")) push("state.page", { page });
    if (changed("selected")) push("state.selected", { selected });
    if (changed("modal")) push("state.modal", { modal });
    if (changed("status") && status) push("state.status", { status: truncateText(status, 200) });
    if (changed("loading")) push("state.history_loading", { chatKey, loading });
    if (changed("len") && len !== NO_CHAT && seen.len !== NO_CHAT) push("state.conv_len", { chatKey, len });
    if (changed("updateLatest") && updateLatest) push("state.update_latest", { updateLatest });
    seen = { ...now, status: status || seen.status, updateLatest: updateLatest ?? seen.updateLatest };
    refreshPanel();
  }

  const check = oncePerFrame(recordChanges);
  signal.addEventListener("abort", store.subscribe(check.schedule));
  signal.addEventListener("abort", check.cancel);
}
