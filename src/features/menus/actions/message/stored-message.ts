import type { MenuMessage } from "../../../../core/model/dialogs/context-menu";
import { serverMessageId } from "../../../../core/model/message";

/** An action for a message that the server knows; on any other it does nothing. */
export function onStoredMessage(act: (subject: MenuMessage & { id: number }, argument: string) => void) {
  return (subject: MenuMessage, argument: string) => {
    const id = serverMessageId(subject.message);
    if (id !== null) act({ ...subject, id }, argument);
  };
}
