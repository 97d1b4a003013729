/*
 * Opens the confirm dialog on a test screen and checks it from outside: its role and captions in
 * both tones, and which presses of Enter and Escape reach the actions or the window.
 */
import { expect, test } from "vitest";
import { find, openDialog, press, shownTexts } from "../../testing/dialog-screen";

const confirm = (danger: boolean) =>
  openDialog({ kind: "confirm", title: "Точно?", message: "", danger, action: { kind: "chat_clear", peer: "1" } });

test.each([
  [true, "alertdialog", ["Отмена", "Удалить"]],
  [false, "dialog", ["Отмена", "ОК"]],
])("with danger %s it is a %s offering %j", async (danger, role, labels) => {
  await confirm(danger);
  expect([find(".modal").getAttribute("role"), shownTexts(".btn")]).toEqual([role, labels]);
});

test("Enter confirms at once, but not with Shift, not when held down and not on «Отмена»", async () => {
  const { actions } = await confirm(true);
  // The two presses are refused differently: Shift leaves the key alone, while a held key is
  // swallowed.
  press("Enter", { shiftKey: true });
  press("Enter", { repeat: true });
  expect(actions.onConfirmModal).not.toHaveBeenCalled();
  expect(press("Enter")).toEqual({ prevented: true, reachedWindow: false });

  // On a button the default stays allowed, since the button's own click must follow; the count
  // stays at the earlier confirm.
  find(".btn-secondary").focus();
  expect(press("Enter")).toEqual({ prevented: false, reachedWindow: false });
  expect(actions.onConfirmModal).toHaveBeenCalledOnce();
});

test("Escape closes the dialog and no second layer", async () => {
  const { actions } = await confirm(false);
  expect(press("Escape").reachedWindow).toBe(false);
  expect(actions.onCloseModal).toHaveBeenCalledOnce();
});
