/**
 * NAME     redact: redacts credentials and user terms from URL query strings
 * PURPOSE  Tokens and the user's words must not reach logs or errors through a socket's URL.
 * SCOPE    redactText, redactUrl, redactError. Every speech socket error passes through here.
 */
import { REDACTED, redactText, SECRET_PARAMS } from "#page/lib/common/redact-text.ts";
import { parseUrl } from "./egress.ts";

export { redactText, SECRET_PARAMS };

const secretNames: ReadonlySet<string> = new Set(SECRET_PARAMS);
/** Error fields that contain no address. */
const SAFE_FIELDS = ["code", "status", "statusCode", "errno", "syscall"] as const;

/** Redacted parameters move to the end of the query; their count is preserved. */
export function redactUrl(value: string | URL): string {
  const url = parseUrl(value);
  if (!url) return redactText(value);
  const secrets = [...url.searchParams.keys()].filter((name) =>
    secretNames.has(name.toLowerCase()),
  );
  for (const name of new Set(secrets)) {
    url.searchParams.delete(name);
    for (const same of secrets) if (same === name) url.searchParams.append(name, REDACTED);
  }
  return url.href;
}

/** Returns a new error without the cause and the address. */
export function redactError(error: unknown): Error {
  const field = (name: string): unknown =>
    typeof error === "object" && error !== null ? Reflect.get(error, name) : undefined;
  const copy = new Error(redactText(field("message") || error));
  const [name, stack] = [field("name"), field("stack")];
  if (typeof name === "string" && name) copy.name = name;
  if (typeof stack === "string") copy.stack = redactText(stack);
  for (const safe of SAFE_FIELDS) {
    const value = field(safe);
    if (value !== undefined) Object.assign(copy, { [safe]: value });
  }
  return copy;
}
