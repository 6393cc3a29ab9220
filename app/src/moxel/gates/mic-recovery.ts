/**
 * NAME     mic-recovery: decides what to do about a microphone that opened but delivers nothing
 * PURPOSE  A capture can report success and then stay silent, as after a Bluetooth microphone has gone.
 * SCOPE    computeMicRestart, computeReleaseMicNotice, hasLostSound
 */
/** A healthy microphone delivers within about 200 ms. */
export const MIC_STUCK_MS = 1200;
/** A shorter hold may rightly have captured nothing. */
const NO_SOUND_MIN_HOLD_MS = 700;
/** A short question fits into this. Some microphones take nearly as long to open. */
const LOST_SOUND_MIN_MS = 1000;

export function computeMicRestart(mic: {
  activeMs: number;
  bytes: number;
  restarted: boolean;
}): boolean {
  return mic.activeMs >= MIC_STUCK_MS && mic.bytes === 0 && !mic.restarted;
}

/** A microphone that never started has its own message. */
export function computeReleaseMicNotice(hold: {
  durationMs: number;
  bytes: number;
  started: boolean;
}): boolean {
  return hold.started && hold.durationMs >= NO_SOUND_MIN_HOLD_MS && hold.bytes === 0;
}

/** True if the microphone missed so much of the hold that the user's words may have been in it. */
export function hasLostSound(hold: { durationMs: number; capturedMs: number }): boolean {
  return hold.durationMs - hold.capturedMs >= LOST_SOUND_MIN_MS;
}
