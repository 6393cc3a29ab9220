/**
 * NAME     movie-ask: reads whether a request also wants the finished movie, not only the edit
 */
const MOVIE = "(?:movie|film|mp4|mov|video file)";
const MOVIE_ASK_RE = new RegExp(
  `\\b(?:export|render) (?:it|this|that|(?:the|my|a) (?:${MOVIE}|video|edit|result))\\b` +
    `|\\b(?:export|render)(?: it)?(?: then| please)?[.!]?$` +
    `|\\b(?:as|to|into) an? ${MOVIE}\\b|\\b(?:give|send|make) me (?:the|an?) (?:finished )?${MOVIE}\\b`,
  "i",
);
const REFUSED_RE = /\b(?:don['’]?t|do not|no need to|without) (?:export|render)/i;

export function wantsMovie(words: string): boolean {
  return MOVIE_ASK_RE.test(words.trim()) && !REFUSED_RE.test(words);
}
