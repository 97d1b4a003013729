/*
 * Feeds profile, avatar and roster frames to a signed-in test client, then checks the resulting
 * state, the frames sent back and the pictures held by the avatar store. State comes from a fresh
 * `signedIn` call in each test, while stored pictures outlive a test and are therefore removed
 * before the next one. The avatar cases turn on the pair of stored image and stored revision. The
 * profile cases turn on three values for a field: what was last known, what the server says now
 * and what stands in the draft.
 */
import { beforeEach, expect, test } from "vitest";
import {
  getAvatarRev,
  getStoredAvatar,
  isUploading,
  removeStoredAvatar,
  setAvatarRev,
  showUpload,
  storeAvatar,
} from "../../../persistence/avatars/avatar-store";
import { PEER_ID, SELF_ID } from "../../../testing/messages";
import { pngUrl } from "../../../testing/pictures";
import { signedIn } from "../../../testing/signed-in";
import { bareFriend } from "./roster";

const IMAGE = pngUrl();
const withContact = () => signedIn({ friends: [bareFriend(PEER_ID, true)] });

/**
 * Sets both halves of what reconciliation compares. An image whose revision did not match the
 * announced one would be requested again, or removed when no type is announced.
 */
function keepImage(id: string, revision: number): void {
  storeAvatar("dm", id, IMAGE);
  setAvatarRev("dm", id, revision);
}

beforeEach(() => {
  for (const id of [SELF_ID, PEER_ID]) removeStoredAvatar("dm", id);
});

test.each([
  ["a contact's newer image is fetched", PEER_ID, 4, [{ type: "avatar_get", id: PEER_ID }]],
  ["an image that is stored already is not", PEER_ID, 3, []],
  ["nor is a stranger's", "300-000-003", 4, []],
])("%s", (_, id, revision, requests) => {
  // The stored revision is 3, so 4 leads to a request and 3 does not. The stranger is neither the
  // user nor a contact, so no comparison takes place at all.
  keepImage(PEER_ID, 3);
  const { store, receive, sent } = withContact();
  receive({ type: "profile", id, avatar_rev: revision, avatar_mime: "image/png" });
  expect(sent).toEqual(requests);
  // The stranger's profile is recorded too; only the picture is withheld. A field that a full
  // profile frame omits, here `bio`, becomes null.
  expect(store.get().profiles[id]).toMatchObject({ avatar_rev: revision, bio: null });
});

// With revision 3 stored, a null or missing type at revision 4 withdraws the picture, while
// revision 3 leaves it. Roster entries without avatar fields are skipped. In the last case the
// revision differs, but the frame does not mention the type, so absence must not be read as
// withdrawal.
test.each([
  ["a profile of a new revision", { type: "profile", id: PEER_ID, avatar_rev: 4 }, null],
  ["an update of a new revision", { type: "profile_updated", id: PEER_ID, avatar_rev: 4, avatar_mime: null }, null],
  ["a roster of a new revision", { type: "roster", friends: [{ id: PEER_ID, avatar_rev: 4 }] }, null],
  ["a roster of the same revision", { type: "roster", friends: [{ id: PEER_ID, avatar_rev: 3 }] }, IMAGE],
  ["a roster without avatar fields", { type: "roster", friends: [PEER_ID, { id: PEER_ID }] }, IMAGE],
  ["an update that names no type", { type: "profile_updated", id: PEER_ID, avatar_rev: 4 }, IMAGE],
])("%s without an image type removes only a picture that the server withdrew", (_, frame, image) => {
  keepImage(PEER_ID, 3);
  const { store, receive } = withContact();
  receive(frame);
  expect(getStoredAvatar("dm", PEER_ID)).toBe(image);
  // The redraw counter rises once when an image was really removed and stays at 0 otherwise.
  expect(store.get().avatarsRev).toBe(image ? 0 : 1);
});

test.each([
  ["a plain image", pngUrl({ width: 64 }), true],
  ["no data", "data:image/png;base64,", false],
  ["a type that breaks out of its URL", pngUrl().replace("png", "png),url(//evil"), false],
  ["data that breaks out of its URL", `${pngUrl()}),url(//evil`, false],
  ["more than the store takes", pngUrl({ padding: 300_000 }), false],
  ["a drawing that may take minutes", `data:image/svg+xml;base64,${btoa("<svg/>")}`, false],
  ["a drawing under another type", `data:image/png;base64,${btoa("<svg/>")}`, false],
  ["few bytes that decode to half a gigabyte", pngUrl({ width: 11_000, height: 11_000 }), false],
])("an avatar with %s replaces the old image and records the revision", (_, url, isKept) => {
  // An older picture is put in place first, so that a refused one can be seen to clear it rather
  // than leave it standing under the new revision.
  keepImage(PEER_ID, 3);
  // Splits the URL into the two fields that an avatar frame carries. Both captures are greedy, so
  // the malformed types and data reach the client whole.
  const [, mime, data] = /^data:(.*);base64,(.*)$/.exec(url) ?? [];
  withContact().receive({ type: "avatar", id: PEER_ID, rev: 4, mime, data });
  const image = isKept ? expect.stringContaining(`;base64,${data}`) : null;
  // Revision 4 is recorded in both outcomes; a refused image gives `[null, 4]`.
  expect([getStoredAvatar("dm", PEER_ID), getAvatarRev("dm", PEER_ID)]).toEqual([image, 4]);
});

test("a picture that cannot be kept is fetched once, and one that does not come once a connection", () => {
  const { receive, sent } = signedIn();
  const friends = ["unfit", "silent"].map((id) => ({ id, avatar_rev: 4, avatar_mime: "image/png" }));
  // Emptying `sent` on each call makes the result hold only the requests made since the previous
  // call.
  const fetched = () => sent.splice(0).flatMap((frame) => (frame.type === "avatar_get" ? frame.id : []));
  // The second roster repeats the first, so an id listed twice in the result would mean that a
  // pending request was sent again.
  const listTwice = () => {
    for (let time = 0; time < 2; time++) receive({ type: "roster", friends });
    return fetched();
  };
  expect(listTwice()).toEqual(["unfit", "silent"]);
  // The answer for "unfit" is a drawing, which is not kept. There is still no stored image, so
  // only the memory of the earlier request prevents another one for revision 4.
  receive({ type: "avatar", id: "unfit", mime: "image/svg+xml", data: btoa("<svg/>") });
  expect(listTwice()).toEqual([]);
  // A new sign-in allows "silent" to be asked for again, since no answer ever came. "unfit" was
  // answered, so it stays settled across connections.
  receive({ type: "auth_ok", id: SELF_ID });
  expect(listTwice()).toEqual(["silent"]);
  // A refusal holds for one revision only: 5 is a different picture and deserves a new request.
  receive({ type: "profile_updated", ...friends[0], avatar_rev: 5 });
  expect(fetched()).toEqual(["unfit"]);
});

test("names of strangers, people's and rooms', are read only in part", () => {
  const { store, receive } = signedIn();
  // The text is 18,000 characters long and mixes two writing directions. Its first 255 characters
  // are 127 pairs and a final "a".
  const endless = "aא".repeat(9000);
  const name = endless.slice(0, 255);
  receive({ type: "roster_full", friends: [{ id: PEER_ID, display_name: endless }] });
  receive({ type: "profile", id: "300", display_name: endless });
  receive({ type: "group_added", group: { id: "r", name: endless } });
  const { friends, profiles, groups } = store.get();
  expect([friends[0]?.display_name, profiles["300"]?.display_name, groups[0]?.name]).toEqual([name, name, name]);
  // The room's name goes straight from this frame into the status line, so it has to be shortened
  // on that path as well.
  receive({ type: "group_removed", group_id: "r", name: endless });
  expect(store.get().status).toBe(`Удалены из чата: ${name} (r)`);
});

test("an update changes only the fields that it names", () => {
  const { store, receive } = signedIn();
  receive({ type: "profile", id: PEER_ID, display_name: "Борис", handle: "@boris", bio: "Инженер" });
  // `handle` is named with null and is cleared, while `bio` is not named and keeps its text.
  receive({ type: "profile_updated", id: PEER_ID, display_name: "Боря", handle: null });
  expect(store.get().profiles[PEER_ID]).toMatchObject({ display_name: "Боря", handle: null, bio: "Инженер" });
});

test("the server's answers leave an edit of the own profile alone until they say the same", () => {
  const { store, receive } = signedIn();
  receive({ type: "profile", id: SELF_ID, display_name: "Анна" });
  // From here on the draft differs from the known "Анна", which marks it as an edit.
  store.set({ profileDraftDisplayName: "Анн" });
  // "Анн" equals neither the old name nor the new "Аня", so it stays. The bio draft was still as
  // empty as the known bio, so it follows the server.
  receive({ type: "profile", id: SELF_ID, display_name: "Аня", bio: "Дизайнер" });
  expect(store.get()).toMatchObject({ profileDraftDisplayName: "Анн", profileDraftBio: "Дизайнер" });

  store.set({ profileDraftHandle: "Anna " });
  receive({ type: "profile_set_result", ok: true, display_name: "Аня", handle: "@anna" });
  expect(store.get()).toMatchObject({
    profileDraftDisplayName: "Анн",
    profileDraftHandle: "@anna",
    profileDraftBio: "",
    status: "Профиль сохранён",
  });
});

test("a profile that is confirmed without its texts keeps them, and is asked for by one tab", () => {
  const { store, receive, sent } = signedIn();
  receive({ type: "profile", id: SELF_ID, display_name: "Анна", bio: "Дизайнер" });
  store.set({ profileDraftDisplayName: "Аня" });
  // The snapshot is taken after the edit, so the comparison below covers the draft as well as the
  // profile.
  const before = store.get();
  receive({ type: "profile_set_result", ok: true });
  expect(store.get()).toEqual({ ...before, status: "Профиль сохранён" });
  // Fields that are all null repeat nothing, just like absent ones. This tab no longer leads, so
  // `sent` must still hold the single request made by the first result.
  store.set({ netLeader: false });
  receive({ type: "profile_set_result", ok: true, display_name: null, handle: null, bio: null, status: null });
  expect(store.get().profiles).toEqual(before.profiles);
  expect(sent).toEqual([{ type: "profile_get" }]);

  // The reply to that request agrees with the draft "Аня", so the edit is settled and the profile
  // catches up.
  receive({ type: "profile", id: SELF_ID, display_name: "Аня", bio: "Дизайнер" });
  expect(store.get()).toMatchObject({ profileDraftDisplayName: "Аня", profileDraftBio: "Дизайнер" });
  expect(store.get().profiles[SELF_ID]).toMatchObject({ display_name: "Аня", bio: "Дизайнер" });
});

test.each([
  [{ ok: false, reason: "too_large" }, IMAGE, "Не удалось обновить аватар: too_large"],
  [{ ok: true, avatar_rev: 3 }, pngUrl({ width: 64 }), "Аватар обновлён"],
])("the own new picture is shown at once, and kept only when the server has it: %j", (answer, stored, status) => {
  // The older picture is what a refused upload has to fall back to.
  keepImage(SELF_ID, 2);
  const { store, receive } = signedIn();
  showUpload(SELF_ID, pngUrl({ width: 64 }));
  expect(getStoredAvatar("dm", SELF_ID)).toBe(pngUrl({ width: 64 }));
  // The upload is shown from memory: reading the avatar store gives the new picture, while local
  // storage keeps the old one until the server answers.
  expect(localStorage.getItem(`tolvira_avatar:dm:${SELF_ID}`)).toBe(IMAGE);
  receive({ type: "avatar_set_result", ...answer });
  expect(getStoredAvatar("dm", SELF_ID)).toBe(stored);
  expect(localStorage.getItem(`tolvira_avatar:dm:${SELF_ID}`)).toBe(stored);
  expect(store.get().status).toBe(status);
});

test("a picture chosen on another device ends an upload that the server has not answered", () => {
  const { receive } = signedIn();
  // The upload uses a different picture from the one received below, so the last check can tell
  // which of them won.
  showUpload(SELF_ID, IMAGE);
  const [, mime, data] = /data:(.*);base64,(.*)/.exec(pngUrl({ width: 64 })) ?? [];
  receive({ type: "avatar", id: SELF_ID, rev: 4, mime, data });
  expect([isUploading(SELF_ID), getStoredAvatar("dm", SELF_ID)]).toEqual([false, expect.stringContaining(`${data}`)]);
});
