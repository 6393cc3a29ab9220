/**
 * NAME     listener: reads and hears the recordings of video jobs on this computer
 */
export { audioWindows } from "./audio-windows.ts";
export { decodeChannels, decodeSource } from "./decode.ts";
export { frameRateOf, STANDARD_RATES } from "./frame-rate.ts";
export { parseMediaDetail, parseMediaProbe, probeMedia, probeMediaDetail } from "./media-probe.ts";
export { bufferSource, isPcmSource, monoOf, monoSource, type PcmSource } from "./pcm-source.ts";
export { probeRecording, probeSound } from "./recording-facts.ts";
export { readStartTimecode } from "./start-timecode.ts";
export { type ListenProgress, transcribePcm } from "./transcribe.ts";
export { readWavPcm16 } from "./wav.ts";
