/**
 * NAME     reply-language: the language that Moxel answers and speaks in
 * PURPOSE  A line is always voiced in a supported language, and a reply's `[LANG:xx]` tag is never
 *          spoken or shown.
 * SCOPE    turnReplyLanguage, speakLanguage, LeadingLangGate, LEADING_TAG_CHARS
 * NOTES    The gate decides on the text alone. It only ever holds back white space or a possible tag.
 */
import { isSpokenLanguage, normalizeLanguage } from "#main/speech/languages.ts";
import { extractLeadingLang, stripLangTags } from "#page/lib/moxel/script/beats/index.ts";
import type { ReplyLanguage } from "#main/moxel/question/question.ts";

/** The longest tag body. A bracket that runs past it without closing is prose. */
export const LEADING_TAG_CHARS = 16;
const UNDECIDED_MAX_CHARS = LEADING_TAG_CHARS + 8;

const BODY = String.raw`[^\]\r\n]{0,${LEADING_TAG_CHARS}}`;
const FORMING = String.raw`\[(?:\s*(?:L|LA|LAN|LANG(?:\s*:${BODY})?))?$`;
const FORMING_TAG = new RegExp(`^${FORMING}`, "i");
const FORMING_TAIL = new RegExp(FORMING, "i");
const LEADING_TAG = new RegExp(String.raw`^\[\s*LANG\s*:${BODY}\]`, "i");

/** The language that a turn names in its prompt: pinned in Settings or heard, never guessed. */
export function turnReplyLanguage({
  pin,
  heard,
}: { pin?: unknown; heard?: unknown } = {}): ReplyLanguage | null {
  if (isSpokenLanguage(pin)) return { language: pin, source: "pin" };
  const language = normalizeLanguage(heard);
  return isSpokenLanguage(language) ? { language, source: "spoken" } : null;
}

export function speakLanguage(tag: unknown, fallback?: unknown): string {
  return [tag, fallback].map(normalizeLanguage).find(isSpokenLanguage) ?? "en";
}

/** Removes language tags from one streamed reply. Call `push` for each delta, then `flush` once. */
export class LeadingLangGate {
  /** True once it is settled whether the reply opens with a tag. */
  decided = false;
  /** The language that the leading tag names. Final once any text has passed. */
  lang: string | null = null;
  #buffer = "";
  #isLeading = true;
  /** The end of the passed text, held back because it may be the start of a tag. */
  #tail = "";

  /** Returns the text to pass on now, which may be empty. */
  push(delta?: string | null): string {
    if (this.decided) return this.#pass(delta ?? "");
    this.#buffer += delta ?? "";
    const held = this.#buffer.trimStart();
    const isArriving =
      FORMING_TAG.test(held) && held.length <= UNDECIDED_MAX_CHARS && !/[\r\n]/.test(held);
    return !held || isArriving ? "" : this.#decide();
  }

  /** Returns the text still held, without a tag that never finished. */
  flush(): string {
    // While undecided, the buffer holds only white space or an unfinished tag.
    this.decided = true;
    this.#buffer = "";
    const text = this.#tail === "[" ? this.#tail : "";
    this.#tail = "";
    if (text) this.#isLeading = false;
    return text;
  }

  #decide(): string {
    const text = this.#buffer;
    this.decided = true;
    this.#buffer = "";
    return this.#pass(text);
  }

  #pass(delta: string): string {
    let text = this.#tail + delta;
    if (this.#isLeading) text = this.#liftLeadingTags(text);
    text = stripLangTags(text);
    this.#tail = FORMING_TAIL.exec(text)?.[0] ?? "";
    text = text.slice(0, text.length - this.#tail.length);
    if (this.#isLeading) text = text.trimStart();
    if (text) this.#isLeading = false;
    return text;
  }

  #liftLeadingTags(text: string): string {
    let rest = text.trimStart();
    for (let tag = LEADING_TAG.exec(rest); tag; tag = LEADING_TAG.exec(rest)) {
      this.lang = extractLeadingLang(tag[0]).lang ?? this.lang;
      rest = rest.slice(tag[0].length).trimStart();
    }
    return rest;
  }
}
