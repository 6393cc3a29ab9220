/**
 * NAME     cue-generation: whether a live cue may be written now, and what a failure means
 * PURPOSE  Cues are unprompted and metered, so every doubt keeps them quiet.
 * SCOPE    shouldSkipCueGeneration, cueSessionPlan and cueFailureNotice. Pure.
 */
import { isNumber, isRecord, toText } from "#main/shared/values.ts";

export interface CueFacts {
  hasCuesEngine: boolean;
  cueRunInFlight: boolean;
  /** The user is being answered. */
  mainBusy: boolean;
  cueCount: number;
  cueMaxPerSession: number;
  /** The provider bills for each use. */
  metered: boolean;
  cueSpendUsd: number;
  cueSessionSpendCapUsd: number;
  /** The far side has been silent for minutes. */
  idle: boolean;
}

export type SkipReason =
  | "no-input"
  | "no-engine"
  | "cue-in-flight"
  | "main-busy"
  | "session-cap"
  | "spend-cap"
  | "idle";

/** Returns "" if a cue may be written. */
export function shouldSkipCueGeneration(facts: CueFacts | null | undefined): SkipReason | "" {
  if (!facts) return "no-input";
  if (!facts.hasCuesEngine) return "no-engine";
  if (facts.cueRunInFlight) return "cue-in-flight";
  if (facts.mainBusy) return "main-busy";
  if (facts.cueCount >= facts.cueMaxPerSession) return "session-cap";
  if (facts.metered && facts.cueSpendUsd >= facts.cueSessionSpendCapUsd) return "spend-cap";
  return facts.idle ? "idle" : "";
}

/** The gateway bills a cue to the recording's session. `managed`: the provider is the gateway. */
export function cueSessionPlan({
  managed,
  sessionId,
}: {
  managed: boolean;
  sessionId: string | null;
}): "send" | "skip" {
  return managed && !sessionId ? "skip" : "send";
}

const NOT_SENT: ReadonlySet<unknown> = new Set(["session_required", "session_pending"]);
const RATE = /\b429\b|rate limit|quota|too many requests/i;

/** Returns null for a cue that was stopped or never sent. */
export function cueFailureNotice(error: unknown): "rate" | "failed" | null {
  const { name, code, status, message } = isRecord(error) ? error : {};
  const text = toText(isRecord(error) ? message : error);
  if (NOT_SENT.has(code) || name === "AbortError" || /abort/i.test(text)) return null;
  return (isNumber(status) && status === 429) || RATE.test(text) ? "rate" : "failed";
}
