import { errorMessage } from "#main/shared/errors.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

const MAX_FAILURE = 160;

/** A short reason to quote in a clip's problems. */
export function failureText(error: unknown): string {
  return cutText(errorMessage(error) || "failed", MAX_FAILURE);
}
