import { asText } from "../../../src/core/readers";
import { findUser } from "../data/users";
import { isOnline } from "../socket/hub";
import type { Handlers } from "../socket/request";

export const searchHandlers = {
  // Only exact matches: results carry no handle, so the client takes the first user for the one it asked about.
  search(frame, { hub, db, user, reply }) {
    const query = asText(frame.query);
    const found = findUser(db, query);
    const users = found ? [{ id: found.id, online: isOnline(hub, found.id), friend: user.contacts.has(found.id) }] : [];
    const rooms = [...db.rooms.values()]
      .filter(({ id, handle }) => id === query || handle === query)
      .map(({ id, kind }) => ({ id, [kind]: true }));
    reply({ type: "search_result", query: frame.query, results: [...users, ...rooms] });
  },
} satisfies Partial<Handlers>;
