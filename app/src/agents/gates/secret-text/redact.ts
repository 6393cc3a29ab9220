/**
 * NAME     redact: replaces each secret in a text with a description
 * PURPOSE  Moxel must never read back a secret from the screen.
 * SCOPE    Exports redactSecrets for whole texts and createSecretStream for streamed replies.
 */
import { toText } from "#main/shared/values.ts";
import { OPEN_ASSIGNMENT_RE, replaceAssigned, replaceUrlPasswords } from "./assigned-value.ts";
import { replaceCards, replaceKeys, replaceVendorKeys } from "./find-secret.ts";
import { beforeKnown, hideKnown, type KnownSecret } from "./known.ts";
import { namedSecretIn, replaceNamed, type Said } from "./named-value.ts";
import { OPEN_TAG_RE, type Place, placeAfter, setAside, START, withoutMarks } from "./prose.ts";
import { HOLD_WORDS_RE, SECRET_NAME_RE, SIGN_IN_WORDS_RE } from "./words.ts";

/** What is known of the secrets in a text before it is read. */
export interface Knowledge {
  /** Hidden wherever they appear. */
  known: readonly KnownSecret[];
  /** The user's own, or made up for the user: the word rules leave it alone. */
  isSpared: (value: string) => boolean;
}

const NOTHING_KNOWN: Knowledge = { known: [], isSpared: () => false };

export function redactSecrets(text: unknown, knowledge = NOTHING_KNOWN): string {
  return redact(toText(text), knowledge).shown;
}

/** What stands before a text. */
interface Context extends Said {
  place?: Place;
}

/** Returns the text as it may be shown, and its prose, unredacted, as context for what follows. */
function redact(
  text: string,
  { known, isSpared }: Knowledge,
  { place, ...said }: Context = {},
): { shown: string; prose: string } {
  const key = (found: string): string => (isSpared(found) ? found : "a key");
  const card = (before: string, found: string): string =>
    isSpared(found) ? found : cardMask(before);
  const hidden = replaceUrlPasswords(hideKnown(text, known, said.said));
  const { words, restore } = setAside(hidden, place, (part) => replaceVendorKeys(part, key));
  // Assignments go first: a key found by its shape may be only a part of the assigned value.
  const masked = replaceKeys(replaceCards(replaceAssigned(words, isSpared), card), key);
  return { shown: restore(replaceNamed(masked, isSpared, said)), prose: withoutMarks(words) };
}

/** Picks a mask that fits grammatically after the preceding words. */
function cardMask(before: string): string {
  if (/card\s+(?:number|no\.?|#)\s*(?::\s*)?$/iu.test(before)) return "shown on your screen";
  if (/card\s*(?::\s*)?$/iu.test(before)) return "number shown on your screen";
  return "a card number";
}

export interface SecretStream {
  /** Appends a chunk. Returns the redacted text that is safe to release now. */
  push(chunk: unknown): string;
  /** Returns all held text, redacted. */
  flush(): string;
  /** Discards the held text. */
  reset(): void;
}

const SAID_MAX = 120;
/** Held text above this length is rescanned only after growing by a quarter, which keeps the cost linear. */
const LONG_HOLD = 600;

/** `knowledge` is asked for every piece, because the screen may be read while a reply arrives. */
export function createSecretStream(knowledge = () => NOTHING_KNOWN): SecretStream {
  let held = "";
  let tail = ""; // the last few characters held: a sentence's end may come in two pieces
  let holding = false; // the unfinished sentence may lead up to a secret
  let kept = 0; // how much was held after the last cut
  let said = ""; // recently released prose, unredacted: "Type" makes the next digits a code
  let signIn = false; // the reply has mentioned signing in, so a later "code" is a secret
  let place = START;

  const release = (cut: number): string => {
    const out = held.slice(0, cut);
    held = held.slice(cut);
    kept = held.length;
    if (out === "") return "";
    const { shown, prose } = redact(out, knowledge(), { said, signIn, place });
    place = placeAfter(out, place);
    said = (said + prose).slice(-SAID_MAX);
    signIn ||= SIGN_IN_WORDS_RE.test(said);
    return shown;
  };
  const empty = (): void => {
    held = tail = said = "";
    holding = signIn = false;
    kept = 0;
    place = START;
  };

  return {
    push(chunk) {
      const piece = toText(chunk);
      const recent = tail + piece;
      tail = recent.slice(-8);
      held += piece;
      // Nothing can be released until a word ends, or a held sentence does. Without this check a long sentence
      // would be rescanned for every chunk.
      if (!(holding ? SENTENCE_END_RE : WORD_END_RE).test(holding ? recent : piece)) return "";
      if (kept > LONG_HOLD && held.length < kept * 1.25) return "";
      const cut = safeCut(held, place);
      holding = cut.holding;
      return release(beforeKnown(held, cut.at, knowledge().known));
    },
    flush() {
      const out = release(held.length);
      empty();
      return out;
    },
    reset: empty,
  };
}

const SENTENCE_END_RE = /(?<![.!?।؟۔])[.!?।؟۔]+["”’'*_)\]]*\s+|[。！？]+|\n\s*/u;
const WORD_END_RE = /[\s。！？]/u;
const SENTENCE_ENDS_RE = new RegExp(SENTENCE_END_RE, "gu");

/** Returns how much held text can be released: whole sentences, then whole words if no secret can follow. */
function safeCut(held: string, place: Place): { at: number; holding: boolean } {
  if (placeAfter(held, place).fence !== "") {
    // Only whole lines can be told from notes in a code block.
    const key = held.search(OPEN_BLOCK_RE);
    return { at: held.lastIndexOf("\n", key < 0 ? held.length : key) + 1, holding: true };
  }
  const tag = held.search(OPEN_TAG_RE);
  if (tag >= 0) return { at: tag, holding: false };
  const ends = [...held.matchAll(SENTENCE_ENDS_RE)].map((end) => end.index + end[0].length);
  const finished = ends.at(-1) ?? 0;
  const awaiting = awaitsValue(held, ends);
  if (awaiting !== null) return { at: awaiting, holding: true };
  if (HOLD_WORDS_RE.test(held.slice(finished))) return { at: finished, holding: true };
  return { at: Math.max(finished, lastBlank(held) + 1), holding: false };
}

/**
 * The value for "The password is:" may be in the next sentence, so both are released together, as is a list of
 * codes. Returns the start of the sentence that names the secret, or null when no value is pending.
 */
function awaitsValue(held: string, ends: readonly number[]): number | null {
  const finished = ends.at(-1);
  if (finished === undefined) return null;
  const sentences = held.slice(0, finished);
  const block = Math.max(sentences.search(OPEN_BLOCK_RE), sentences.search(OPEN_ASSIGNMENT_RE));
  if (block >= 0) return ends.findLast((end) => end <= block) ?? 0;
  let at = ends.length - 2;
  while (at >= 0 && !PLAIN_WORD_RE.test(held.slice(ends[at], ends[at + 1]))) at -= 1;
  const start = ends[at] ?? 0;
  const last = held.slice(start, finished);
  if (/card(?: no| number)?[.:]\s*$/iu.test(last)) return start;
  const names = last.match(SECRET_NAME_RE) ?? [];
  const listGoesOn = at < ends.length - 2 && names.some((name) => /s$/iu.test(name));
  return names.length > 0 && (listGoesOn || OPEN_QUOTE_RE.test(last) || !namedSecretIn(last))
    ? start
    : null;
}

/** Unfinished multi-line secrets: a private key or a seed phrase. */
const OPEN_BLOCK_RE =
  /-----BEGIN [A-Z ]{0,24}PRIVATE KEY-----[\w+/=\s]*$|(?:seed|recovery|backup|mnemonic|wallet) (?:phrase|words)[^.\n]{0,40}?:\s*(?:(?:\d{1,2}[.)] ?)?[a-z]{3,8}[\s,]+){0,24}(?:\d{1,2}[.)]\s*)?$/iu;
/** A quoted password may contain sentence punctuation. */
const OPEN_QUOTE_RE = /\s["“«'‘`][^"“”«»'‘’`]*$/u;

/** A word that is not part of a code, a number or a list marker. */
const PLAIN_WORD_RE = /(?<![\p{L}\p{N}-])\p{L}{2,}(?![\p{L}\p{N}-])/u;

function lastBlank(text: string): number {
  return Math.max(text.lastIndexOf(" "), text.lastIndexOf("\n"), text.lastIndexOf("\t"));
}
