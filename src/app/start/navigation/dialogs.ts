import { scheduleIdle } from "../../../core/async/idle";
import { preloadDialogs } from "../../../screen/dialogs/dialog-routes";
import type { AppContext } from "../../app-context";
import { createMembersChipsLoader } from "./members-chips-loader";

/** What the dialogs need behind the screen. Their code is fetched at idle time, so that none opens on a placeholder. */
export function wireDialogs({ store, layout, send }: AppContext) {
  const sendSearch = (query: string) => send({ type: "search", query });
  const membersChipsFeature = createMembersChipsLoader({ store, chatHost: layout.chat, sendSearch });
  membersChipsFeature.startDeferredBoot();
  scheduleIdle(preloadDialogs);
  return { membersChipsFeature };
}
