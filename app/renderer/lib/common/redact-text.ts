/**
 * NAME     redact-text: removes credentials from a text that may hold URLs or headers
 * PURPOSE  Tokens must not reach a log by way of an error message.
 * SCOPE    redactText handles query strings; redactLogLine adds the other forms that credentials take.
 */

/** `keyterm` is no credential, but it holds names from the user's own dictionary. */
export const SECRET_PARAMS = [
  "access_token",
  "token",
  "refresh_token",
  "api_key",
  "apikey",
  "key",
  "keyterm",
  "code",
  "code_verifier",
] as const;

export const REDACTED = "[redacted]";

const QUERY_SECRET = new RegExp(`([?&;](?:${SECRET_PARAMS.join("|")})=)[^&#\\s"'<>]*`, "gi");
const BEARER_TOKEN = /\b(Bearer )[\w.~+/=-]{8,}/gi;
const URL_PASSWORD = /(:\/\/[^\s/:@]*:)[^\s/@]+(?=@)/g;
const API_KEY = /\bsk-[\w-]{16,}/g;

export function redactText(value: unknown): string {
  return String(value).replace(QUERY_SECRET, `$1${REDACTED}`);
}

export function redactLogLine(line: string): string {
  return redactText(line)
    .replace(BEARER_TOKEN, `$1${REDACTED}`)
    .replace(URL_PASSWORD, `$1${REDACTED}`)
    .replace(API_KEY, REDACTED);
}
