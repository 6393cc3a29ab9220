/**
 * NAME     secret-text: secrets in a text, found and described
 * PURPOSE  a run never types them, a reply never repeats them
 * SCOPE    the typing gates, the system's sheets, and the doors to the main window and the overlays
 */
export { luhnValid, secretText } from "./find-secret.ts";
export type { SecretKind, SecretVerdict } from "./find-secret.ts";
export { namedSecretIn } from "./named-value.ts";
export { codeContext, oneTimeCode } from "./one-time-code.ts";
export { createSecretStream, redactSecrets } from "./redact.ts";
export type { SecretStream } from "./redact.ts";
export { isPlacePin } from "./words.ts";
