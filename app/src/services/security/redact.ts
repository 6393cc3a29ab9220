/**
 * NAME     redact: blanks what an address tells beyond where it leads
 * PURPOSE  tokens and the user's own words never reach a log or an error by way of a socket's address
 * SCOPE    redactText, redactUrl, redactError; every error of the speech sockets passes here before it travels on
 */
import { REDACTED, redactText, SECRET_PARAMS } from "#page/lib/common/redact-text.ts";
import { parseUrl } from "./egress.ts";

export { redactText, SECRET_PARAMS };

const secretNames: ReadonlySet<string> = new Set(SECRET_PARAMS);
/** What failed, without where to. */
const SAFE_FIELDS = ["code", "status", "statusCode", "errno", "syscall"] as const;

/** Blanked parameters move to the end of the query, as many as there were. */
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

/** A new error; its cause and address stay behind. */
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
