/** What texts and files have in common when they are held against the rows of the history. */

/** How far the server's clock may be from where it is taken to be. */
export const CLOCK_SLACK_SECONDS = 12;

const tidied = (text: string) => text.normalize("NFC").replace(/\s+/g, " ").trim();

/** Whether the texts are the same but for what a server may tidy: blanks, and letters made of two signs. */
export const isSameText = (text: string, other: string) => text === other || tidied(text) === tidied(other);
