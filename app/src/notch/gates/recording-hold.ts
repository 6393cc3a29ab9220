/**
 * NAME     recording-hold: decides what the notch or panel shows while a meeting is recorded
 * PURPOSE  A live microphone is always indicated on screen.
 * SCOPE    Exports heldPhase, applied to every phase sent to the surface.
 */
const RECORDING_PHASE = "listening";

export function heldPhase<Phase extends string>(
  phase: Phase,
  recording: boolean,
): Phase | typeof RECORDING_PHASE {
  return recording && phase === "idle" ? RECORDING_PHASE : phase;
}
