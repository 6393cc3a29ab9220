/**
 * NAME     typing: may a run type this text into this field?
 * PURPOSE  passwords, codes and card numbers are typed by the user, wherever they would go
 * SCOPE    typingNeedsYou, isSecure, credentialLabel
 */
import { toText } from "#main/shared/values.ts";
import { isSecureField } from "../element-roles.ts";
import { namedSecretIn, oneTimeCode, secretText } from "../secret-text/index.ts";
import { credentialWord } from "../step-effect/secrets.ts";
import { needsYou, PASSES } from "./verdict.ts";
import type { NeedsYouVerdict } from "./verdict.ts";

/** An element as the screen reader gives it; what a gate reads of it may be missing. */
export interface ElementRecord {
  role?: unknown;
  subrole?: unknown;
  label?: unknown;
  help?: unknown;
  focused?: unknown;
}

export const isSecure = isSecureField;

export function credentialLabel(text: unknown): { match: boolean; word: string | null } {
  const word = credentialWord(toText(text));
  return { match: word !== null, word };
}

export function typingNeedsYou(typing: {
  text: unknown;
  field?: ElementRecord | null;
  context?: readonly unknown[];
}): NeedsYouVerdict {
  const { text, field, context = [] } = typing;
  if (isSecure(field)) return needsYou("secure-field");
  const secret = secretText(text);
  if (secret.secret) return needsYou("secret-text", { kind: secret.why });
  if (namedSecretIn(text)) return needsYou("secret-text", { kind: "named-value" });
  const words = [field?.label, field?.help].map(toText).filter(Boolean);
  const credential = credentialLabel(words.join(" "));
  if (credential.word !== null) return needsYou("credential-field", { word: credential.word });
  return oneTimeCode(text, [...words, ...context]) ? needsYou("one-time-code") : PASSES;
}
