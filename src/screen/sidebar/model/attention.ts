import type { SidebarState } from "./sidebar-state";

const senders = (entries: readonly { from: string }[]) => entries.map(({ from }) => from);

/** Why a peer may need attention, the weightiest reason first. */
function attentionReasons(state: SidebarState): [label: string, peers: readonly string[]][] {
  return [
    ["Запрос авторизации", state.pendingIn],
    ["Ожидаем авторизацию", state.pendingOut],
    ["Входящий файл", senders(state.fileOffersIn)],
    ["Приглашение в группу", senders(state.pendingGroupInvites)],
    ["Инвайт в доску", senders(state.pendingBoardInvites)],
    ["Запрос вступления", senders(state.pendingGroupJoinRequests)],
  ];
}

/** The peers who wait for the user, or for whom the user waits. */
export function collectAttentionPeers(state: SidebarState): Set<string> {
  const peers = attentionReasons(state).flatMap(([, ids]) => ids);
  return new Set(peers.filter((id) => id && id !== state.selfId));
}

export function getPeerAttentionLabel(state: SidebarState, peerId: string): string | null {
  const [label = null] = attentionReasons(state).find(([, ids]) => ids.includes(peerId)) ?? [];
  return label;
}
