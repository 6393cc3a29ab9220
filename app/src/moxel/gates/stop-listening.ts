/**
 * NAME     stop-listening: recognises the words that end a hands-free conversation
 * PURPOSE  The model cannot close the microphone, and would only claim to have done so.
 * SCOPE    asksToStopListening
 */
import { hangsUp } from "#main/shared/said-words/small-words.ts";
import { foldWords } from "./after-stop/stop-words.ts";

/** They change nothing about a request. */
const FILLERS: ReadonlySet<string> = new Set(
  "ok okay so please now hey moxel thanks thank you".split(" "),
);
const REQUESTS = [
  "stop listening(?: to me)?|(?:end|finish|stop|close) (?:the|this|our) (?:voice )?(?:conversation|chat)|hang up",
  "(?:turn|switch) off (?:the|my|your) (?:mic|microphone)|(?:turn|switch) (?:the|my|your) (?:mic|microphone) off",
  "sunna band karo|सुनना बंद करो",
].join("|");
const WHOLE = new RegExp(`^(?:${REQUESTS})$`, "u");

/** Only if the words ask for nothing else: "Stop listening to sad songs" is no such request. */
export function asksToStopListening(words: string): boolean {
  const said = foldWords(words).split(" ");
  return hangsUp(words) || WHOLE.test(said.filter((word) => !FILLERS.has(word)).join(" "));
}
