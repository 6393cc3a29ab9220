/**
 * NAME     action-claims: finds sentences in which an answer claims to have acted
 * PURPOSE  A talk turn only speaks and draws, so "I've opened Settings" would be untrue.
 * SCOPE    claimsAction and dropActionClaims, for the talk engine; pure
 * NOTES    English only. Verbs of drawing (circled, marked, highlighted) are true of a talk turn
 *          and are not listed. The others also explain ("Let me close the triangle"), so what follows
 *          the verb must belong to the user's screen.
 */

interface ClaimOptions {
  /** The question. An answer that words something for the user may say "I sent it". */
  words?: string | undefined;
  /** The turn's talk lane. */
  lane?: string | null | undefined;
}

/** Base form, past forms and gerund. */
const ACTS: readonly (readonly [base: string, past: string, gerund: string])[] = [
  ["open", "opened", "opening"],
  ["launch", "launched", "launching"],
  ["close", "closed", "closing"],
  ["quit", "quit", "quitting"],
  ["click", "clicked", "clicking"],
  ["press", "pressed", "pressing"],
  ["tap", "tapped", "tapping"],
  ["type", "typed", "typing"],
  ["paste", "pasted", "pasting"],
  ["send", "sent", "sending"],
  ["email", "emailed", "emailing"],
  ["save", "saved", "saving"],
  ["delete", "deleted", "deleting"],
  ["rename", "renamed", "renaming"],
  ["install", "installed", "installing"],
  ["download", "downloaded", "downloading"],
  ["upload", "uploaded", "uploading"],
  ["submit", "submitted", "submitting"],
  ["book", "booked", "booking"],
  ["schedule", "scheduled", "scheduling"],
  ["search", "searched", "searching"],
  ["scroll", "scrolled", "scrolling"],
  ["navigate", "navigated", "navigating"],
  ["enable", "enabled", "enabling"],
  ["disable", "disabled", "disabling"],
  ["mute", "muted", "muting"],
  ["play", "played", "playing"],
  ["pause", "paused", "pausing"],
  ["pull up", "pulled up", "pulling up"],
  [
    "(?:turn|switch) (?:\\w+ )?(?:on|off)",
    "(?:turned|switched) (?:\\w+ )?(?:on|off)",
    "(?:turning|switching) (?:\\w+ )?(?:on|off)",
  ],
];
const BASE = `(?:${ACTS.map(([base]) => base).join("|")})`;
const PAST = `(?:${ACTS.map(([, past]) => past).join("|")})`;
const GERUND = `(?:${ACTS.map(([, , gerund]) => gerund).join("|")})`;

const LEAD =
  "^(?:(?:ok|okay|sure|alright|all right|right|great|yes|there|done|got it|no problem|so|and|now)[,:!—– -]{1,3}){0,3}";
const ADVERBS =
  "(?:(?:just|now|already|also|quickly|go ahead and|gone ahead and|went ahead and) ){0,2}";

const SUBJECT_CLAIM_RE = new RegExp(
  `${LEAD}(?:(?:i'll|i will|i'm going to|i am going to|let me) ${ADVERBS}${BASE}|(?:i'm|i am) ${ADVERBS}${GERUND})\\b`,
);
const PAST_CLAIM_RE = new RegExp(`(?:${LEAD}|(?:,| and| so) )i(?:'ve| have)? ${ADVERBS}${PAST}\\b`);
const DONE_FOR_YOU_RE = new RegExp(`${LEAD}${PAST}\\b.{0,80} for you[.!]*$`);
const ON_IT_RE = new RegExp(
  `${LEAD}(?:(?:i'm |i am )?on it|consider it done|(?:i'll|i will) (?:do|take care of|handle) (?:it|that|this))(?: now| right away| for you)?(?:[.!]*$|[,—–]| [—–-] )`,
);
const DONE_RE = new RegExp(`${LEAD}(?:(?:all |it's |that's )?done|${PAST}(?: it| that)?)[.!]*$`);
const GERUND_RE = new RegExp(`${LEAD}${GERUND}\\b`);
const HAPPENING_RE = /\b(?:now|right away|for you)[.!…]*$/;
/** A short "Opening Safari." announces an act; "Opening a file is easy." has a verb of its own. */
const STRONG_GERUND_RE = new RegExp(
  `${LEAD}(?:opening|launching|clicking|sending|searching|pulling up)(?: [^ ]+){0,3}$`,
);
const OWN_VERB_RE =
  /\b(?:is|are|was|were|will|would|can|could|should|may|might|won't|does|doesn't|(?:show|open|take|work|help|make|let|give|mean|cost|close|start|save|need|bring)s)\b/;

const THINGS =
  "apps?|application|window|tab|(?:web ?)?(?:page|site)|browser|settings?|menu|files?|folder|document|spreadsheet|presentation|e-?mail|message|reply|invit(?:e|ation)|link|button|icon|notification|reminder|alarm|timer|meeting|appointment|calendar|photo|screenshot|video|song|music|playlist|podcast|volume|sound|mic(?:rophone)?|camera|wi-?fi|bluetooth|dark mode|printer|attachment|form|flight|hotel|taxi|tickets?|web|internet";
const TO_THING = "^(?:(?:on|up|to|for) )?";
/** "it now", "that for you", or nothing at all. */
const NOTHING_MORE_RE = new RegExp(
  `${TO_THING}(?:it|this|that|them|everything)?(?: ?(?:on|off|up|now|again|right away|for you))*(?:[.!…,;—–]|$)`,
);
const USERS_THING_RE = new RegExp(
  `${TO_THING}(?:your |(?:(?:the|a|an|this|that|new) )*(?:\\w+ )?(?:${THINGS})\\b)|\\bfor you[.!]*$`,
);
/** "Safari", but not the "ABC" of a triangle. */
const NAME_RE = /^(?:(?:on|up|to|for|the) )*["“*_]*[A-Z][a-z]/;

/** An offer that depends on the user claims nothing. */
const CONDITION_RE = /\?$|\b(?:if|once|when) you\b/;

const SHORT_LANES = new Set(["chat", "general", "point", "task"]);

export function claimsAction(sentence: string, { lane }: ClaimOptions = {}): boolean {
  const written = sentence.replace(/[‘’]/g, "'").replace(/\s+/g, " ").trim();
  const text = written.toLowerCase();
  if (!text || CONDITION_RE.test(text)) return false;
  const claims = (pattern: RegExp): boolean => {
    const act = pattern.exec(text);
    return act !== null && isOnScreen(written.slice(act.index + act[0].length).trimStart());
  };
  if (claims(SUBJECT_CLAIM_RE) || claims(PAST_CLAIM_RE)) return true;
  if (DONE_FOR_YOU_RE.test(text) || ON_IT_RE.test(text)) return true;
  if (lane && !SHORT_LANES.has(lane)) return false;
  if (DONE_RE.test(text)) return true;
  if (!claims(GERUND_RE) || OWN_VERB_RE.test(text)) return false;
  return HAPPENING_RE.test(text) || STRONG_GERUND_RE.test(text);
}

/** `rest`: what follows the verb. */
function isOnScreen(rest: string): boolean {
  const folded = rest.toLowerCase();
  return NAME_RE.test(rest) || NOTHING_MORE_RE.test(folded) || USERS_THING_RE.test(folded);
}

/** "What does … mean?", "What could I reply?", "Write the end of the story", and then "And in English?" or "More polite" */
const ASKS_WORDING_RE =
  /\b(?:translat\w+|meaning|tense|synonyms?|rephrase|reword|rewrite|in english|example sentences?|shorter|longer|simpler|friendlier|nicer|(?:more|less) (?:polite|formal|casual|friendly|direct|personal))\b|\bwhat (?:does|do|did) .+ mean\b|\b(?:what|how) (?:could|should|can|would|do|might) (?:i|we|you) (?:say|reply|write|answer|respond|put|word)\b|^(?:please )?write (?:me )?(?:an?|the|some) (?:\S+ ){0,3}(?:story|poem|song|lyrics|dialogue|speech|letter|scene|joke)\b/i;
const QUOTE_RE = /“[^”]*”|"[^"]*"|„[^“]*“|«[^»]*»/g;
/** Stands for a quotation while the sentences around it are judged. */
const QUOTE_MARK = "\uE000";

export function dropActionClaims(
  answer: string,
  options: ClaimOptions = {},
): { text: string; dropped: boolean } {
  const text = answer.trim();
  if (ASKS_WORDING_RE.test(options.words ?? "")) return { text, dropped: false };
  const quotes = text.match(QUOTE_RE) ?? [];
  const sentences = text.replace(QUOTE_RE, QUOTE_MARK).split(/(?<=[.!?…])\s+|\n+/);
  const kept = sentences.filter((sentence) => !claimsAction(sentence, options));
  if (kept.length === sentences.length) return { text, dropped: false };
  let at = 0;
  const quoted = sentences.map((sentence) =>
    sentence.replaceAll(QUOTE_MARK, () => quotes[at++] ?? ""),
  );
  const told = quoted.filter((_, index) => kept.includes(sentences[index] ?? ""));
  return { text: told.join(" ").replace(/\s+/g, " ").trim(), dropped: true };
}
