/*
 * Looks a contact up by exact id in the friends list, giving undefined without a match.
 */
import type { AppState } from "../../app-state";
import type { FriendEntry } from "../../directory";

export function findFriend({ friends }: Pick<AppState, "friends">, id: string): FriendEntry | undefined {
  return friends.find((friend) => friend.id === id);
}
