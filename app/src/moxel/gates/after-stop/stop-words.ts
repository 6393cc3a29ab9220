/**
 * NAME     stop-words: recognizes an utterance that only asks to stop
 * PURPOSE  "stop" ends the current activity; "stop the music in the film" is a separate request.
 * SCOPE    isStopRequest
 */
import { saidTokens } from "#main/shared/said-words/index.ts";

const STOPS: ReadonlySet<string> = new Set(
  "stop halt enough ruko roko ruk rok rukiye rokiye band bas bus".split(" "),
);
/** Filler words that may surround a stop word without adding a request. */
const AROUND: ReadonlySet<string> = new Set(
  (
    "please ok okay now just right there here it this that thats all hey moxel thanks thank you the a your " +
    "walkthrough walk through tutorial guide guiding showing pointing helping talking explaining me " +
    "abhi karo kar do dijiye jao jaiye na ise isko yeh"
  ).split(" "),
);

export function isStopRequest(words: string): boolean {
  const said = saidTokens(words).map((token) => token.said);
  const isStop = (word: string): boolean => STOPS.has(word);
  return said.some(isStop) && said.every((word) => isStop(word) || AROUND.has(word));
}
