/*
 * Follows one group form from typed text through an early submit to the loaded chips, with a spy
 * in place of the search request.
 */
import { expect, test, vi } from "vitest";
import { buildChipsField } from "../../../core/dom/fields/chips-field";
import { signedInStore } from "../../../testing/app-store";
import { createMembersChipsLoader } from "./members-chips-loader";

test("a form submitted before the chips have loaded is read from the page, and checked afterwards", async () => {
  const { field, entry, chips } = buildChipsField("group_create", "");
  document.body.replaceChildren(field);
  const sendSearch = vi.fn();
  const loader = createMembersChipsLoader({
    store: signedInStore({ page: "group_create" }),
    chatHost: document.body,
    sendSearch,
  });
  const resolve = (tokens: string[]) => loader.resolveCreateMembersTokensForSubmit("group_create", tokens);

  entry.value = "Vera, 111222333 @vera";
  loader.consumeCreateMembersEntry("group_create", true);

  expect(loader.getCreateMembersTokens("group_create")).toEqual(["@vera", "111-222-333"]);
  expect(resolve(["111-222-333"])).toEqual({ ok: true, members: ["111-222-333"] });
  // One unchecked handle holds back the whole list, although the id beside it would pass alone.
  expect(resolve(["@vera", "111-222-333"])).toEqual({ ok: false, reason: "pending", pending: ["@vera"] });

  await vi.dynamicImportSettled();
  // Both tokens became chips, and only the handle was looked up, once.
  expect([chips.children.length, sendSearch.mock.calls]).toEqual([2, [["@vera"]]]);
});
