/*
 * Builds the profile page out of independent cards that share one shape: a root element and an
 * `update`. State flows down by handing the same `AppState` to each card in turn, and what the
 * user does flows back through the callbacks in `options`. The cards do not know of one another;
 * the page itself links the pinned save button and the initial focus to the account card.
 */
import { buildBlock } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { buildPage, focusUnlessNarrow } from "../../core/layout/page-frame";
import type { PageHandle } from "../../core/layout/page-handle";
import type { AppState } from "../../core/model/app-state";
import { createAccountCard } from "./account-card";
import { createHeadCard, createOverview } from "./head-card";
import type { ProfilePageOptions } from "./profile-options";
import { createAppCard, createAppearanceCard, createNotificationsCard, createSessionsCard } from "./settings-cards";

/** The user's own account and the client's settings. What is typed here lives in the state's drafts. */
export function createProfilePage(options: ProfilePageOptions): PageHandle {
  // Kept in a variable of its own because the save button needs its `save` and the focus needs its
  // `nameField`.
  const account = createAccountCard(options);
  // The order here is the order on the page.
  const sections = [
    createHeadCard(options),
    createOverview(),
    account,
    createAppearanceCard(options),
    createNotificationsCard(options),
    createSessionsCard(options),
    createAppCard(options),
  ];
  const root = buildPage({ classes: "page-profile", title: "Профиль", hint: "Enter — сохранить · Esc — назад" }, [
    ...sections.map((section) => section.root),
    buildBlock(
      "page-actions page-actions-pinned",
      buildButton("btn btn-primary", "Сохранить", account.save),
      buildButton("btn", "Обновить", options.onRefresh),
    ),
  ]);

  function renderProfilePage(state: AppState): void {
    for (const section of sections) section.update(state);
  }

  return { root, update: renderProfilePage, focus: () => focusUnlessNarrow(account.nameField, { select: true }) };
}
