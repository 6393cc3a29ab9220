/**
 * NAME     secret-text: detects and redacts secrets in a text
 * PURPOSE  A run never types a secret, and a reply never repeats one.
 * SCOPE    Used by the typing gates, the sheet checks, and everything sent to the main window and the overlays.
 */
export { luhnValid, secretText } from "./find-secret.ts";
export type { SecretKind, SecretVerdict } from "./find-secret.ts";
export { namedSecretIn } from "./named-value.ts";
export { codeContext, oneTimeCode } from "./one-time-code.ts";
export { createSecretStream, redactSecrets } from "./redact.ts";
export type { SecretStream } from "./redact.ts";
export { isPlacePin } from "./words.ts";
