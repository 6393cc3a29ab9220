/**
 * NAME     stop-words: recognises words that ask to stop
 * PURPOSE  "stop" ends the current activity; "stop the music in the film" is a separate request.
 * SCOPE    isStopRequest; the wider tests isStopDuringRun, isBrakeDuringRun and isTypedStop; clausesOf
 */
import { keepsGoing, negatedAt } from "#main/shared/said-words/negation.ts";
import { saidSentences, type SaidToken } from "#main/shared/said-words/tokens.ts";
import { answerTo, isAside, says, stopsOnlyWork } from "#main/shared/said-words/small-words.ts";
import { saysOfText } from "#main/shared/said-words/text-words.ts";
import { foldWords } from "#main/shared/said-words/plain-turn.ts";
import { anyOf, opens, past, whole } from "#main/shared/patterns.ts";
import {
  CARRY_ON,
  CARRY_ON_RE,
  FINE,
  FORBIDS,
  IT,
  LEAD,
  LEADS_RE,
  NOT_X_BUT_Y_RE,
  PRONOUN,
  REFUSAL,
  saysChange,
} from "./answer-words.ts";

/** "Stop", "stop talking" and "ruko", but not "stop the job". */
export const isStopRequest = (words: string): boolean => says(words, "stop");

const STOP_VERB_RE = /\b(?:stop|halt(?! so)|cancel|abort|quit|kill)\b/g;
/** "Why won't you stop", "I never asked for that, so stop", "it's fine, you can stop". */
const BEFORE_ORDER_RE =
  /(?:^| )(?:so|and|now|just|then|here|stop|somebody|i said|i told you to|time to|what the \S+|(?:can|could|shall) we|(?:will|why don't|won't|can't) you|(?:you|we|it|this|that) (?:can|could|may|should|must|(?:have|need|has|needs) to)|i(?:'d like| want| need) (?:it|this|that|you) to)$/;
/** A recogniser may leave out the comma of "you clicked the wrong one, stop" … */
const SENTENCE_RE =
  /^(?!(?!.*\byou\b)(?:what|where|when|who|why|which|how|is|are|do|does|did|will)(?:'s)? )./;
/** … but after these, "stop" belongs to the sentence: "it's the next stop", "this is hard to stop". */
const GOVERNS_RE =
  /(?:^| )(?:an?|the|my|our|your|his|her|their|no|full|next|last|first|only|final|the wrong|bus|train|tram|pit|rest|tab|non|hit|press|click|push|tap|to|dont|not|never|always|really|or|i|you|we|they|he|she|who|can|could|will|would|should|must|may|might|do|does|did|has|have|had|says?|said|\w+n't)$/;
const STEM_LENGTH = 4;
const MOMENT = anyOf`(?:(?:just |give me ){0,2}(?:an?|one)|ek|another) (?:sec|second|minute|moment|min)`;
const PAUSE = anyOf`(?:wait|hold on|hang on|hold it|hold up|pause)(?: (?:it|that))?(?: (?:for )?${MOMENT})?|${MOMENT}|whoa|woah`;
/** The task, Moxel or what he is doing, or why. "Cancel meeting" names another thing. */
const FOLLOWS_STOP_RE = opens`abort|[a-z]+(?:$| (?:${LEAD}|${PRONOUN}|(?:for )?(?:${MOMENT}|now|today)|these|those|yourself|everything|what(?:ever)?|all
  |right|here|already|immediately|at|thanks|your|with|(?<!^cancel )[a-z]+ing|my (?:last )?request|(?:the|this|that) (?:payment|purchase|transfer|deletion)
  |(?:the|your) (?:(?:whole|current|last|bloody|stupid|damn|[a-z]+ing) )?(?:job|task|run|work|thing|request|agent|mouse|script|automation|process|program|bot)s?
  |someone|somebody|god|jesus|man|dude|bro|mate|stupid|robot|computer|machine|hello|seriously|fast|quick(?:ly)?|for (?:crying|[a-z]+'s)
  |my (?:god|[a-z]+(?: is|'s))|why|will you|too|not|don't|wrong|hold|stop|go|let me|or|because|before|after|when|once|if))`;
const THAT_IS = "(?:that|it|this)(?:'s| is)";
/** Each is enough to stop a run, alone or said one after the other. */
const BRAKE = anyOf`${PAUSE}|${REFUSAL}|freeze|hold it right (?:there|here)|hold your horses|i(?:'d like| want| need) to stop(?: (?:it|this|that|now|here))?|wait for me|(?:the )?other (?:one|button|tab|window|file)
  |(?:(?:${THAT_IS}|you're (?:in|on)|you(?:'ve)? got) )?(?:the )?wrong(?: [^ ]+)?|i (?:didn't|did not|don't) (?:want|mean|ask for) (?:that|this|it)
  |th(?:at's|at is|is is) not (?!bad|true|fair|funny|all|how|why|my)[^ ]+|(?:${THAT_IS} )?not (?:it|right|correct|there|here|(?:to )?(?:him|her|them)|(?:this|that|the|like)(?: [^ ]+){1,2}|what i (?:meant?|want(?:ed)?|need(?:ed)?|asked for|said))
  |(?:i need|give me(?: back)?|let go of) (?:my|the) (?:mouse|keyboard|computer|laptop|mac|pc|screen)(?: back)?
  |(?:make it|how (?:do|can) i) (?:stop|cancel|abort)(?: (?:it|this|that|you))?`;
const BRAKE_RE = whole`(?:${LEAD} )*(?:${BRAKE}|no|nope|nah)(?: (?:${LEAD}|${BRAKE}|yet|yaar|na|for ${MOMENT}))*`;
const BRAKE_MAX_LENGTH = 100;
/** A longer text was pasted. It is no answer to a task, and slow to read as one. */
export const ANSWER_MAX_LENGTH = 1000;
const FORBIDS_RE = opens`(?:${LEAD} )*${FORBIDS}`;
const FORBIDS_MAX_WORDS = 12;
/** "Actually make that Thursday", "to Ben, not Ann" and "sorry, I meant Tom" change what the run is doing. */
const CORRECTS_RUN_RE =
  /^(?:\S+ ){0,3}(?:actually|sorry|oops|rather) |(?:^| )(?:i meant|instead|not)(?: |$)/;
/** "No, it's fine", "No, I like it" */
const CONTENT_RE = whole`(?:${LEAD} )*(?:(?:${IT}|you|all)(?:'s|'re| is| are| looks| sounds| doing)* ${FINE}(?: now)?
  |i (?:like|love) ${IT}|nothing|don't worry)`;
/** Refuse nothing that a task does: "No way, that's amazing!" */
const IDLE_NO_RE = opens`(?:${LEAD} )*(?:no way|of course not|not (?:at all|really|to worry|(?:that|so|too) bad))`;
/** Where a recogniser may leave out the comma: "no that's fine", "hang on a sec I'm on the phone", but not "never mind the typos". */
const COMMA_RE = new RegExp(
  `(?<=^(?:${LEAD} )*(?:no|nope|nah|${PAUSE}|never ?mind|forget it|leave it)) (?=(?:${PRONOUN}|all|my|some(?:one|body)(?:'s)?|(?<!mind )the|${CARRY_ON})(?: |$))`,
);

export const clausesOf = (words: string): string[] =>
  words
    .split(/[,.;!?…—、，。！？،]/)
    .map(foldWords)
    .filter(Boolean);

/** `task`: the words of what is running, which "stop the upload" may name. */
export function isStopDuringRun(words: string, task = ""): boolean {
  return (
    isStopRequest(words) ||
    clausesOf(words).some((clause) => stopsOnlyWork(clause) || ordersStop(clause, task)) ||
    saidSentences(words)
      .flat()
      .some((clause) => clause.some(tellsToHalt))
  );
}

/** "Could you stop typing now", "not the train stop", but not "the rain won't stop" or "cancel my three o'clock". */
function ordersStop(clause: string, task: string): boolean {
  return [...clause.matchAll(STOP_VERB_RE)].some(({ index }) => {
    const before = clause.slice(Math.max(0, index - BRAKE_MAX_LENGTH), index).trim();
    const order = clause.slice(index, index + BRAKE_MAX_LENGTH);
    const isOrder =
      past(LEADS_RE, before) === "" ||
      BEFORE_ORDER_RE.test(before) ||
      (SENTENCE_RE.test(before) && !GOVERNS_RE.test(before)) ||
      (BRAKE_RE.test(before) && !/(?:n't|not|never|no)$/.test(before));
    return isOrder && (FOLLOWS_STOP_RE.test(order) || namesTask(order, task));
  });
}

/** "The upload", while photos are uploaded. */
function namesTask(order: string, task: string): boolean {
  const doing = foldWords(task).split(" ");
  const isDone = (word: string) => doing.some((one) => one.startsWith(word.slice(0, STEM_LENGTH)));
  const words = order.replace(/^\w+ (?:the )?/, "").split(" ");
  return words.every((word) => word.length >= STEM_LENGTH && isDone(word));
}

/** "Ruko" and "ruk jao" halt wherever they stand. "Roko" may be about a song, so the whole clause decides. */
function tellsToHalt({ said }: SaidToken, at: number, clause: readonly SaidToken[]): boolean {
  const isHalt =
    /^(?:ruko|rukiy?e|th[ae]hro)$/.test(said) ||
    (said === "ruk" && /^ja+(?:o|iy?e)?$/.test(clause[at + 1]?.said ?? ""));
  return isHalt && !negatedAt(clause, at, { infinitive: true });
}

/** "Wait", "no", "don't send it", "mat bhejo". These stop a run only while no question is waiting for them. */
export function isBrakeDuringRun(words: string): boolean {
  if (words.length > ANSWER_MAX_LENGTH) return false;
  const clauses = clausesOf(words)
    .flatMap((clause) => past(IDLE_NO_RE, clause).split(COMMA_RE))
    .filter(Boolean);
  const text = clauses.join(" ");
  const last = clauses.findLast((clause) => goesOn(clause) || isBrake(clause)); // "It's fine, leave it"
  const mark = /[?？]\s*$/.test(words) ? "?" : "";
  if (isBrake(text, mark) && (!last || !goesOn(last))) return true;
  if (clauses.some(goesOn) || keepsGoing(words)) return false;
  const isShort = text.split(" ").length <= FORBIDS_MAX_WORDS;
  const body = past(LEADS_RE, text);
  const corrects =
    (CORRECTS_RUN_RE.test(text) || saysOfText("otherwise", text)) &&
    !words.includes("?") &&
    (saysChange(body) ||
      NOT_X_BUT_Y_RE.test(clauses.join(", ")) ||
      /^(?:make|say|write|put|send) (?:it|that|this|to) /.test(body));
  return (
    (clauses.length > 1 && isBrake(clauses[0] ?? "")) ||
    (isShort && (corrects || clauses.some((clause) => FORBIDS_RE.test(clause))))
  );
}

/** "Don't send it" forbids what the run does, in any language. */
const isBrake = (text: string, mark = ""): boolean =>
  says(text, "wait") ||
  answerTo(text + mark) === "no" ||
  (text.length <= BRAKE_MAX_LENGTH && BRAKE_RE.test(text));

/** "No, keep going", "Non, tout va bien" */
export const goesOn = (clause: string): boolean =>
  says(clause, "goOn") || isAside(clause) || CARRY_ON_RE.test(clause) || CONTENT_RE.test(clause);

/** Whether typed words act at once. Otherwise they become a question, or wait in the queue. */
export function isTypedStop(words: string, now: { runLive: boolean; streaming: boolean }): boolean {
  if (isStopRequest(words)) return true;
  const isDropped = /^(?:never ?mind|forget it)$/.test(foldWords(words));
  return now.runLive && (isDropped || (now.streaming && isStopDuringRun(words)));
}
