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
  /^(?:please|pls|now|right now|thanks|thank you|cheers|moxel|mate|buddy|ok|okay|then|for me|for now|yaar|ji|again please|already|at once|immediately)(?= |$)/;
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
export const NOT_COMMAND_RE =
  /^(?:(?:hey|hi|ok|okay|so|um|uh|moxel|and|well) )*(?:how|what|why|when|where|who|which|is|are|does|did|do (?:you|i|we|they)|can i|could i|should i|any news|if|once|after|will|would i|tomorrow|later)(?:'s)?(?= |$)/;
export const NEGATED_RE =
  /(?:^|[ |])(?:don't|do not|dont|never|not|no need to|needn't|shouldn't|should not|won't|can't|cannot|let's not|lets not)(?= )/;
/** The stop is put off. */
export const LATER_RE =
  /^(?:when|once|after|as soon as|at the end|at \d|in (?:a|an|\d+|two|five|ten) |later|tomorrow|tonight|if )/;
/** With these, "stop the edit" is about the movie, not about the work. */
export const NOT_A_STOP_MORE_RE =
  /^(?:with|into|on|at|before|after|in|to|by|from|where|right (?:at|after|before)|there|here|and (?:put|add|make|cut|move)) ?/;
