/**
 * NAME     secret-text: detects and redacts secrets in a text
 * PURPOSE  A run never types a secret, and a reply never repeats one.
 * SCOPE    Used by the typing gates, the sheet checks, and the record of the secrets on the screen.
 */
export { luhnValid, secretText } from "./find-secret.ts";
export type { SecretKind, SecretVerdict } from "./find-secret.ts";
export { isCode } from "./assigned-value.ts";
export { holdsKnown } from "./known.ts";
export type { KnownSecret } from "./known.ts";
export { namedSecretIn, namedValues } from "./named-value.ts";
export { codeContext, oneTimeCode } from "./one-time-code.ts";
export { proseOf } from "./prose.ts";
export { createSecretStream, redactSecrets } from "./redact.ts";
export type { Knowledge, SecretStream } from "./redact.ts";
export { isPlacePin } from "./words.ts";
