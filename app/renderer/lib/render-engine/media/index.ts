/**
 * NAME     media: a job's files as pictures and as sound
 */
export { cachedReader } from "./cached-reader.ts";
export { type MediaFiles, openFile, openMedia, type OpenMedia } from "./open-media.ts";
export { OUT_RATE } from "./pcm.ts";
export { DamagedPicture, tick, type VideoSource } from "./video-source.ts";
