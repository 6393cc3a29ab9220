/**
 * NAME     code-of: the system's word for what went wrong
 * PURPOSE  a file that is absent and one that is locked must be told apart, whatever was thrown
 * SCOPE    codeOf; the empty text for an error without one
 */
export function codeOf(error: unknown): string {
  const code = typeof error === "object" && error !== null && "code" in error ? error.code : "";
  return typeof code === "string" ? code : "";
}
