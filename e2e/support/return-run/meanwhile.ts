/*
 * Turns throws of the dice into frames that reach a test gateway as if from real devices, so that
 * chats change without any browser taking part. Friends and the inviter stay connected from the
 * start, while the user and strangers connect for one frame at a time. An event picks its target
 * and its actor, then sends its frame through `act`, which waits until the gateway has handled it.
 * One counter keeps the generated texts apart, and messages to change are looked up in the
 * gateway's records at the moment of the event.
 */
import type { Message, Room, User } from "../../../dev/gateway/data/records";
import type { OutgoingFrame } from "../../../src/core/model/frames/gateway-message";
import type { Dice } from "../dice";
import type { TestGateway } from "../test-gateway";

const RECENT_MESSAGES = 12;
const EMOJI = ["👍", "🔥", "😂"];

interface Cast {
  gateway: TestGateway;
  dice: Dice;
  /** Whose screen is watched. Here they act on another device. */
  user: User;
  /** Talk with the user all the time. */
  friends: User[];
  /** Only sends invitations and comes and goes. */
  inviter: User;
  rooms: Room[];
}

/**
 * Only rooms carry `members`, so its presence tells the two record types apart.
 */
const isRoom = (chat: User | Room): chat is Room => "members" in chat;

/** What can happen to a user's chats while they look away, by name. Each call does one such thing. */
export async function createMeanwhile({ gateway, dice, user, friends, inviter, rooms }: Cast) {
  const { db } = gateway;
  const chats = [...friends, ...rooms];
  const online = new Map<string, Awaited<ReturnType<TestGateway["connectAs"]>>>();
  for (const friend of [...friends, inviter]) online.set(friend.id, await gateway.connectAs(friend));
  let texts = 0;

  /** The user's other device is connected only for the moment in which it does something. */
  async function act(actorId: string, frame: OutgoingFrame): Promise<void> {
    // Friends and the inviter are found here and stay connected afterwards. Anyone else gets a
    // fresh connection that is closed after the frame.
    const constant = online.get(actorId);
    const device = constant ?? (await gateway.connectAs(db.users.get(actorId) ?? user));
    await device.send(frame);
    if (!constant) device.disconnect();
  }

  const nextText = () => `Текст ${++texts}`;
  // Takes the last 12 messages in the order of the map, across all chats, or all of them when
  // there are fewer.
  const recent = () => [...db.messages.values()].slice(-RECENT_MESSAGES);
  // A direct chat is named by the friend's record, but a frame needs the other side's id: if the
  // user writes, that is the friend, and if the friend writes, it is the user.
  const partnerOf = (chat: User, actorId: string) => (actorId === user.id ? chat.id : user.id);

  // On a board only the owner writes; in a group any member may, and in a direct chat either side.
  function writersOf(chat: User | Room): string[] {
    if (!isRoom(chat)) return [chat.id, user.id];
    return chat.kind === "board" ? [chat.ownerId] : [...chat.members];
  }

  async function onRecentMessage(change: (message: Message) => Promise<void>): Promise<void> {
    // Read anew for each event, since earlier events may have added or deleted messages. Without
    // any message the event does nothing.
    const messages = recent();
    if (messages.length > 0) await change(dice.one(messages));
  }

  async function write(chat = dice.one(chats)): Promise<void> {
    const from = dice.one(writersOf(chat));
    const address = isRoom(chat) ? { room: chat.id } : { to: partnerOf(chat, from) };
    await act(from, { type: "send", text: nextText(), ...address });
  }

  function newGroup(name: string): Room {
    // The group starts without the user, so that there is someone to invite. It does not join
    // `chats`, so `write` never picks it.
    return gateway.seed.group(name, [inviter]);
  }

  const events = {
    "a message is changed": () =>
      onRecentMessage(({ id, from }) => act(from, { type: "message_edit", id, text: nextText() })),

    "a message is deleted": () => onRecentMessage(({ id, from }) => act(from, { type: "message_delete", id })),

    "a message gets a reaction": () =>
      onRecentMessage(({ id, chat }) =>
        act(dice.one([...chat.members]), { type: "reaction_set", id, emoji: dice.one(EMOJI) }),
      ),

    async "the user reads a chat on the other device"() {
      const chat = dice.one(chats);
      // Taken from the whole database rather than from the chosen chat, so the frame need not know
      // which message is the chat's last.
      const up_to_id = db.lastMessageId;
      await act(user.id, { type: "message_read", up_to_id, ...(isRoom(chat) ? { room: chat.id } : { peer: chat.id }) });
    },

    "a friend reads what the user wrote": () =>
      act(dice.one(friends).id, { type: "message_read", peer: user.id, up_to_id: db.lastMessageId }),

    async "a chat is cleared"() {
      const chat = dice.one(chats);
      if (isRoom(chat)) await act(chat.ownerId, { type: "room_clear", room: chat.id });
      else await act(user.id, { type: "chat_clear", peer: chat.id });
      // A row without any message would say when the contact was last seen, in words that change by themselves.
      await write(chat);
    },

    async "a room gets another name"() {
      const { id, ownerId, kind } = dice.one(rooms);
      const name = `Комната ${nextText()}`;
      // Groups and boards are renamed by different frames, each with its own name for the id. Only
      // the owner sends them here.
      if (kind === "group") await act(ownerId, { type: "group_rename", group_id: id, name });
      else await act(ownerId, { type: "board_rename", board_id: id, name });
    },

    "a friend gets another name": () =>
      act(dice.one(friends).id, {
        type: "profile_set",
        display_name: `Имя ${nextText()}`,
        handle: null,
        bio: null,
        status: null,
      }),

    "an invitation arrives": () =>
      act(inviter.id, { type: "group_add", group_id: newGroup("Клуб").id, members: [user.id] }),

    async "an invitation is accepted on the other device"() {
      const { id } = newGroup("Хор");
      await act(inviter.id, { type: "group_add", group_id: id, members: [user.id] });
      await act(user.id, { type: "group_invite_response", group_id: id, accept: true });
    },

    async "the user is put out of a group"() {
      // Takes the first room that the inviter owns and the user is in. If there is none yet, for
      // example because no invitation has been accepted, nothing happens.
      const group = [...db.rooms.values()].find(
        ({ ownerId, members }) => ownerId === inviter.id && members.has(user.id),
      );
      if (group) await act(inviter.id, { type: "group_remove", group_id: group.id, members: [user.id] });
    },

    async "a stranger asks to be a contact"() {
      const stranger = gateway.seed.user(`Незнакомец ${nextText()}`);
      await act(stranger.id, { type: "authz_request", to: user.id });
      // With "open" neither branch below runs, and the request stays unanswered.
      const outcome = dice.one(["open", "accepted", "cancelled"]);
      if (outcome === "accepted") await act(user.id, { type: "authz_response", peer: stranger.id, accept: true });
      if (outcome === "cancelled") await act(stranger.id, { type: "authz_cancel", peer: user.id });
    },

    async "the user mutes, pins and unpins on the other device"() {
      const { id } = dice.one(chats);
      await act(user.id, { type: "mute_set", peer: id, value: dice.either(true, false) });
      // The frame carries a whole list rather than a change to one, so friends that the dice leave
      // out are simply absent from it.
      const chat_pins = dice.some(friends).map((friend) => `dm:${friend.id}`);
      await act(user.id, { type: "prefs_set", values: { chat_pins } });
    },
  };

  // False for a board that someone else owns, where the user can read but not write.
  const mayWrite = (chat: User | Room) => writersOf(chat).includes(user.id);
  return { chats, write, mayWrite, events: Object.entries(events) };
}
