import { asText } from "../../readers";

/** Each setting is spelled out, because the bundler replaces only literal references. */
export function getBuildEnv() {
  return {
    DEV: import.meta.env.DEV,
    GATEWAY_URL: import.meta.env.GATEWAY_URL,
    PUBLIC_BASE_URL: import.meta.env.PUBLIC_BASE_URL,
    MEET_URL: import.meta.env.MEET_URL,
    TRANSLATOR_URL: import.meta.env.TRANSLATOR_URL,
  };
}

/** Empty when the build does not set it. */
export function getBuildSetting(name: "GATEWAY_URL" | "PUBLIC_BASE_URL" | "MEET_URL" | "TRANSLATOR_URL"): string {
  return asText(getBuildEnv()[name]);
}
