/*
 * Pins down by example how files are recognised, badged, measured and named. The badge table runs
 * through `fileBadge`, so it covers kind detection and labels together.
 */
import { expect, test } from "vitest";
import { fileBadge } from "./file-badge";
import { detectFileKind } from "./file-kind";
import { shortenFileName } from "./file-name";
import { formatFileSize } from "./file-size";

test.each([
  ["Photo.JPG", null, "image", "IMG"],
  ["photo_1.mp3", null, "audio", "AUD"],
  ["anything.txt", " Audio/OGG", "audio", "AUD"],
  ["IMG_2041.xyz", null, "image", "IMG"],
  ["Скриншот 2024.bin", null, "image", "IMG"],
  ["screen-recording (2).bin", null, "video", "VID"],
  ["photo.xyz", null, "other", "XYZ"],
  ["картинка.bin", null, "other", "BIN"],
  ["scan_001.pdf", null, "pdf", "PDF"],
  ["scan_001.bin", "application/pdf", "pdf", "PDF"],
  ["photo_2023.zip", null, "archive", "ZIP"],
  ["note 2.docx", null, "doc", "DOCX"],
  ["/files/report.PDF?download=1", "application/octet-stream", "pdf", "PDF"],
  ["Договор #15.docx", null, "doc", "DOCX"],
  ["Scan #3.docx", "application/octet-stream", "doc", "DOCX"],
  ["Что дальше?.pdf", null, "pdf", "PDF"],
  ["video_player.js", "text/javascript", "other", "JS"],
  ["Макет.psd", "image/vnd.adobe.photoshop", "other", "PSD"],
  ["my.markdown", null, "other", "MARK"],
  [".zip", null, "other", "FILE"],
  ["data.", null, "other", "FILE"],
])("%s (%s) is badged as %s", (name, mime, kind, label) => {
  // The match is partial, so the hue is left unchecked.
  expect(fileBadge(name, mime)).toMatchObject({ kind, label });
});

test("a hint counts only when the name and the type say nothing", () => {
  // "a.bin" has no type, known extension or keyword, so the hint " Video" decides once trimmed and
  // lower-cased; the extension of "a.png" outranks its hint.
  expect([detectFileKind("a.bin", null, " Video"), detectFileKind("a.png", null, "video")]).toEqual(["video", "image"]);
});

test.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [1536, "1.5 KB"],
  [102_400, "100 KB"],
  [2 ** 41, "2048 GB"],
])("%i bytes read %s", (bytes, text) => {
  // GB is the last unit, so 2 ** 41 stays at 2048 GB; the decimal goes from 100 up.
  expect(formatFileSize(bytes)).toBe(text);
});

test.each([
  ["report.pdf", "report.pdf"],
  ["a_b_c_d_e.txt", "a_b_c_d_e….txt"],
  [`${"x".repeat(24)}_tail.pdf`, `${"x".repeat(24)}….pdf`],
  [`.${"x".repeat(30)}`, `.${"x".repeat(24)}…`],
  [`${"x".repeat(24)}😀.pdf`, `${"x".repeat(24)}….pdf`],
])("%s is shown as %s", (name, display) => {
  // Five words are over the limit of four, so "a_b_c_d_e" gets its "…" though nothing is cut. The
  // cut at 25 leaves "_" at the end of the x's, which is stripped, and must not keep half of the
  // emoji.
  expect(shortenFileName(name)).toEqual({ title: name, display });
});
