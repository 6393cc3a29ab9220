/**
 * NAME     stop-words: recognises words that ask to stop
 * PURPOSE  "stop" ends the current activity; "stop the music in the film" is a separate request.
 * SCOPE    isStopRequest; the wider tests isStopDuringRun, isBrakeDuringRun and isTypedStop; foldWords
 */
import {
  keepsGoing,
  negatedAt,
  saidSentences,
  type SaidToken,
} from "#main/shared/said-words/index.ts";
import { answerTo, says, smallWord, stopsOnlyWork } from "#main/shared/said-words/small-words.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";

/** "Stop", "stop talking" and "ruko", but not "stop the job". */
export const isStopRequest = (words: string): boolean => says(words, "stop");

const CLAUSE_END_RE = /[,.;!?…—、，。！？]/;
const STOP_VERB_RE = /\b(?:stop|halt|cancel|abort|quit|kill)\b/g;
/** An order may follow them without a comma: "I never asked for that, so stop", "it's fine, you can stop". */
const BEFORE_ORDER_RE =
  /(?:^| )(?:so|and|now|just|then|here|(?:you|we|it|this|that) (?:can|could|may|should|must|(?:have|need|has|needs) to)|i(?:'d like| want| need) (?:it|this|that) to)$/;
/** A recogniser may leave out the comma of "you clicked the wrong one, stop" … */
const SENTENCE_RE =
  /^(?!(?!.*\byou\b)(?:what|where|when|who|why|which|how|is|are|do|does|did|will)(?:'s)? )./;
/** … but after these, "stop" belongs to the sentence: "it's the next stop", "this is hard to stop". */
const GOVERNS_RE =
  /(?:^| )(?:an?|the|my|our|your|his|her|their|no|full|next|last|first|only|final|the wrong|bus|train|tram|pit|rest|tab|non|hit|press|click|push|tap|to|dont|not|never|always|really|or|i|you|we|they|he|she|who|can|could|will|would|should|must|may|might|do|does|did|has|have|had|says?|said|\w+n't)$/;
const NEGATES_RE = /\b(?:don't|dont|not|never|no|without)(?: (?:you|ever|just|to))*$/;
/** A stop with the task, Moxel or what he is doing as its object, or with none. "Cancel meeting" names another thing. */
const STOPS_WORK_RE =
  /^(?:abort\b|\w+(?:$| (?:(?:it|this|that|these|those|them|him|moxel|yourself|everything|what(?:ever)?|all|right|now|here|there|then|already|immediately|at once|for (?:now|today)|(?:for )?(?:an?|one|just a) (?:sec|second|moment|minute|bit)|please|thanks|your|with)\b|(?<!^cancel )\w+ing\b|my (?:last )?request\b|(?:the|this|that) (?:payment|purchase|transfer|deletion)\b|(?:the|your) (?:(?:whole|current|last) )?(?:job|task|run|work|thing|request|agent|mouse|script|automation|process|program|bot)s?\b)))/;
/** What may follow a stop without a comma. */
const REASON_RE =
  /^\w+ (?:i|i'll|i'm|i've|we|you|you're|she|he|they|someone|somebody|my \w+(?: is|'s)|it's|there's|why|(?:will|would|can|could) you|too|oh|no|not|don't|wrong|wait|hold|stop|go|let me|and|or|but|because|before|after|at|when|once|if)\b/;
/** Said in a fright: "stop, damn it", "stop the bloody thing". */
const EXCLAIMED_RE =
  / (?:for (?:\w+'s sake|crying out loud)|(?:oh )?my (?:god|goodness)|jesus|christ|god|(?:god ?)?damn(?: it)?|shit|crap|fuck|(?:fucking|freaking|bloody|stupid)(?! around)|man|dude|bro|mate|buddy|computer|robot|machine|seriously|quick(?:ly)?|fast|hello)(?= |$)/g;
const STEM_LENGTH = 4;
const OPENING =
  "(?:(?:oh|ah|argh|ugh|hey|uh|um|er|well|moxel|please|ok|okay|actually|sorry|but|and|so|just|damn|shit|oops|god|my god) )*";
/** What stands before a stop that is put to Moxel, besides the openers of any other order. */
const ASKED_RE = new RegExp(
  `^${OPENING}(?:(?:no|nope|nah|whoa|stop|wait|what the \\S+|somebody|i (?:said|told you to)|why don't you|(?:why )?(?:won't|can't) you|(?:can|could|shall) we|will you|time to)(?: |$))*`,
);
const MOMENT =
  "(?:a|an|one|ek|another|just a|give me a|give me one|just give me a) (?:sec|second|minute|moment|min)";
const PAUSE = `(?:wait|hold on|hang on|hold it|hold up|pause)(?: (?:it|that))?(?: (?:for )?${MOMENT})?|${MOMENT}`;
const MINE = "(?:it|this|that)(?: myself)?";
/** Each is enough to stop a run, alone or said one after the other. */
const BRAKES = [
  `${PAUSE}|no|nope|nah|whoa|never ?mind|forget (?:about )?it|don't|freeze|hold your horses|wait for me|no more|not (?:now|yet)|later|do it later`,
  "no (?:thanks|thank you)|(?:cut|knock) it (?:out|off)|quit (?:it|that)|leave (?:it|that|this)(?: (?:alone|there|be|to me))?",
  "not (?:there|here|like (?:that|this)|(?:that|this)(?: \\w+)?|the \\w+(?: one)?|him|her|to (?:him|her|them))|(?:the )?other (?:one|button|tab|window|file)",
  "that's not (?:it|right|the (?:right )?(?:one|\\w+)(?: i (?:meant|wanted))?|what i (?:meant|wanted|asked for|said))|i (?:didn't|did not|don't) (?:want|mean|ask for) (?:that|this|it)",
  "(?:(?:that's|it's|you're (?:in|on)|you(?:'ve)? got|this is) )?(?:the )?wrong(?: \\w+)?|i(?:'ve| have)? changed my mind",
  `(?:i'll|i will|i can|let me) (?:just )?(?:(?:do|finish|handle|take) ${MINE}|take over|take it from here|do the rest)`,
  "(?:i need|give me(?: back)?|let go of) (?:my|the) (?:mouse|keyboard|computer|laptop|mac|pc|screen)(?: back)?",
  "(?:make it|how do i|how can i) (?:stop|cancel|abort)(?: (?:it|this|that|you))?|(?:end|drop|scrap) (?:it|that|this)|forget what i said",
  "nahi|nahin",
].join("|");
const BRAKE_RE = new RegExp(
  `^${OPENING}(?:(?:${BRAKES})(?: |$))+(?:please|moxel|yaar)?(?:for ${MOMENT})?$`,
  "u",
);
const BRAKE_MAX_LENGTH = 100;
/** "Hang on a sec, I'm on the phone". "Wait for the page to load" is about the task. */
const BRAKE_AND_WHY_RE = new RegExp(
  `^${OPENING}(?:(?:no|nah) ){0,3}(?:(?:${PAUSE}|whoa)(?: |$))+(?:the |someone |somebody |he's |she's )` +
    `|^${OPENING}(?:(?:no|nah) ){0,3}(?:(?:${PAUSE}|never ?mind|forget it|leave it|whoa)(?: |$))+(?:i|i'm|i'll|i've|let me|that's|that is|there's|it's|my|you're) `,
);
/** "Don't send it". "Don't worry", "don't rush" and "don't forget the file" forbid nothing that a run does. */
const FORBIDS_RE = new RegExp(
  `^${OPENING}(?:(?:no|nope|wait|whoa) )*(?:i )?(?:don't|dont|do not|never) (?:(?:ever|want you to) )?` +
    "(?!(?:you|i|we|they|people|worry|forget|mind|know|think|care|get|like|love|want|need|have|see|understand" +
    "|rush|hurry|panic|be|bother me|apologi[sz]e|hesitate|miss|give up|mention it$|take (?:too|so|your)" +
    "|remember|believe|let me|stop|halt|cancel|abort)(?: |$))\\w",
);
const FORBIDS_MAX_WORDS = 12;
/** "Actually make that Thursday", "say Thursday instead", "sorry, I meant Tom" change what the run is doing. */
const CORRECTS_RUN_RE = new RegExp(
  "^(?:(?:oh|um|uh|okay|ok|so|well|moxel) )*(?:(?:(?:actually|sorry|rather) )+(?:please )?(?:make|call|say|write|put|send) (?:it|that|this|to) \\S" +
    "|(?:(?:actually|sorry|oops) )*i meant (?!to |it$|that$|nothing|well|every)\\S|(?:make|say|write|put|call|use) .{1,60} instead$)",
);
/** "No, keep going" */
const GOES_ON_RE =
  /\b(?<!(?:don't|not) )(?:keep (?:going|at it)|carry on|continue|go (?:on|ahead)|don't (?:stop|worry)|(?:it|that)'s (?:fine|ok|okay|good|right)|thanks|thank you)\b/;
const NEVER_MIND_RE = /^(?:never ?mind|forget it)$/;

/** Lower case, with only letters, digits, apostrophes and single spaces. */
export function foldWords(words: string): string {
  return words
    .normalize("NFC") // one form of the Hindi letters with a nukta
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();
}

/** `task`: the words of what is running, which "stop the upload" may name. */
export function isStopDuringRun(words: string, task = ""): boolean {
  return (
    isStopRequest(words) ||
    words
      .split(CLAUSE_END_RE)
      .some((clause) => stopsOnlyWork(clause) || ordersStop(clause, task)) ||
    saidSentences(words)
      .flat()
      .some((clause) => clause.some(tellsToHalt))
  );
}

/** "Could you stop typing now", "not the train stop", but not "the rain won't stop" or "cancel my three o'clock". */
function ordersStop(clause: string, task: string): boolean {
  const text = ` ${foldWords(clause)}`.replace(EXCLAIMED_RE, "").trim();
  return [...text.matchAll(STOP_VERB_RE)].some(({ index }) => {
    const before = text.slice(Math.max(0, index - BRAKE_MAX_LENGTH), index).trim();
    const order = text.slice(index, index + BRAKE_MAX_LENGTH);
    const isNext = SENTENCE_RE.test(before) && !GOVERNS_RE.test(before);
    if (STOPS_WORK_RE.test(order) && (isNext || BEFORE_ORDER_RE.test(before))) return true;
    const isOrder = bareAsk(`${before} `.replace(ASKED_RE, "") + "stop") === "stop";
    // A recogniser leaves out the comma of "don't do that, stop".
    const isAfterBrake = !NEGATES_RE.test(before) && isBrakeDuringRun(before);
    if (!isOrder && !isAfterBrake) return false;
    return STOPS_WORK_RE.test(order) || REASON_RE.test(order) || namesTask(order, task);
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
  const text = foldWords(words);
  if (isBrake(text)) return true;
  if (GOES_ON_RE.test(text) || saidSentences(words).flat().some(goesOnInHindi)) return false;
  const clauses = words.split(CLAUSE_END_RE).map(foldWords).filter(Boolean);
  const isShort = text.split(" ").length <= FORBIDS_MAX_WORDS;
  return (
    (clauses.length > 1 && isBrake(clauses[0] ?? "") && !clauses.slice(1).some(goesOn)) ||
    BRAKE_AND_WHY_RE.test(text.slice(0, BRAKE_MAX_LENGTH)) ||
    (isShort && (CORRECTS_RUN_RE.test(text) || clauses.some((clause) => FORBIDS_RE.test(clause))))
  );
}

/** "Don't send it" forbids what the run does, in any language. */
const isBrake = (text: string): boolean =>
  smallWord(text) === "wait" ||
  answerTo(text) === "no" ||
  (text.length <= BRAKE_MAX_LENGTH && BRAKE_RE.test(text));

/** "Non, continue" */
const goesOn = (clause: string): boolean => says(clause, "goOn");

/** "Nahi, chalne do" */
function goesOnInHindi(clause: readonly SaidToken[]): boolean {
  return clause.some(({ hi }) => hi) && keepsGoing(clause);
}

/** Whether typed words act at once. Otherwise they become a question, or wait in the queue. */
export function isTypedStop(words: string, now: { runLive: boolean; streaming: boolean }): boolean {
  const text = foldWords(words);
  if (isStopRequest(words) || text === "cancel") return true;
  return now.runLive && (NEVER_MIND_RE.test(text) || (now.streaming && isStopDuringRun(words)));
}
