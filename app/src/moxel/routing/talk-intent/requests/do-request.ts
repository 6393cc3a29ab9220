/**
 * NAME     do-request: whether a turn asks for something to be done in the user's apps
 * PURPOSE  A task starts at once on the user's words, so this rule takes orders and never questions.
 * SCOPE    doRequest, markDecidesNothing, over normalised text
 * NOTES    The order of the checks matters: each reads the words that the one before it left.
 */
import {
  ABILITY_RE,
  asksSomeone,
  DO_FILLER_RE,
  DO_MIND_RE,
  DO_POLITE_RE,
  DO_WANT_RE,
  fromGerund,
  GUIDE_FRAME_RE,
  HOWTO_ASK_RE,
  LEAD,
  pastLeads,
  pastOpener,
  QUESTION_RE,
  requestHead,
  TEACH_ASK_RE,
  WEEKDAY,
} from "#main/shared/said-words/openers.ts";
import {
  after,
  anyOf,
  closes,
  holds,
  opens,
  past,
  someWords,
  whole,
  wordCount,
} from "#main/shared/patterns.ts";
import { capabilityAsked, genericObject } from "../questions/capability.ts";
import { DO_PLACE_LEAD_RE } from "../questions/places.ts";
import { actsAsIs, actsVerb, DO_VERB } from "./acts.ts";
import { isConsequentialTask } from "./consequential.ts";

export interface DoRequest {
  /** `do-request` when a polite or a want opener led the act. */
  readonly reason: "do-request" | "task-imperative";
  readonly polite: boolean;
  /** The words up to where the request's content begins. */
  readonly head: string;
  /** The act, verb first. Null if its form alone makes it a request. */
  readonly ask: string | null;
}

/** A word that makes "my boss said to delete it" a report, where "this file, delete it" is an order. */
const CLAUSE_WORD = anyOf`i|you|we|they|he|she|to|not|never|is|are|was|will|would|can|cannot|could|should|might
  |must|may|did|does|do|says?|said|[a-z]+n'?t|[a-z]+'(?:ll|d)|if|when|and|just|always|often|usually`;
const DO_OBJECT_FIRST_RE = opens`(?:this|that|these|those|the|my|all (?:these|those|the))
  (?: (?!${CLAUSE_WORD} )[^ ]+){1,6}?(?: please| just)? (?!like )${DO_VERB} (?:it|them)
  (?: (?:to|in|into|on|as|for|with) ${someWords(0, 3)}[^ ]+| up| please| now)?$`;
const HELP_ACT_RE = opens`(?:get|make|set|write|plan|put|clean|clear) ${someWords(0, 4)}
  (?:tickets?|appointment|reservation|booking|account|e ?mail|reply|calendar|inbox|desktop|folder)`;
const OWN_PLAN_LEAD_RE = opens`(?:i|we)(?: need| want| would like|'?d like|'?d love) to|i wanna|let'?s`;
const LATER = anyOf`later|tomorrow|tonight|this (?:evening|afternoon|weekend)|next (?:week|month|year)|${WEEKDAY}`;
const OWN_PLAN_TIME_RE = holds`${LATER}|some ?day|one day|sometime|at some point|eventually|soon|after work`;
const DEADLINE_RE = holds`(?:for|by) ${someWords(0, 2)}${LATER}`;
/** "I want to send this but I'm afraid" asks for help. After "that I", the words may belong to a message. */
const WANTED_BUT_RE = opens`(?:(?!that (?:i|we)(?:'| ))[^ ]+ ){1,12}?but (?:nothing happens
  |(?:i'?m|i am) (?:(?:so|too|very|really|still|a (?:bit|little)) )?(?:afraid|scared|nervous|worried|not (?:quite |really )?sure)
  |i (?:don'?t dare|can'?t|cannot)|it (?:doesn'?t|does not|won'?t|isn'?t|says|keeps)
  |(?:(?:first|then|now) )?(?:(?:i|we|he|she|they|there)(?:'[a-z]+)?|the|my|nobody|not|don'?t))`;
const DO_TEACH_VETO_RE = holds`${TEACH_ASK_RE.source}|${GUIDE_FRAME_RE.source}|step by step`;

/** Also after a title: "play Wonderwall on the guitar, how do I do that". */
const ASKED_LAST_RE = closes`how (?:do|can|would) i do (?:that|this|it)|how do(?:es)? (?:it|that|this|they|these|those) [^ ]+|who (?:sang|sings|wrote|made) (?:that|this|it)
  |who is (?:that|this|it)(?: by)?|what(?:'?s| is) (?:it|that|this) called`;
/** "Would you delete it?" */
const OPINION_RE = opens`(?:${LEAD} ){0,3}would you(?! (?:mind|be|please|kindly)(?: |$))`;

/** On its own this more often means "understood". The do-or-ask check decides. */
const UNDERSTOOD_RE = whole`(?:(?:ok|okay|yes|yeah|yep|alright) )?copy that(?: thanks| thank you)?`;

const MARK_DEICTIC_ONLY_RE = whole`[^ ]+(?: (?:this|that|it|these|those|them|here|there|one|up|to|on|off)){1,3}`;
const MARK_ONE_ACT_RE = opens`open|launch|play|pause|mute|unmute|scroll|zoom (?:in|out)|(?:go|switch) to
  |(?:pull|bring) up|search(?: for)?|look up|show me|turn (?:up|down)|set a timer|take a screenshot`;
const MARK_MORE_RE = holds`and|then|or|but|after|before|if|unless`;
const MARK_MAX_OBJECT_WORDS = 8;
const MARK_HOLD_RE = holds`maybe|really|instead|again|right|yet|still|already|first|though|huh|seriously`;
const MARK_SECRET_RE = holds`passwords?|passcode|pin|otp|keychain|bank|banking|card|wallet|private|secret`;

/** `ended`: the raw words end in a question mark. */
export function doRequest(text: string, ended: boolean): DoRequest | null {
  if (!text || capabilityAsked(text)) return null;
  let rest = pastLeads(text);
  if (rest !== text && rest.startsWith("like ")) rest = pastFiller(rest);

  const base = mindedAct(rest);
  if (base) {
    const isGeneric = genericObject(base, { ability: ABILITY_RE.test(rest) });
    return isGeneric ? null : { reason: "do-request", polite: true, head: text, ask: null };
  }

  rest = pastOpener(DO_PLACE_LEAD_RE, rest);
  const isQuestion = QUESTION_RE.test(text);
  if (!actsAsIs(rest) && !ended && !isQuestion && DO_OBJECT_FIRST_RE.test(rest)) {
    return { reason: "task-imperative", polite: false, head: text, ask: null };
  }

  const polite = DO_POLITE_RE.test(rest);
  rest = pastOpener(DO_POLITE_RE, rest);
  const wanted = DO_WANT_RE.test(rest);
  const helped = rest.startsWith("help me ");
  const isOwnPlan = OWN_PLAN_LEAD_RE.test(rest) && OWN_PLAN_TIME_RE.test(text);
  if (isOwnPlan && !DEADLINE_RE.test(text)) return null;
  rest = pastOpener(DO_WANT_RE, rest);
  if (!rest) return null;
  if (wanted && !polite && WANTED_BUT_RE.test(requestHead(text))) return null;
  if (polite || wanted) rest = pastFiller(rest);

  if (!polite && (isQuestion || (ended && !markDecidesNothing(rest, text)))) return null;
  const head = requestHead(text);
  const isMessage = asksSomeone(rest);
  if (!isMessage) {
    if (ASKED_LAST_RE.test(text)) return null;
    if (!polite && !wanted && UNDERSTOOD_RE.test(text)) return null;
    if (!actsVerb(rest) && !(helped && HELP_ACT_RE.test(rest))) return null;
    if (OPINION_RE.test(text)) return null;
  }
  if (asksToBeShown(head) || (polite && genericObject(rest))) return null;
  return {
    reason: polite || wanted ? "do-request" : "task-imperative",
    polite,
    head,
    ask: isMessage ? null : rest,
  };
}

/** A lesson, a how-to or a question in a request's head wins over the request. */
export function asksToBeShown(head: string): boolean {
  return DO_TEACH_VETO_RE.test(head) || HOWTO_ASK_RE.test(head);
}

/** A recogniser puts "?" on a rising voice. It is ignored only on one short, harmless act. */
function markDecidesNothing(rest: string, text: string): boolean {
  if (!actsVerb(rest) || MARK_DEICTIC_ONLY_RE.test(rest)) return false;
  const act = MARK_ONE_ACT_RE.exec(rest);
  if (!act) return false;
  const object = after(act);
  if (MARK_MORE_RE.test(object) || wordCount(object) > MARK_MAX_OBJECT_WORDS) return false;
  if (isConsequentialTask(text)) return false;
  return !MARK_HOLD_RE.test(rest) && !MARK_SECRET_RE.test(text);
}

/** The act after "would you mind" and its like, in its base form. */
function mindedAct(rest: string): string | null {
  if (!DO_MIND_RE.test(rest)) return null;
  const ask = pastOpener(DO_MIND_RE, rest);
  const base = fromGerund(ask) ?? ask;
  return actsVerb(base) ? base : null;
}

/** "Like open it" loses its filler; "like this post" is the act itself. */
function pastFiller(rest: string): string {
  const bare = past(DO_FILLER_RE, rest);
  return actsVerb(bare) ? bare : rest;
}
