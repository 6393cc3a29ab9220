/**
 * NAME     clauses: a turn as clauses, and what follows a command in it
 */
import { OPENER } from "./openers.ts";

/** Clauses are parted by " | ". */
export function norm(text: unknown): string {
  return (typeof text === "string" ? text : "")
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[‘’ʼ`]/g, "'")
    .replace(/(\d):(?=\d)/g, "$1 ")
    .replace(/[,.;:!?—–]+(?=\s|$)/g, " | ")
    .replace(/[^a-z\d'|\s]+/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/^(?:\| ?)+|(?: ?\|)+$/g, "")
    .trim();
}

export function clausesOf(turn: string): string[] {
  return turn.split(/ ?\| ?/).filter(Boolean);
}

export function wordsIn(turn: string): number {
  return turn.split(/[ |]+/).filter(Boolean).length;
}

/** Up to six opening words, with the clause marks between them. */
export const LEAD = new RegExp(`^(?:${OPENER}(?: \\|)? ){0,6}`);

/** Closing words that never change a command. */
const TAIL_RE =
  /^(?:please|pls|now|yet|right now|right away|straight away|completely|altogether|entirely|for good|if you can|if possible|thanks|thank you|cheers|moxel|mate|buddy|ok|okay|then|for me|for now|yaar|ji|again please|already|at once|immediately)(?= |$)/;
const ASIDE_RE =
  /^(?:because|cos|cause|since|as i|i (?:need|have|want|must|think|changed)|it's|it is|we)(?= |$)/;

export interface Rest {
  /** "aside": a reason, or another clause. "more": words that change the ask. */
  is: "end" | "aside" | "more";
  words: string;
}

export function restOf(after: string): Rest {
  let left = after.trim();
  let hasCrossed = false;
  for (let pass = 0; pass < 12; pass += 1) {
    const next = left.startsWith("|") ? left.slice(1) : left.replace(TAIL_RE, "");
    if (left.startsWith("|")) hasCrossed = true;
    if (next.trim() === left) break;
    left = next.trim();
  }
  if (!left) return { is: "end", words: "" };
  return { is: hasCrossed || ASIDE_RE.test(left) ? "aside" : "more", words: left };
}

/** A question, a condition or a future. */
const NOT_COMMAND_RE =
  /^(?:how|what|why|when|where|who|which|is|are|does|did|do (?:you|i|we|they)|can i|could i|should i|any news|if|once|after|will|would i|tomorrow|later)(?:'s)?(?= |$)/;

export function isNoCommand(turn: string): boolean {
  return NOT_COMMAND_RE.test(turn.replace(LEAD, ""));
}

/** A command that is taken back. "I don't like it" is none. */
export const NEGATED_RE =
  /(?:^|[ |])(?:don't|do not|dont|never|not|no need to|needn't|shouldn't|should not|won't|can't|cannot|let's not|lets not) (?:you )?(?:(?:want|need) to )?(?:stop|cancel|abort|halt|kill|end|scrap|drop|pause|quit|call|hold|put|pull|shut|start|begin|kick|go|run|launch|proceed|approve|do|make|get|carry|continue|resume|keep|restart|pick|finish|return|take|set)(?= |$)/;
/** The stop is put off. */
const LATER_RE =
  /^(?:when|once|after|as soon as|at the end|at \d|in (?:a|an|\d+|two|five|ten) |later|tomorrow|tonight|if )/;
/**
 * All words but these make "end the edit" about the movie ("... sooner", "... with a fade"), not about the
 * work.
 */
const NOT_A_STOP_MORE_RE =
  /^(?!(?:of (?:my|the|this|that)|you|that's (?:running|going)|that is (?:running|going)|i (?:asked|started|gave)|before (?:it|you) (?:costs?|spends?|uses?|charges?)|for (?:a (?:minute|moment|second|sec|bit|while)|the moment|today)(?= \||$)|and (?:forget|tell|give me|let|refund|show me|wait|thank you|thanks|start (?:over|again|a new|another)))(?= |$))/;
/** Recognisers write a comma wherever the user takes a breath. */
const MOVIE_ASIDE_RE =
  /^(?:with|into|on|onto|at|in|to|from|where|right (?:at|after|before)|there|here|(?:and )?(?:then )?(?:fade|put|add|cut to))(?= |$)/;
const TAKEN_BACK_RE =
  /(?:^|[ |])(?:don't|do not|no wait|wait|kidding|joking|scratch that|not really|(?<!don't |do not )(?:carry on|keep going|continue))$/;

/** Whether words that stop the work still do so with what follows them. "later": not now. */
export function stopWith({ is, words }: Rest): "stop" | "later" | null {
  if (is === "end") return "stop";
  if (LATER_RE.test(words)) return "later";
  if (is === "more") return NOT_A_STOP_MORE_RE.test(words) ? null : "stop";
  if (MOVIE_ASIDE_RE.test(words)) return null;
  return TAKEN_BACK_RE.test(words) ? "later" : "stop";
}

const ALL_OPENERS = new RegExp(`^(?:${OPENER}(?: |$))+$`);
const REMARK_RE = new RegExp(
  `^(?:${OPENER} ){0,3}(?!i (?:want|need|wanna|would like|will|am going to)|i'd (?:like|rather)|i'll|i'm going to|we (?:will|want|need)|we'll|let me)` +
    "(?:sounds|looks|seems|that's|that is|that|it's|it is|all|fair|fine|good|great|perfect|lovely|approved|agreed|sure" +
    "|no problem|no worries|of course|i'm|i am|i've|i have|i|we're|we are|we've|we have|we|the|my|our|everything|power|back)" +
    "(?: [a-z' ]{0,48})?$",
);

/** A greeting, an approval or a remark, which asks for nothing itself. */
export function isOpeningClause(clause: string): boolean {
  return !/\d/.test(clause) && (ALL_OPENERS.test(clause) || REMARK_RE.test(clause));
}

/** A command that somebody else gave, or that the user tells of. */
export const REPORTED_RE =
  /(?:^|[ |])(?:say|says|said|saying|tell|tells|told|ask|asks|asked|heard|wrote|called|means?|meant)(?= |$)/;
const CHANGES_RE =
  /(?:^|[ |])(?:but|except|instead|without|with|only|first|unless|make|add|remove|cut|change|changed|use|put|not|no|shorter|longer|wait|hold|hang|stop|cancel|pause|don't|never|later|tomorrow|tonight|when|once|after|until|till|if|how|what|why|kidding|joking)(?= |$)/;

/** Whether other clauses change what a start or a carry-on asks for. Only known remarks don't. */
export function changesAsk(before: readonly string[], { words }: Rest): boolean {
  const after = clausesOf(words);
  const isRemark = (clause: string) => isOpeningClause(clause) || ASIDE_RE.test(clause);
  const others = [...before, ...after];
  const said = others.join(" | ");
  return !others.every(isRemark) || CHANGES_RE.test(said) || REPORTED_RE.test(said);
}
