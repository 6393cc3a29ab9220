/**
 * NAME     discussion-start: decides whether a start continues the discussion that the Notetaker ended by itself
 * PURPOSE  Resuming is switched off, because nothing tells two calls in one app apart and a resumed start shows no consent card.
 * SCOPE    startKind, and the facts that it needs
 */
import { isNumber } from "#main/shared/values.ts";

/** Why the Notetaker ends a recording by itself. */
const AUTO_END_REASONS = ["silence", "call-ended", "max-length"] as const;
type AutoEndReason = (typeof AUTO_END_REASONS)[number];

const RESUME_OFFERED = false;
const RESUME_AFTER_MS = 600_000;
/** An older request to resume belongs to a start that never came. */
const RESUME_ASK_MS = 30_000;
/** The call goes on after these. */
const RESUMABLE_REASONS: ReadonlySet<AutoEndReason> = new Set(["silence", "max-length"]);

export interface PendingResume {
  reason: AutoEndReason;
  at: number;
  call: string;
  ms: number;
}

export function startKind(given: { resumeAsked: boolean; resumable: boolean }): "resume" | "fresh" {
  return given.resumeAsked && given.resumable ? "resume" : "fresh";
}

function resumableAfter(reason: AutoEndReason): boolean {
  return RESUMABLE_REASONS.has(reason);
}

/** Returns what the next start could continue. `call` is the call that the recording belonged to. */
export function pendingResume(
  reason: AutoEndReason,
  at: number,
  call: string | null,
  { onMic, offered = RESUME_OFFERED }: { onMic: boolean; offered?: boolean },
): PendingResume | null {
  if (!offered || !onMic || !call || !isNumber(at) || !resumableAfter(reason)) return null;
  return { reason, at, call, ms: RESUME_AFTER_MS };
}

export function resumeLive(pending: PendingResume | null, now: number): boolean {
  return pending !== null && now >= pending.at && now - pending.at <= pending.ms;
}

/** Once the call has let go of the microphone, it may be another call. */
export function resumeHolds(pending: PendingResume | null, micKeys: readonly string[]): boolean {
  return pending !== null && micKeys.includes(pending.call);
}

export function resumeAskLive(askedAt: number, now: number): boolean {
  return askedAt > 0 && now >= askedAt && now - askedAt < RESUME_ASK_MS;
}
