/**
 * NAME     sound: hears a clip with plain signal processing
 */
export { type DecodedSound, decodeSound, RATE, readWav16 } from "./decode-sound.ts";
export { ENV_RATE, levelTrack, onsetEnvelope, onsetStrength } from "./onset.ts";
export { analyseSound, type SoundSummary, WIN_RATE } from "./sound-summary.ts";
