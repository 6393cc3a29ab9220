/**
 * NAME     verdict: the verdict type of the needs-you gate
 * PURPOSE  All checks return one record type, so a new reason fails to compile wherever it must be handled.
 * SCOPE    Used by the needs-you gate and its callers.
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
  /** The word that matched. */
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
