/**
 * NAME     music-moods: the moods that an edit's music can have
 * SCOPE    For the page that offers them, and the main process that reads them from a request
 */
export const MUSIC_MOODS = [
  "calm",
  "relaxed",
  "chill",
  "gentle",
  "peaceful",
  "uplifting",
  "upbeat",
  "happy",
  "cheerful",
  "bright",
  "fun",
  "positive",
  "energetic",
  "intense",
  "driving",
  "fast",
  "hype",
  "powerful",
  "dark",
  "moody",
  "tense",
  "sad",
  "mysterious",
  "cinematic",
  "epic",
  "dramatic",
  "emotional",
] as const;
