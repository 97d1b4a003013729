/** How this client describes itself. A field whose source is unavailable is left out. */
export type ClientMeta = {
  device_id?: string;
  run_id?: string;
  instance_id?: string;
  display_mode?: string;
  os?: string;
  native_platform?: string;
  client_surface?: string;
  app_version_name?: string;
  app_version_code?: number;
  build_id?: string;
  ua?: string;
  lang?: string;
  tz?: string;
  push_supported?: boolean;
  push_permission?: string;
};

export type IncidentValue = boolean | number | string | null | IncidentValue[];
export type IncidentDetail = Record<string, IncidentValue>;

type SessionFrame =
  | { type: "ping" }
  | { type: "auth"; id: string; password: string }
  | { type: "auth"; session: string }
  | { type: "register"; password: string }
  | { type: "logout"; session?: string }
  | { type: "sessions_list" }
  | { type: "sessions_logout_others" };

type ProfileFrame =
  // Without an id it asks for the user's own profile.
  | { type: "profile_get"; id?: string }
  | {
      type: "profile_set";
      display_name: string | null;
      handle: string | null;
      bio: string | null;
      status: string | null;
    }
  | { type: "avatar_get"; id: string }
  | { type: "avatar_set"; mime: string; data: string }
  | { type: "avatar_clear" };

/** A failure that support should see. It gets no answer. */
type ClientIncident = { type: "client_incident"; incident_kind: string; detail: IncidentDetail };

type DeviceFrame =
  | ({ type: "client_info"; client: "web"; version: string } & ClientMeta)
  | ClientIncident
  | {
      type: "pwa_push_subscribe";
      subscription: PushSubscriptionJSON;
      ua: string;
      client: "web";
    }
  | { type: "pwa_push_unsubscribe"; endpoint: string };

export type AccountFrame = SessionFrame | ProfileFrame | DeviceFrame;
