/*
 * Drives the profile page the way a user and a server would. Each test opens the page on a
 * signed-in store, types into fields or feeds frames through `receive`, then checks the texts on
 * screen or the `profile_set` frames that went out. The real profile actions sit between page and
 * store, so the tests cover the path from a keystroke to a draft and on to a frame.
 */
import { expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { createProfileActionsFeature } from "../../features/settings/profile-actions";
import { SELF_ID } from "../../testing/messages";
import { showPage } from "../../testing/page-view";
import { signedIn } from "../../testing/signed-in";
import type { ProfilePageOptions } from "./profile-options";
import { createProfilePage } from "./profile-page";

const SAVED = { type: "profile", id: SELF_ID, display_name: "Анна", handle: "@anna", bio: "Дизайнер" };

/**
 * Returns the page helpers together with `receive` and `saves`, all bound to one store, so a frame
 * received after the page is shown reaches that same page.
 */
function open(state: Partial<AppState> = {}) {
  const { store, receive } = signedIn({ page: "profile" });
  const sent: OutgoingFrame[] = [];
  // `push` returns the new length, which is at least 1, so each send reports success.
  const send: Send = (frame) => sent.push(frame) > 0;
  const actions = createProfileActionsFeature({ store, send, markUserInput() {} });
  // The cast hides that the other callbacks are undefined. That holds as long as no test here uses
  // a control other than the fields and the save button.
  const options = { onDraftChange: actions.onProfileDraftChange, onSave: actions.onProfileSave } as ProfilePageOptions;
  // Frames of other types are left out, so the comparisons see nothing but saves.
  const saves = () => sent.filter(({ type }) => type === "profile_set");
  return { receive, saves, ...showPage(createProfilePage(options), state, store) };
}

test("a profile that arrives late fills the focused name field, and nothing is saved before it", () => {
  const { receive, saves, field, button } = open();
  // The fields are still empty at this point, so a frame sent now would carry blanks in place of
  // the stored texts.
  button("Сохранить").click();
  expect(saves()).toEqual([]);

  receive(SAVED);
  // The name field has had the focus since the page opened, and it must be filled all the same.
  expect(document.activeElement).toBe(field("profile-display-name"));
  button("Сохранить").click();
  expect(saves()).toEqual([
    { type: "profile_set", display_name: "Анна", handle: "@anna", bio: "Дизайнер", status: null },
  ]);
});

test("what was typed before the profile arrived is saved with the rest of it", () => {
  const { receive, saves, type, button } = open();
  type("profile-display-name", "Аня");
  receive(SAVED);
  button("Сохранить").click();
  expect(saves()).toMatchObject([{ display_name: "Аня", handle: "@anna", bio: "Дизайнер" }]);
});

test("the answer to a save shows what was saved, but does not overwrite what has been typed since", () => {
  const { receive, type, field, button } = open();
  const answer = { type: "profile_set_result", ok: true, status: "на связи" };
  receive(SAVED);
  // The spaces are typed on purpose: the answer carries the trimmed status, and the field takes it
  // over because nothing was typed after the save.
  type("profile-status", " на связи ");
  button("Сохранить").click();
  receive(answer);
  expect(field("profile-status").value).toBe("на связи");

  type("profile-status", "на связи до шести");
  // The same answer comes again, but the field now holds newer text, which has to stay.
  receive(answer);
  expect(field("profile-status").value).toBe("на связи до шести");
});

test("an edit made on another device reaches the fields that were not edited here", () => {
  const { receive, saves, type, button } = open();
  receive(SAVED);
  type("profile-display-name", "Аня");
  receive({ type: "profile_updated", id: SELF_ID, display_name: "Анна К.", bio: "Художник" });
  button("Сохранить").click();
  expect(saves()).toMatchObject([{ display_name: "Аня", handle: "@anna", bio: "Художник" }]);
});

test("completeness counts typed texts, but only a saved handle", () => {
  const { type, texts } = open();
  type("profile-handle", "anna");
  type("profile-display-name", "Анна");
  type("profile-status", "тут");
  // No profile has arrived, so the typed name and status count, the typed handle does not and the
  // bio is empty: 2 of 4 gives 50%.
  expect(texts(".profile-insight-card-primary > *")).toEqual(["Профиль", "50%", "Нужно чуть больше"]);
  expect(texts(".profile-name, .profile-pill-status")).toEqual(["Без имени", "Статус: тут"]);
});

// Each case changes a state in which push is supported, has a key and is permitted, so the empty
// case shows the last stage. The denied case shows a status joined to the stage, and the
// subscribed case shows that a status equal to the stage is not repeated.
test.each<[Partial<AppState>, string, string[]]>([
  [{ pwaPushSupported: false }, "Push не поддерживается в этом браузере", []],
  [{ pwaPushPublicKey: null }, "Push отключен на сервере", []],
  [
    { pwaPushPermission: "denied", pwaPushStatus: "Ошибка" },
    "Разрешение на уведомления запрещено · Ошибка",
    ["Включить"],
  ],
  [{ pwaPushSubscribed: true, pwaPushStatus: "Push включен" }, "Push включен", ["Выключить"]],
  [{ pwaPushOptOut: true }, "Push отключен пользователем", ["Включить"]],
  [{}, "Разрешение есть, Push еще не включен", ["Включить"]],
])("push with %o reads %s", (state, line, enabled) => {
  // The case is spread last, so its values replace the defaults.
  const { texts } = open({ pwaPushSupported: true, pwaPushPublicKey: "key", pwaPushPermission: "granted", ...state });
  expect(texts(".profile-card-notifications .profile-hint")[0]).toBe(line);
  // Both push labels end in "ключить", while the "Вкл" and "Выкл" of the other switches do not, so
  // this picks the push buttons out of all enabled ones.
  expect(texts("button:not(:disabled)").filter((text) => text.endsWith("ключить"))).toEqual(enabled);
});
