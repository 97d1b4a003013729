/** The chat preferences that follow the account; a key that is left out keeps its stored value. */
export type ChatPrefs = {
  chat_pins?: readonly string[];
  chat_archived?: readonly string[];
  chat_folders?: object;
};

export type ContactFrame =
  | { type: "authz_request"; to: string }
  | { type: "authz_response"; peer: string; accept: boolean }
  | { type: "authz_cancel"; peer: string }
  | { type: "friend_remove"; peer: string }
  | { type: "mute_set"; peer: string; value: boolean }
  | { type: "block_set"; peer: string; value: boolean }
  | { type: "prefs_set"; values: ChatPrefs }
  | { type: "search"; query: string };
