import { expect, test } from "vitest";
import { putCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { thumbCacheId } from "../../persistence/file-cache/blob-shelf";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { SELF_ID } from "../../testing/messages";
import { createCachedFilesCard } from "./cached-files-card";

test("a thumbnail is not offered under the name of its original, and hides no older file", async () => {
  stubResponseCache();
  await putCachedFileBlob(SELF_ID, "f1", new Blob(["whole"]), { name: "whole.jpg" });
  for (let count = 0; count < 240; count++)
    await putCachedFileBlob(SELF_ID, thumbCacheId(`v${count}`), new Blob(["small"]), { name: "film.mp4" });
  const card = createCachedFilesCard();
  card.draw(SELF_ID, []);
  expect([...card.element.querySelectorAll(".file-name")].map((name) => name.textContent)).toEqual(["whole.jpg"]);
});
