/**
 * NAME     audio: the export's sound, from a render spec to the chunks that the encoder takes
 */
export { dbToGain, gainToDB, RATE } from "./levels.ts";
export { LoudnessMeter } from "./loudness-meter.ts";
export { MasterChain, type MasterReport, type MasterSettings, masterSettings } from "./master.ts";
export { CHUNK, createMixer, type Mixer, type ReadLane } from "./mixer.ts";
export { type AudioPlan, createAudioPlan, type Lane, sampleOf } from "./sound-plan.ts";
export { TruePeakLimiter } from "./true-peak.ts";
