import type { SkinsFeature } from "../core/appearance/skins-feature";
import type { ToastFeature } from "../core/appearance/toast-feature";
import type { TabNotifier } from "../core/model/tab-notifier";
import type { SidebarActions } from "../features/navigation/sidebar/sidebar-actions";
import type { SidebarOverlayFeature } from "../features/navigation/sidebar/sidebar-overlay";
import type { AvatarFeature } from "../persistence/avatars/avatar-feature";
import type { Gateway } from "../realtime/connection/gateway";
import type { IncidentReporter } from "../realtime/incidents/incident-reporter";
import type { AuthFeature } from "../realtime/sign-in/auth-feature";
import type { LogoutFeature } from "../realtime/sign-in/logout-feature";
import type { PwaFeaturesLoader } from "./loaders/pwa-features";
import type { UserActivity } from "./user-activity";

/** Every feature that another area reaches, under the key by which it is reached. */
export interface Features {
  // The page
  toastFeature: ToastFeature;
  skinsFeature: SkinsFeature;
  userActivity: UserActivity;

  // The connection and the session
  gateway: Gateway;
  authFeature: AuthFeature;
  logoutFeature: LogoutFeature;
  incidentReporter: IncidentReporter;
  tabNotifier: TabNotifier;

  // History, the outbox and local state
  avatarFeature: AvatarFeature;

  // Files

  // The open chat

  // Navigation and the sidebar
  sidebarOverlayFeature: SidebarOverlayFeature;
  sidebarActions: SidebarActions;

  // The composer

  // Rooms, requests and calls

  // Menus and dialogs

  // The installed app
  pwaFeatures: Omit<PwaFeaturesLoader, "pwaShareFeature" | "pwaNotifyFeature">;
  pwaShareFeature: PwaFeaturesLoader["pwaShareFeature"];
  pwaNotifyFeature: PwaFeaturesLoader["pwaNotifyFeature"];
}
