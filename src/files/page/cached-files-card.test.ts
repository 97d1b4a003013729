/*
 * Checks which cached files the card lists, by filling a stubbed cache, drawing the card once and
 * reading the names in its rows.
 */
import { expect, test } from "vitest";
import { putCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { thumbCacheId } from "../../persistence/file-cache/blob-shelf";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { fileTransfer } from "../../testing/file-transfers";
import { SELF_ID } from "../../testing/messages";
import { createCachedFilesCard } from "./cached-files-card";

test("neither a thumbnail nor a file that waits for a second try is offered here, and they hide no older file", async () => {
  stubResponseCache();
  await putCachedFileBlob(SELF_ID, "f1", new Blob(["whole"]), { name: "whole.jpg" });
  // As many thumbnails as the card lists entries: were they cut off after the limit and not before
  // it, they could crowd out whole.jpg.
  for (let count = 0; count < 240; count++)
    await putCachedFileBlob(SELF_ID, thumbCacheId(`v${count}`), new Blob(["small"]), { name: "film.mp4" });
  await putCachedFileBlob(SELF_ID, "ft-1", new Blob(["refused"]), { name: "refused.jpg" });
  const card = createCachedFilesCard();
  // The transfer has no id yet, so its file must be recognised by localId.
  card.draw(SELF_ID, [fileTransfer({ id: null, localId: "ft-1" })]);
  expect([...card.element.querySelectorAll(".file-name")].map((name) => name.textContent)).toEqual(["whole.jpg"]);
});
