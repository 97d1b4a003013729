import { parseUrl } from "../../../core/platform/network/urls";

export function meetingHost(baseUrl: string): string | null {
  return parseUrl(baseUrl.trim())?.hostname || null;
}

/** The script is always taken over https from the bare host, whatever port or path the base address has. */
export function meetingApiScriptUrl(baseUrl: string): string | null {
  const host = meetingHost(baseUrl);
  return host && `https://${host}/external_api.js`;
}
