import manifest from "../../package.json" with { type: "json" };

export const CLIENT_VERSION = manifest.version;

/** The oldest browsers that the build serves; the README names them for the users. "ios" is Safari on phones. */
export const OLDEST_BROWSERS = ["safari16.2", "ios16.2", "firefox121", "chrome111"];

const SETTING_NAMES = ["GATEWAY_URL", "PUBLIC_BASE_URL", "MEET_URL", "TRANSLATOR_URL"];

/** The build settings from the environment, as replacements for `import.meta.env.<name>`. */
export function buildSettings(): Record<string, string> {
  const values = {
    CLIENT_VERSION,
    ...Object.fromEntries(SETTING_NAMES.map((name) => [name, process.env[name] ?? ""])),
  };
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [`import.meta.env.${name}`, JSON.stringify(value)]),
  );
}
