/**
 * NAME     hold-stops: ends a hold that the user does not end
 * PURPOSE  The microphone never stays open because a key-up was lost or a button was forgotten.
 * SCOPE    armTalkHoldStops, and how long a held chord and the Speak button wait for the next phrase.
 */
import type { Clock } from "#main/shared/clock.ts";
import { MAX_HOLD_S, type TalkStt } from "#main/speech/talk-stt/index.ts";

export interface HoldLimits {
  /** How long the hold waits for its first phrase, and after each phrase for the next. */
  firstPhraseMs: number;
  nextPhraseMs: number;
}

/** Just past the audio that a hold can keep, so that the user is told that the rest was not heard. */
const TALK_HOLD_MAX_MS = (MAX_HOLD_S + 1) * 1000;
/** Long enough to think, or to drag over an area. */
const TALK_HOLD_QUIET_MS = 15_000;
/** Counted from the phrase's end, which is itself 700 ms of quiet. */
const SPEAK_TAP_TAIL_MS = 800;

export const HOLD_LIMITS = {
  chord: {
    firstPhraseMs: TALK_HOLD_QUIET_MS,
    nextPhraseMs: TALK_HOLD_QUIET_MS,
  },
  speak: {
    firstPhraseMs: TALK_HOLD_QUIET_MS,
    nextPhraseMs: SPEAK_TAP_TAIL_MS,
  },
} as const satisfies Record<string, HoldLimits>;

/** Returns a function that disarms the stops. */
export function armTalkHoldStops(
  stt: Pick<TalkStt, "tier" | "on">,
  limits: HoldLimits,
  { clock, close }: { clock: Pick<Clock, "after">; close: () => void },
): () => void {
  let isArmed = true;
  let cancelQuiet = () => {};
  const cancelCap = clock.after(TALK_HOLD_MAX_MS, close);

  function closeAfterQuiet(ms: number): void {
    cancelQuiet();
    if (isArmed) cancelQuiet = clock.after(ms, close);
  }

  // The on-device engine reports no phrases, so it would be cut off in mid-sentence.
  if (stt.tier !== "on-device") {
    let quietMs = limits.firstPhraseMs;
    closeAfterQuiet(quietMs);
    stt.on("phrase-start", () => cancelQuiet());
    stt.on("phrase-drop", () => closeAfterQuiet(quietMs));
    stt.on("phrase-end", () => {
      quietMs = limits.nextPhraseMs;
      closeAfterQuiet(quietMs);
    });
  }
  return () => {
    isArmed = false;
    cancelCap();
    cancelQuiet();
  };
}
