/**
 * NAME     typing: decides whether a run may type a text into a field
 * PURPOSE  Only the user types passwords, codes and card numbers.
 * SCOPE    Exports typingNeedsYou and isSecure.
 */
import { toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { isSecureField } from "../element-roles.ts";
import { namedSecretIn, oneTimeCode, secretText } from "../secret-text/index.ts";
import { credentialWord } from "../step-effect/secrets.ts";
import { needsYou, PASSES } from "./verdict.ts";
import type { NeedsYouVerdict } from "./verdict.ts";

/** An accessibility element. Any field may be missing. */
export interface ElementRecord {
  role?: unknown;
  subrole?: unknown;
  label?: unknown;
  help?: unknown;
  value?: unknown;
  focused?: unknown;
  bounds?: Box | null | undefined;
}

export const isSecure = isSecureField;

function credentialLabel(text: unknown): { match: boolean; word: string | null } {
  const word = credentialWord(toText(text));
  return { match: word !== null, word };
}

export function typingNeedsYou(typing: {
  text: unknown;
  field?: ElementRecord | null;
  context?: readonly unknown[];
  /** The text holds a password or a code that was on the screen. */
  fromScreen?: boolean | undefined;
}): NeedsYouVerdict {
  const { text, field, context = [], fromScreen = false } = typing;
  if (isSecure(field)) return needsYou("secure-field");
  const secret = secretText(text);
  if (secret.secret) return needsYou("secret-text", { kind: secret.why });
  if (fromScreen || namedSecretIn(text)) return needsYou("secret-text", { kind: "named-value" });
  const words = [field?.label, field?.help].map(toText).filter(Boolean);
  const credential = credentialLabel(words.join(" "));
  if (credential.word !== null) return needsYou("credential-field", { word: credential.word });
  return oneTimeCode(text, [...words, ...context]) ? needsYou("one-time-code") : PASSES;
}
