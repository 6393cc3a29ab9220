/**
 * NAME     style-ask: tells whether a whole turn asks to learn the user's editing style
 * PURPOSE  "Learn my style" opens the picker of past projects; a question about it stays a question.
 */
import { withoutWakeWord } from "#main/shared/said-words/plain-turn.ts";

const MAX_WORDS = 24;

const OPENING =
  /^(?:please|now|go ahead and|can you|could you|would you|will you|i want you to|i'd like you to|id like you to) /;
const CLOSING = / (?:please|thanks|thank you|moxel|for me)$/;

const WHAT =
  "(?:my (?:(?:own|usual|normal|editing|video|edit) )*style" +
  "|(?:how|the way) i(?: (?:usually|normally|always))? (?:edit|cut)(?: (?:my videos|videos))?)";
const WORK = "(?:projects?|edits?|videos?|work)";
const FROM =
  "(?:from|using|off|with) (?:(?:my|these|those|the) )?" +
  `(?:(?:past|old|older|previous|earlier|last|other|own|finished|final cut) )*${WORK}(?: and ${WORK})?`;
const ASK = new RegExp(`^(?:learn|study|pick up) ${WHAT}(?: ${FROM})?$`);

export function styleAsk(transcript: string): boolean {
  let turn = withoutWakeWord(transcript);
  for (let times = 0; times < 3; times += 1) turn = turn.replace(OPENING, "");
  for (let times = 0; times < 2; times += 1) turn = turn.replace(CLOSING, "");
  return turn.split(" ").length <= MAX_WORDS && ASK.test(turn);
}
