import { scheduleIdle } from "../../core/async/idle";
import { deferredCommands } from "../../core/async/lazy-module";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import { createModalOpenersFeature } from "../../features/rooms/modal-openers";
import type { AppContext } from "../app-context";
import { createRoomModerationLoader } from "./room-moderation-loader";

/** Creating and running groups and boards, contact requests and invitations. */
export function wireRooms(app: AppContext) {
  const { store, send, showToast, features } = app;

  const modalOpenersFeature = createModalOpenersFeature({
    store,
    closeMobileSidebar: features.sidebarOverlayFeature.closeMobileSidebar,
    resetCreateMembers: features.membersChipsFeature.resetCreateMembers,
    prepareMembersChips: features.membersChipsFeature.startDeferredBoot,
  });

  const roomCommands = loadRoomCommandsWhenIdle(app);
  const commands = deferredCommands(roomCommands);
  const dialogCommands = deferredCommands(roomCommands, () => store.get().modal);
  const { openConfirmModal } = modalOpenersFeature;
  const { saveRoomInfo } = commands;
  return {
    modalOpenersFeature,
    roomCreateSubmitFeature: commands,
    roomMembersSubmitFeature: dialogCommands,
    modalSubmitFeature: dialogCommands,
    authRequestsFeature: commands,
    groupBoardJoinFeature: commands,
    roomInviteResponsesFeature: commands,
    roomModerationFeature: createRoomModerationLoader({ store, send, showToast, openConfirmModal, saveRoomInfo }),
  };
}

/** Fetched ahead of any click, so that a submit reads its dialog at the moment it is made. */
function loadRoomCommandsWhenIdle({ store, send, features }: AppContext) {
  const commands = recoverableModule("room_commands", async () => {
    const { createRoomCommands } = await import("../../features/rooms/room-commands");
    // Read when the module loads, not when the rooms are wired. The chips come as their loader, so
    // a submit can resolve members even while the chips themselves are still on their way.
    const { membersChipsFeature: membersChips, sidebarOverlayFeature } = features;
    return createRoomCommands({ store, send, membersChips, showRoomList: sidebarOverlayFeature.showRoomList });
  });
  scheduleIdle(commands.preload);
  return commands;
}
