/**
 * NAME     reply: reads the model's reply to a rewrite turn
 * PURPOSE  A reply that is not exactly the object that was asked for is neither typed nor read aloud.
 * SCOPE    rewriteReply, partialKind, cleanRewrite, languageTag
 */
import { parseRecord } from "#main/shared/values.ts";

export const REWRITE_KINDS: ReadonlySet<string> = new Set(["rewrite", "ask", "decline"]);

export type RewriteReading =
  | { kind: string; replacement: string; say: string }
  | { broken: true }
  | { plain: string };

const LANG_TAG_RE = /^\s*\[LANG:([a-z]{2,3}(?:-[a-z0-9]{2,8})?)\]\s*/i;
const CLOSING_TAG_RE = /\[(?:point|target|task)\b[^\]]*\]$/i;
const TALK_TAG_RE = /\[(?:LANG|POINT|TARGET|TASK|SHAPE|TEXT|SKETCH|NARRATE|MSG|STEP)\b[^\]]*\]/g;
const FENCED_RE = /^```[\w-]*\n([\s\S]*)\n```$/;
const QUOTED_RE = /^["“]([^"“”]*)["”]$/;
const UNTYPED_RE = /(?!\n)\p{Cc}|\p{Bidi_Control}/gu;
const OBJECT_SHAPE_RE = /["“](?:kind|replacement|say)["”]\s*:|\{\s*"/;
const KIND_RE = /^\s*\{[^{]*?(?<!\\)"kind"\s*:\s*"([^"\\]*)"/;

export const languageTag = (text: string): string | null => LANG_TAG_RE.exec(text)?.[1] ?? null;

export function cleanRewrite(raw: string): string {
  let text = raw.replace(/\r\n?/g, "\n").replace(LANG_TAG_RE, "").trim();
  for (let pass = 0; pass < 3; pass++) text = text.replace(CLOSING_TAG_RE, "").trimEnd();
  text = (FENCED_RE.exec(text)?.[1] ?? text).trim();
  text = (QUOTED_RE.exec(text)?.[1] ?? text).trim();
  return text
    .replaceAll("\t", " ")
    .replace(UNTYPED_RE, "")
    .replace(/(?<![ \u00a0])[ \u00a0]+\n/g, "\n")
    .trimEnd();
}

/** `other` admits the kind that says that the words are not about the selection. */
export function rewriteReply(raw: string, { other = false } = {}): RewriteReading {
  const text = raw.replace(/\r\n?/g, "\n").trim();
  if (!text.startsWith("{")) {
    if (OBJECT_SHAPE_RE.test(text)) return { broken: true };
    return { plain: cleanRewrite(text.replace(TALK_TAG_RE, " ").replace(/[ \t]{2,}/g, " ")) };
  }
  const { kind: given, replacement, say, ...extra } = parseRecord(text) ?? {};
  if (typeof given !== "string" || typeof replacement !== "string" || typeof say !== "string") {
    return { broken: true };
  }
  const kind = given.trim().toLowerCase();
  const isAdmitted = REWRITE_KINDS.has(kind) || (other && kind === "other");
  return isAdmitted && Object.keys(extra).length === 0
    ? { kind, replacement, say }
    : { broken: true };
}

/** Reads the kind of a reply that is still arriving. Null until its value is complete. */
export function partialKind(start: string): string | null {
  return KIND_RE.exec(start)?.[1]?.trim().toLowerCase() ?? null;
}
