import { asRecord, asText } from "../readers";

/** Such as "TypeError: Failed to fetch"; empty for a value with neither a name nor a message. */
export function errorSummaryText(error: unknown): string {
  const { name, message } = asRecord(error);
  return [asText(name), asText(message)].filter(Boolean).join(": ");
}
