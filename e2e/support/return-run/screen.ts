import type { Page } from "@playwright/test";

/** More than a return's run of new lines, fewer than a chat shows at first. */
const COMPARED_LINES = 40;
const MARKS = ["sending", "queued", "sent", "delivered", "read"];

export interface ShownLine {
  /** Its id, text, edit mark and reactions. */
  content: string;
  /** How far an own message has come; higher is further. */
  mark: number;
}

/**
 * The rows of the sidebar's present tab, each as all that it shows. For people without any message that is only who
 * they are and whether they wait for an answer: the client's own notes stand below their names.
 */
export function readRows(page: Page, chatIds: readonly string[]): Promise<string[]> {
  return page.locator(".chatlist .row").evaluateAll(
    (rows, ids) =>
      rows.map((row) => {
        const { ctxId = "", online } = row.dataset;
        const needsAttention = row.classList.contains("row-attn");
        const shown = ids.includes(ctxId) ? ".row-title, .row-sub, .row-tail [role=img]" : ".row-title";
        const texts = [...row.querySelectorAll(shown)].map((part) => part.textContent);
        return [ctxId, online === "1" && "online", needsAttention && "attention", ...texts].filter(Boolean).join(" · ");
      }),
    chatIds,
  );
}

/** The newest messages of the open chat. The client's own notes, such as those of invitations, are left out. */
export async function readLines(page: Page): Promise<ShownLine[]> {
  const lines = await page.locator(".chat-lines > [data-msg-id]").evaluateAll((elements) =>
    elements.map((element) => {
      const parts = element.querySelectorAll(".msg-text, .msg-edited, .msg-react:not(.msg-react-add)");
      const texts = [...parts].map((part) => part.textContent + (part.ariaPressed === "true" ? " (own)" : ""));
      const status = element.querySelector(".msg-status")?.className.match(/msg-status-(\w+)/)?.[1] ?? "";
      return { content: [element.dataset.msgId, ...texts].join(" · "), status };
    }),
  );
  return lines.slice(-COMPARED_LINES).map(({ content, status }) => ({ content, mark: MARKS.indexOf(status) }));
}
