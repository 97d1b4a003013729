import type { AppState } from "../../../core/model/app-state";

const senders = (entries: readonly { from: string }[]) => entries.map(({ from }) => from);

/** The peers who wait for the user, or for whom the user waits, each with the weightiest reason. */
export function collectAttentionPeers(state: AppState): Map<string, string> {
  const reasons: [label: string, peers: readonly string[]][] = [
    ["Запрос авторизации", state.pendingIn],
    ["Ожидаем авторизацию", state.pendingOut],
    ["Входящий файл", senders(state.fileOffersIn)],
    ["Приглашение в группу", senders(state.pendingGroupInvites)],
    ["Инвайт в доску", senders(state.pendingBoardInvites)],
    ["Запрос вступления", senders(state.pendingGroupJoinRequests)],
  ];
  const labels = new Map<string, string>();
  for (const [label, peers] of reasons) {
    for (const id of peers) if (id && id !== state.selfId && !labels.has(id)) labels.set(id, label);
  }
  return labels;
}
