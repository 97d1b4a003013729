/*
 * Copies, translates, searches, downloads and looks up the sender, all from one pressed message.
 * Copying and translating wait for the clipboard and report how it went in a toast.
 */
import { captionOf } from "../../../../core/format/message-preview";
import { UNNAMED_FILE } from "../../../../core/model/files";
import { type ChatMessage, fileOf } from "../../../../core/model/message";
import { openUrlInNewTab } from "../../../../core/platform/network/open-url";
import type { MenuServices, MessageActions } from "../menu-services";
import { translatorLink } from "./translator-link";

function textToCopy(message: ChatMessage): string {
  const file = fileOf(message);
  return file ? captionOf(message) || file.name || UNNAMED_FILE : message.text;
}

type Services = Pick<
  MenuServices,
  | "showToast"
  | "copyText"
  | "openUserPage"
  | "closeMobileSidebar"
  | "openChatSearch"
  | "setChatSearchQuery"
  | "beginFileDownload"
>;

/** Taking something from a message, which itself stays as it is. */
export function readingActions({ showToast, copyText, ...services }: Services) {
  return {
    async msg_copy({ message, selectedText }) {
      // A selection inside the message takes precedence over the whole text.
      if (await copyText(selectedText || textToCopy(message))) showToast("Скопировано", { kind: "success" });
      else showToast("Не удалось скопировать", { kind: "error" });
    },

    async msg_translate({ message }) {
      const text = captionOf(message);
      // Ends here when there is no text or the translator has opened. Only a tab that failed to
      // open leads on to the clipboard, so the user can paste the text elsewhere.
      if (!text || openUrlInNewTab(translatorLink(text))) return;
      if (await copyText(text)) showToast("Текст скопирован", { kind: "success" });
      else showToast("Не удалось открыть переводчик", { kind: "error" });
    },

    msg_search_selection({ selectedText }) {
      // The search is opened first and then given its query.
      services.openChatSearch();
      services.setChatSearchQuery(selectedText);
    },

    msg_download({ message }) {
      const fileId = fileOf(message)?.fileId;
      // An attachment may have no file id yet, and without one there is nothing to fetch.
      if (!fileId) return showToast("Файл ещё не готов", { kind: "warn" });
      services.closeMobileSidebar();
      services.beginFileDownload(fileId);
    },

    msg_profile: ({ message }) => services.openUserPage(message.from),
  } satisfies Partial<MessageActions>;
}
