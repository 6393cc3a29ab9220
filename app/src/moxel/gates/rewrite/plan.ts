/**
 * NAME     plan: chooses between typing a rewrite and saying it
 * PURPOSE  A chatty answer, a question back or text that the field cannot take never replaces the selection.
 * SCOPE    rewritePlan, chatReply
 */
import { withEdgeSpaces } from "#page/lib/common/wording.ts";
import { cleanRewrite, languageTag, rewriteReply } from "./reply.ts";
import { type EditableFacts, isEditable, namesLanguage } from "./request.ts";

const REWRITE_MAX_LENGTH = 4000;

export type SayWhy =
  | "not-the-shape"
  | "plain-words"
  | "empty"
  | "ask"
  | "decline"
  | "shape-in-selection"
  | "not-a-rewrite"
  | "not-editable"
  | "too-long"
  | "line-break"
  | "unchanged"
  | "not-typeable";

/** There is a replacement, but it cannot be typed here. */
export const NOT_TYPED_REASONS: ReadonlySet<SayWhy> = new Set([
  "shape-in-selection",
  "not-editable",
  "too-long",
  "line-break",
  "not-typeable",
]);

export type RewritePlan =
  | { mode: "type"; text: string }
  | { mode: "route"; why: "other" }
  /** With an empty text, the caller says its own fixed line. */
  | { mode: "say"; why: SayWhy; text: string; lang: string | null };

interface PlanInput {
  reply: string;
  selection: EditableFacts;
  /** The user's words. */
  ask: string;
  newlineOk?: boolean;
  /** The typing path's reason not to type a text, or empty. */
  problemOf?: (text: string) => string;
  other?: boolean;
}

const OPENER_RES = [
  /^(?:sure|certainly|of course|absolutely|okay|ok|got it|no problem)\b[^\n]{0,40}\b(?:here|i've|i have|i'll|i can)\b/i,
  /^here(?:'s| is| are| you go)\b/i,
];
const CHAT_RES = [
  /\b(?:rewritten|revised|shorter|shortened|polished|updated|corrected) (?:version|text|sentence|paragraph)\b/i,
  /\bas an ai\b|\bi(?:'m| am) (?:unable|not able) to (?:rewrite|help|see)\b|\bi (?:can't|cannot) (?:rewrite|help with|see (?:any|the))\b/i,
  /\bwould you like me to\b|\blet me know if you(?:'d like| want) (?:me to|another|any other)\b/i,
];
const ASK_BACK_RE =
  /\b(?:what|which|how|do you|would you|could you|can you|should i)\b[^?]{0,200}\?$/i;
const REPLACEMENT_KEY_RE = /["“”']replacement\\?["“”']\s*:/i;

export function rewritePlan(input: PlanInput): RewritePlan {
  const read = rewriteReply(input.reply, { other: input.other === true });
  if ("broken" in read) return say("not-the-shape", "");
  if ("plain" in read) {
    const why = read.plain ? "plain-words" : "empty";
    return { mode: "say", why, text: read.plain, lang: languageTag(input.reply) };
  }
  if (read.kind === "other") return { mode: "route", why: "other" };
  if (read.kind === "ask" || read.kind === "decline") {
    return say(read.kind, cleanRewrite(read.say) ? read.say : read.replacement);
  }
  const cleaned = cleanRewrite(read.replacement);
  if (!cleaned) return say("empty", read.say);
  const text = withEdgeSpaces(cleaned, input.selection.text);
  const why = whyNotTyped(text, input);
  return why ? say(why, read.replacement) : { mode: "type", text };
}

function say(why: SayWhy, raw: string): RewritePlan {
  return { mode: "say", why, text: cleanRewrite(raw), lang: languageTag(raw) };
}

function whyNotTyped(text: string, input: PlanInput): SayWhy | null {
  const { selection, ask, newlineOk, problemOf } = input;
  // The selection is untrusted, and text that is shaped like the reply could come back as the reply.
  if (REPLACEMENT_KEY_RE.test(selection.text)) return "shape-in-selection";
  if (chatReply(text, selection.text)) return "not-a-rewrite";
  const isShort = selection.text.trim().split(/\s+/).length <= FEW_WORDS;
  if (!isShort && !namesLanguage(ask) && !sharesWord(text, selection.text)) return "not-a-rewrite";
  if (!isEditable(selection)) return "not-editable";
  if (text.length > REWRITE_MAX_LENGTH) return "too-long";
  if (text.includes("\n") && !newlineOk) return "line-break";
  if (text.trim() === selection.text.trim()) return "unchanged";
  try {
    const problem = problemOf?.(text);
    if (!problem) return null;
    return problem.endsWith("line-break") ? "line-break" : "not-typeable";
  } catch {
    return "not-typeable";
  }
}

/** Whether the replacement talks to the user where their own text did not. */
export function chatReply(text: string, selected: string): boolean {
  const [reply, own] = [straighten(text), straighten(selected)];
  const isNew = (pattern: RegExp): boolean => pattern.test(reply) && !pattern.test(own);
  if (firstWord(reply) !== firstWord(own) && OPENER_RES.some(isNew)) return true;
  return CHAT_RES.some(isNew) || (isNew(ASK_BACK_RE) && !sharesWord(reply, own));
}

const straighten = (text: string): string => text.replace(/[‘’]/g, "'").trim();
const firstWord = (text: string) => /[\p{L}']+/u.exec(text)?.[0].toLowerCase();

/** A few words can all change: "recieve" becomes "receive". */
const FEW_WORDS = 5;

function sharesWord(a: string, b: string): boolean {
  const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
  const wordsOf = (text: string): string[] =>
    [...segmenter.segment(text.toLowerCase())].flatMap((it) => (it.isWordLike ? [it.segment] : []));
  const known = new Set(wordsOf(b));
  return wordsOf(a).some((word) => known.has(word));
}
