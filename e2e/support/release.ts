import { execFile } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";

const OTHER_SETTINGS = { TRANSLATOR_URL: "https://translator.test/" };

/** Builds the client anew with other settings, which renames most of its modules. Answers the build's id. */
export async function buildRelease(
  directory: string,
  settings: Record<string, string> = OTHER_SETTINGS,
): Promise<string> {
  const env = { ...process.env, ...settings };
  // Windows starts no `npx` without a shell. Vite allows one build per project at a time; these run side by side, each
  // into a directory of its own.
  const command = ["node_modules/vite/bin/vite.js", "build", "--bypass-lock", "--outDir", directory];
  await promisify(execFile)(process.execPath, command, { env });
  const [, buildId] = /BUILD_ID = "(.+)"/.exec(readFileSync(join(directory, "sw.js"), "utf8")) ?? [];
  if (!buildId) throw new Error("The release's worker names no build");
  return buildId;
}
