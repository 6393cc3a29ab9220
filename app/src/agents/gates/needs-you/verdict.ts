/**
 * NAME     verdict: why a step is the user's
 * PURPOSE  every reader of this gate answers one kind of record, and a new reason breaks whoever must tell it
 * SCOPE    the needs-you gate and its callers
 */
import type { SecretKind } from "../secret-text/index.ts";

export type SystemKeySurface = "run-box" | "system-menu" | "task-manager";

export type NeedsYouWhy =
  | "secure-field"
  | "secret-text"
  | "credential-field"
  | "one-time-code"
  | "money"
  | "system-surface"
  | "secure-input";

export interface NeedsYouDetail {
  /** the word that told */
  word?: string;
  kind?: SecretKind | "named-value" | "dictated";
  surface?: SystemKeySurface;
  app?: string;
}

export type NeedsYouVerdict =
  | { needsYou: false }
  | { needsYou: true; why: NeedsYouWhy; detail: NeedsYouDetail };

export const PASSES: NeedsYouVerdict = { needsYou: false };

export function needsYou(why: NeedsYouWhy, detail: NeedsYouDetail = {}): NeedsYouVerdict {
  return { needsYou: true, why, detail };
}
