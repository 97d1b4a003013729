import { fieldValue } from "./field-value";

/** The text fields of the sign-in page, by the ids that it gives them. */
export const SIGN_IN_FIELDS = {
  login: "auth-id",
  password: "auth-pw",
  newPassword: "auth-pw1",
  repeatedPassword: "auth-pw2",
} as const;

/** Passwords stay in their fields until they are sent, and never pass through the state. */
export function signInFieldValue(field: keyof typeof SIGN_IN_FIELDS): string {
  return fieldValue(SIGN_IN_FIELDS[field]);
}

/** Takes back what has been typed. */
export function resetSignInForm(): void {
  const form = document.querySelector<HTMLFormElement>("#auth-form");
  form?.reset();
  // The form marks itself as unsaved until its next input.
  form?.dispatchEvent(new Event("input"));
}
