/**
 * NAME     recording-hold: what the small surface shows while a meeting is recorded
 * PURPOSE  a live microphone is never without something on the screen that says so
 * SCOPE    heldPhase, for every phase that goes to the surface
 */
export const RECORDING_PHASE = "listening";

export function heldPhase<Phase extends string>(
  phase: Phase,
  recording: boolean,
): Phase | typeof RECORDING_PHASE {
  return recording && phase === "idle" ? RECORDING_PHASE : phase;
}
