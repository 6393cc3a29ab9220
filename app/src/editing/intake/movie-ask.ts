/**
 * NAME     movie-ask: reads whether a request also wants the finished movie, not only the edit
 */
import { anyOf, holds, opens } from "#main/shared/patterns.ts";
import { readClauses } from "#main/shared/video-request/clauses.ts";
import { readOrder } from "#main/shared/video-request/edit-asked.ts";

const MOVIE = anyOf`movie|film|mp4|mov|video file`;
const EXPORT = opens`export|render`;
const MOVIE_ASK = holds`(?:as|to|into) an? ${MOVIE}|make an? (?:mp4|mov|video file)|save (?:it|this|that) as an? video
  |(?:give|send|make) me (?:the|an?) (?:final |finished )?(?:${MOVIE}|video)`;
/** An export of another kind, or one that the user makes. */
const OTHER = holds`projects?|xml|captions|subtitles|sound|audio|premiere|resolve|final cut|i'll|i will|i can|myself`;

export function wantsMovie(words: string): boolean {
  return readClauses(words).some(
    ({ wish, object }) =>
      wish === "ask" &&
      (EXPORT.test(readOrder(object)) || MOVIE_ASK.test(object)) &&
      !OTHER.test(object),
  );
}
