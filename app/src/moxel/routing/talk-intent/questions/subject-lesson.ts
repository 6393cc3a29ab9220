/**
 * NAME     subject-lesson: asks that are lessons because of what they name
 * PURPOSE  "Write the quadratic formula" and "2x + 3 = 11" are taught, though no word says "teach".
 * SCOPE    subjectLesson and the readings of what follows a subject
 * NOTES    A place in an app ("in cell B2") or a person ("for my boss") after the subject makes it no lesson.
 */
import { type AppId, sheetApp } from "../apps.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import {
  after,
  anyOf,
  closes,
  holds,
  holdsAll,
  opens,
  past,
  singleSpaced,
  someWords,
  whole,
  wordSet,
} from "#main/shared/patterns.ts";
import { APP_NAME, DRAW_FIGURE_RE, SUBJECT_WORD_RE } from "../vocabulary.ts";

export const SUBJECT_NOUN = anyOf`(?<!(?:baby|infant) )formulas?|formulae|theorems?|equations?
  |proofs? (?:of|for) (?:(?:the|an?) )?${someWords(0, 3)}(?:theorem|lemma|formula|identity|rule|law|conjecture)
  |proofs? that ${someWords(1, 6)}(?:is|are) (?:irrational|rational|prime|even|odd|infinite|countable|uncountable
    |divisible)
  |trig(?:onometric)? identit(?:y|ies)|(?:derivative|integral|antiderivative|logarithm|polynomial)s?
  |inequalit(?:y|ies)|(?:chain|product|quotient|power|sine|cosine) rule
  |laws? of (?:motion|gravity|gravitation|thermodynamics|cosines|sines|exponents|indices|logarithms|logs
    |conservation|inertia|reflection|refraction|large numbers)
  |(?:newton|ohm|boyle|hooke|kepler|faraday|coulomb|kirchhoff|avogadro|mendel|snell|lenz|gauss|ampere|dalton|hess
    |stokes|archimedes|bernoulli|de morgan)(?:'s|s|')? (?:(?:first|second|third|zeroth) )?(?:law|principle)s?
  |(?<!(?:bus|train|tram|ferry|flight|opening|class|prayer|tide) )times tables?|multiplication tables?
  |long division|periodic table(?! of contents)|truth tables?`;

const SUBJECT_ACT_HEAD_RE = opens`type|enter|paste|copy|insert|search|google|look up|open|send|e ?mail|text
  |message|save|print|delete|remove|download|go to|set|rename|replace|change|remind|post`;
const SUBJECT_DEST_RE = holds`(?:in|into|to|onto) (?:(?:the|this|that|my|an?) ${someWords(0, 2)})?
  (?:cell|field|box|bar|column|row|document|doc|note|slide|spreadsheet|sheet|e ?mail|message|chat|file)s?
  |(?:in|into) ${APP_NAME}$`;
const SUBJECT_SHOW_RE = opens`(?:write|show|draw|give|state|derive|prove|display|teach|go over|go through)
  (?: me| us)?(?: out| down| up)? (${someWords(0, 6)})${SUBJECT_NOUN}`;
const SUBJECT_PUT_RE = opens`(?:put|pop|throw|stick|bring|pull|get)(?: up)? (${someWords(0, 6)})${SUBJECT_NOUN}`;
/** Words before the noun may describe it, but not make it someone's file or mail. */
const LEAD_RE = whole`(?:(?!(?:my|our|your|his|her|their|to|from|about|with|in|on|e ?mail|message|note|file|video) )[^ ]+ )*`;
const PLACE = anyOf`(?:up )?on(?:to)? (?:the |my )?(?:screen|board|whiteboard)`;
const PLACE_RE = holds`${PLACE}|up here|right here|here`;
const ON_SCREEN_RE = opens`(?:write|put|show|draw)(?: me)? (${someWords(1, 10)})${PLACE}`;
const ON_SCREEN_THERE_RE = holds`(?:that'?s|that is|which is|what'?s|already|open) ${PLACE}
  |screen (?:saver|share|recording)|(?:other|second|lock|home) screen`;
const WRITTEN_RE = holds`${SUBJECT_NOUN}|${SUBJECT_WORD_RE.source}|alphabet|the (?:steps|working|solution|proof)`;
const SHEET_WORD_RE = holds`formulas?|formulae|equations?`;
const SUBJECT_ASK_RE = opens`(?:what(?:'?s| is| are| was| does)|how (?:does|do)|tell me(?: about)?|remind me of)
  (?: (?!my |our |wrong )[^ ]+){0,4}? ${SUBJECT_NOUN}(?! (?:1|one|e)$)`;

const EQ_SIDE = String.raw`[\w ().+*/^×÷−–²³-]{0,60}`;
const EQ_TYPED_RE = new RegExp(`=(?<=(${EQ_SIDE})=)(${EQ_SIDE})`);
const EQ_CODE_RE =
  /[=!+*]=|=>|[;{}[\]_$]|:\/\/|\b(?:const|var|def|return|int|print|function)\b|[a-z]\.[a-z]/i;
const EQ_UNKNOWN_RE = /(?<![a-z'])[b-hj-z](?![a-z\d])/i;
const EQ_WORKING_RE = /(?:\d|[b-hj-z]) *[-+−–*×÷/^]|\d[b-hj-z]/i;
const NUMBER = anyOf`\d+[a-z]?|zero|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|[a-z]+teen
  |(?:twen|thir|for|fif|six|seven|eigh|nine)ty|hundred`;
const OPERATOR = anyOf`plus|minus|times|over|divided by|squared|cubed|equals|is equal to|to the power of`;
const EQ_SAID_RE = holds`(?:${NUMBER}|[xyzn]|squared|cubed) (?:equals|is equal to) (?:minus |negative )?(?:${NUMBER}|[xyzn])`;
const UNKNOWN_SAID_RE = holds`\d*[xyzn]`;
const EQ_BARE_RE = whole`(?:(?:${NUMBER}|${OPERATOR}|[a-z]|sin|cos|tan|log|negative)(?: |$)){1,40}`;
const EQ_FRAME_RE = holds`solve|simplify|work out|find [a-z]|graph|plot|help|stuck on|show me|walk me through`;
const SEEKS_RE = holds`(?:find|get|show me|where) ${someWords(0, 4)}(?:file|video|worksheet|document|note|page|site|app)s?`;

const TAIL_COURTESY_RE = holdsAll`for (?:me|us)|please|thanks|again|so (?:that )?i can see(?: it)?|real quick
  |step by step`;
const NEXT_VERB_RE = opens`(?:explain|solve|prove|derive|simplify|label|graph|plot|show|give|tell|teach|work through
  |walk me through|go through)(?: me| us)?(?: it| them| that)?(?: to me)?`;
const NEXT_WH_RE = opens`how|why|what|where|when`;
const NEXT_THING_RE = opens`(?:an?|the|each|every|some|its) (?:[^ ]+ )??(?:example|step|part|term|proof|graph|answer)s?`;
const POINTS_BACK_RE = holds`it|its|it's|they|them|that|this|each`;
const TAIL_APP_RE = closes`(?:in|on|into|using) ${APP_NAME}`;
const WHERE_WHOM_RE = holds`(?:to|for|with|in|into|on) (?:my|our|his|her|their|him|them|the (?:team|class|group))`;
const CONNECT_RE = holdsAll`(?:with respect to|in terms of) [a-z]|from \w+ to \w+|up to \d+|by parts`;
const OPERATOR_RE = holdsAll`${OPERATOR}`;
const ABOUT_OPENER_RE = opens`of|for|about|§|~`;
const ABOUT_WORDS =
  wordSet(`area volume perimeter circumference slope distance speed force energy power work
  motion interest mean variance deviation density pressure line circle sphere elements water glucose sum series`);
const SUBJECT_LAST_RE = closes`${SUBJECT_NOUN}|${SUBJECT_WORD_RE.source}|${DRAW_FIGURE_RE.source}`;
const TERM_RE = whole`${NUMBER}|[a-z]|sin|cos|tan|log|ln|pi|theta`;
const TERM_AFTER = wordSet("of for about ~ §");
const TERM_BEFORE = wordSet("~ §");

/** `raw` keeps an equation's symbols; `text` is the same words normalised. */
export function subjectLesson(raw: string, text: string, question: boolean, app: AppId): boolean {
  const ask = bareAsk(text);
  if (!ask || SUBJECT_ACT_HEAD_RE.test(ask) || SUBJECT_DEST_RE.test(ask)) return false;
  const named = (re: RegExp) => {
    const match = re.exec(ask);
    return match && !(sheetApp(app) && SHEET_WORD_RE.test(match[0])) ? match : null;
  };

  const shown = named(SUBJECT_SHOW_RE);
  if (shown && LEAD_RE.test(shown[1] ?? "") && lessonTail(after(shown))) return true;
  const put = named(SUBJECT_PUT_RE);
  if (put && LEAD_RE.test(put[1] ?? "") && PLACE_RE.test(after(put)) && lessonTail(after(put))) {
    return true;
  }
  const written = ON_SCREEN_THERE_RE.test(ask) ? null : named(ON_SCREEN_RE);
  if (written && WRITTEN_RE.test(written[1] ?? "") && lessonTail(after(written))) return true;

  const isEquation = typedEquation(raw) || (EQ_SAID_RE.test(text) && UNKNOWN_SAID_RE.test(text));
  const isPosed = question || EQ_BARE_RE.test(ask) || EQ_FRAME_RE.test(text);
  if (isEquation && isPosed && !SEEKS_RE.test(text)) return true;
  return named(SUBJECT_ASK_RE) !== null;
}

function typedEquation(raw: string): boolean {
  const [, left = "", right = ""] = EQ_TYPED_RE.exec(raw) ?? [];
  if (!left.trim() || !right.trim() || EQ_CODE_RE.test(raw)) return false;
  const equation = `${left}=${right}`;
  return EQ_UNKNOWN_RE.test(equation) && EQ_WORKING_RE.test(equation);
}

/** Everything after the subject belongs to the lesson: a phrase about it, a place, then next steps. */
function lessonTail(rest: string): boolean {
  const [first = "", ...later] = rest
    .split(/\b(?:and then|and|then)\b/)
    .map((part) => singleSpaced(part.replace(TAIL_COURTESY_RE, " ")));
  const head = beforePlace(first.replace(/^(?:down|out|up(?! to ))(?: |$)/, ""));
  return head !== null && aboutPhrase(head) && later.every((part) => !part || lessonNext(part));
}

function lessonNext(part: string): boolean {
  if (!NEXT_VERB_RE.test(part)) return false;
  const rest = beforePlace(past(NEXT_VERB_RE, part));
  if (rest === null) return false;
  if (!rest) return true;
  if (NEXT_WH_RE.test(rest)) {
    return (
      POINTS_BACK_RE.test(rest) && !TAIL_APP_RE.test(rest) && !WHERE_WHOM_RE.test(marked(rest))
    );
  }
  return NEXT_THING_RE.test(rest) && aboutPhrase(past(NEXT_THING_RE, rest));
}

/** The words before a place on the screen, or null when something follows the place. */
function beforePlace(words: string): string | null {
  const place = PLACE_RE.exec(words);
  if (!place) return words;
  return after(place) ? null : words.slice(0, place.index).trim();
}

/** Connectors become "§" and operators "~". */
function marked(phrase: string): string {
  return phrase.replace(CONNECT_RE, "§").replace(OPERATOR_RE, "~");
}

function aboutPhrase(phrase: string): boolean {
  if (!phrase) return true;
  const words = marked(phrase);
  return ABOUT_OPENER_RE.test(words) && !WHERE_WHOM_RE.test(words) && aboutKnown(words);
}

/** The phrase ends on a known subject or on a mathematical term. */
function aboutKnown(phrase: string): boolean {
  const all = phrase.split(" ");
  const inner = all.indexOf("of", 1);
  const words = inner < 0 ? all : all.slice(0, inner);
  const last = words.findLastIndex((word) => word !== "§" && word !== "~");
  const word = words[last] ?? "";
  if (last < 0 || (last === 0 && /^(?:of|for|about)$/.test(word))) return /[§~]/.test(phrase);
  if (ABOUT_WORDS.has(word) || SUBJECT_LAST_RE.test(words.slice(0, last + 1).join(" ")))
    return true;
  for (let at = last; TERM_RE.test(words[at] ?? ""); at -= 1) {
    if (/^\d+[b-hj-z]$/.test(words[at] ?? "")) return true;
    if (TERM_AFTER.has(words[at - 1] ?? "") || TERM_BEFORE.has(words[at + 1] ?? "")) return true;
  }
  return false;
}
