import { expect, test } from "vitest";
import { storeAvatar } from "../persistence/avatars/avatar-store";
import { paintAvatar } from "./avatar";

test("a crafted image cannot break out of its url() to load another", () => {
  storeAvatar("dm", "7", 'data:image/png;base64,A"),url("https://evil.example/\\');
  const element = document.createElement("span");
  // A plain record shows what was written, before any CSS parser has its say.
  Object.defineProperty(element, "style", { value: { setProperty() {} } });

  paintAvatar(element, "dm", "7");
  expect(element.style.backgroundImage).toBe(
    'url("data:image/png;base64,A\\22 ),url(\\22 https://evil.example/\\5c ")',
  );
});
