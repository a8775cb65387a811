/** Enough of an e-mail address to recognise it in the log, and no more. */
export function maskedEmail(email: string | null | undefined) {
  return email ? `${email.slice(0, 3)}…` : "(unset)";
}
