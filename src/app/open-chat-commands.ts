import { deferredCommands } from "../core/async/lazy-module";
import type { AppContext } from "./app-context";
import type { OpenChatFeatures } from "./features";

/** The commands of a feature that comes with the open chat's code. One that is given earlier waits for that code. */
export function openChatCommands<Key extends keyof OpenChatFeatures>({ features }: AppContext, key: Key) {
  const { whenLoaded } = features.openChat;
  return deferredCommands<OpenChatFeatures[Key]>({ whenLoaded: (run) => whenLoaded((chat) => run(chat[key])) });
}
