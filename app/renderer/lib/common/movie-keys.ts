/**
 * NAME     movie-keys: the metadata of a movie that the app reads under QuickTime's own keys
 * PURPOSE  The exporter and the system's media framework report the same facts.
 */
export const QUICKTIME_PREFIX = "com.apple.quicktime.";

/** Without the prefix. */
export const MEDIA_META_KEYS = [
  "make",
  "model",
  "software",
  "creationdate",
  "location.ISO6709",
  "camera.identifier",
  "full-frame-rate-playback-intent",
  "cinematic-video-intent",
] as const;
