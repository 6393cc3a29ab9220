/**
 * NAME     small-words: reads the short words that people say to Moxel, in each of his languages
 * PURPOSE  "Yes", "stop", "next" and "take notes" mean the same wherever they are said. Every place that waits for one of
 *          them asks here.
 * SCOPE    smallWord and says for a whole turn, stopsOnlyWork, answerTo for a card, notesWord for the notes of a call
 * NOTES    A turn counts only if every word of it is known in one language, so a question or a new order never does. To add
 *          a language, add its file to `languages` and name it here.
 */
import { de } from "./languages/de.ts";
import { en } from "./languages/en.ts";
import { es } from "./languages/es.ts";
import { fr } from "./languages/fr.ts";
import { hi } from "./languages/hi.ts";
import { it } from "./languages/it.ts";
import { ja } from "./languages/ja.ts";
import type { Act, Language, SmallWords } from "./languages/language.ts";
import { pt } from "./languages/pt.ts";
import { zh } from "./languages/zh.ts";

export const LANGUAGES = { en, es, fr, de, pt, it, hi, ja, zh };
export type SpokenLanguage = keyof typeof LANGUAGES;
export type { Act };

type Kind = Exclude<keyof Language, "isUnspaced" | "endings" | "particles">;
type Kinds = readonly Kind[];

/** In the order of precedence. Each with what may be said beside it: "Non, arrête", "Oui, continue". */
const SMALL_WORDS = {
  stop: ["no", "wait", "doing"],
  wait: ["no"],
  no: ["later"],
  later: ["yes"],
  yes: [],
  goOn: ["yes"],
  next: ["yes", "done"],
  back: [],
  skip: [],
  repeat: ["yes"],
  done: ["yes"],
  thanks: [],
  ok: [],
} as const satisfies Partial<Record<keyof SmallWords, Kinds>>;
export type SmallWord = keyof typeof SMALL_WORDS;

/** Longer turns are more than small words. */
const MAX_LENGTH = 80;
const CLAUSE_END_RE = /[,.;:!?…—、，。！？；]+/u;

/** Returns what the turn says if it is nothing but small words. */
export function smallWord(turn: string): SmallWord | null {
  const kinds = Object.keys(SMALL_WORDS) as SmallWord[];
  return kinds.find((kind) => says(turn, kind)) ?? null;
}

/** True if the turn can be taken for one of these: "weiter" goes on with a task, and to the next step. */
export function says(turn: string, ...kinds: SmallWord[]): boolean {
  return kinds.some((kind) => reads(turn, [[kind]], ["ok", "thanks", ...SMALL_WORDS[kind]]));
}

/** "Stop", "stop the job" and "cancel everything", but not "stop the music". */
export function stopsOnlyWork(turn: string): boolean {
  return reads(turn, [["stop"]], ["no", "wait", "work", "doing", "ok", "thanks"]);
}

const ACT_WORDS: Readonly<Record<Act, string>> = {
  send: "send submit reply",
  post: "post publish share",
  delete: "delete empty remove",
  save: "save replace overwrite",
  buy: "buy order pay book reserve",
  open: "open",
  install: "install update",
  start: "start run begin call",
  allow: "allow accept approve agree sign",
  type: "type paste drop click press scroll",
  goOn: "carry continue go keep",
  take: "take",
};
const ACTS = Object.keys(ACT_WORDS) as Act[];

/** "submit" is "send", as one is as good an answer as the other. */
export function actOf(verb: string): Act | null {
  return ACTS.find((act) => ACT_WORDS[act].split(" ").includes(verb)) ?? null;
}

/**
 * Reads the answer to a question that asks to do `act`. A no decides, wherever it stands. A yes may stand beside the act and
 * what the question names (`to`), and beside nothing else.
 */
export function answerTo(
  turn: string,
  { act = null, to = "" }: { act?: Act | null; to?: string } = {},
): "yes" | "no" | "later" | null {
  const own: Kinds = act === "take" ? TAKING : act ? [act] : [];
  const around: Kinds = ["ok", "thanks", "it", "to"];
  const refuses = (words: string) =>
    reads(words, [["no", "not"]], [...around, ...ACTS, "yes", "fine", "later", "wait", "stop"], to);
  if (turn.split(CLAUSE_END_RE).some(refuses) || refuses(turn) || says(turn, "stop")) return "no";
  if (reads(turn, [["later"]], [...around, ...own, "yes"], to)) return "later";
  const isYes =
    reads(turn, [["yes", ...own]], [...around, ...own, "yes"], to) ||
    reads(turn, [own], [...around, ...own, "yes", "fine"], to) ||
    reads(turn, [["yes"], ["fine"]], ["ok"]); // With thanks, it may be said to a waiter.
  return isYes ? "yes" : null;
}

const TAKING: Kinds = ["record", "tape", "take", "notes"];

/** Whether the turn begins or ends the notes of a call. English and Hindi have rules of their own. */
export function notesWord(turn: string): "start" | "stop" | null {
  const around: Kinds = ["ok", "thanks", "yes", "of", "call"];
  const ends: Kinds = ["stop", "not", "off"];
  if (reads(turn, [ends, ["record", "tape", "notes"]], [...around, ...TAKING, "no"])) return "stop";
  const begins = [[["record"]], [["take"], ["notes"]], [["tape"], ["call"]]] satisfies Kinds[][];
  return begins.some((has) => reads(turn, has, [...around, ...TAKING])) ? "start" : null;
}

// ---- Reading a turn

interface Vocabulary {
  readonly kinds: ReadonlyMap<string, ReadonlySet<Kind>>;
  /** In words, or in letters where there are no spaces. */
  readonly longest: number;
  readonly space: "" | " ";
  readonly endings: RegExp | null;
  readonly particles: ReadonlySet<string>;
}

let vocabularies: readonly Vocabulary[] | null = null;

/**
 * True if in one language the turn is made up of the kinds in `has` and `beside`, with at least one of each list in `has`.
 * `names` may be said, too.
 */
function reads(turn: string, has: readonly Kinds[], beside: Kinds, names = ""): boolean {
  if (turn.length > MAX_LENGTH) return false;
  vocabularies ??= Object.values(LANGUAGES).map(vocabularyOf);
  const allowed: Kinds = [...has.flat(), ...beside, "around", "hesitation"];
  const named = new Set(folded(names).split(" "));
  const clauses = turn.split(CLAUSE_END_RE).map(folded).filter(Boolean);
  return vocabularies.some((vocabulary) => {
    const pieces = clauses.flatMap((clause) => piecesOf(clause, vocabulary, named));
    const isAny = (kinds: Kinds) => (piece: Piece) => kinds.some((kind) => piece.has(kind));
    return (
      pieces.every(isAny(allowed)) &&
      has.every((kinds) => pieces.some(isAny(kinds))) &&
      pieces.at(-1)?.has("hesitation") === false
    );
  });
}

/** What a phrase can mean. Empty if it is not known. */
type Piece = ReadonlySet<Kind>;
const UNKNOWN: Piece = new Set();

/** The longest phrase counts: "alles klar" is not "klar", and "no pares" is no "no". */
function piecesOf(clause: string, vocabulary: Vocabulary, named: ReadonlySet<string>): Piece[] {
  const { kinds, space, longest, endings } = vocabulary;
  const units = withWholeVerbs(clause.split(" ").join(space).split(space), vocabulary);
  const pieces: Piece[] = [];
  for (let at = 0; at < units.length;) {
    let length = Math.min(longest, units.length - at);
    while (length > 1 && !kinds.has(units.slice(at, at + length).join(space))) length -= 1;
    const phrase = units.slice(at, at + length).join(space);
    const known = kinds.get(phrase) ?? kinds.get(endings ? phrase.replace(endings, "") : "");
    const isDoing = pieces.at(-1)?.has("doing") === true && !known?.has("doing");
    const also: Kinds = [
      ...(isDoing ? ["doing" as const] : []),
      ...(named.has(phrase) ? ["it" as const] : []),
    ];
    pieces.push(also.length > 0 ? new Set([...(known ?? []), ...also]) : (known ?? UNKNOWN));
    at += length;
  }
  return pieces;
}

/** "Schick es ab" is read as "schick ab es". */
function withWholeVerbs(words: string[], { kinds, particles }: Vocabulary): string[] {
  for (const [end, particle] of words.entries()) {
    const verb = particles.has(particle)
      ? words.slice(0, end).findIndex((word) => kinds.has(`${word} ${particle}`))
      : -1;
    if (verb >= 0) return words.toSpliced(end, 1).toSpliced(verb + 1, 0, particle);
  }
  return words;
}

function vocabularyOf(language: SmallWords & Partial<Language>): Vocabulary {
  const { isUnspaced, endings, particles = "", ...fields } = language;
  const space = isUnspaced ? "" : " ";
  const kinds = new Map<string, Set<Kind>>();
  for (const [kind, phrases] of Object.entries(fields)) {
    for (const phrase of phrases.split("|").map(folded).filter(Boolean)) {
      kinds.set(phrase, (kinds.get(phrase) ?? new Set()).add(kind as Kind));
    }
  }
  return {
    kinds,
    longest: Math.max(...[...kinds.keys()].map((phrase) => phrase.split(space).length)),
    space,
    endings: endings ? new RegExp(`(?<=^\\p{L}{3,})(?:${endings})$`, "u") : null,
    particles: new Set(particles.split("|")),
  };
}

/** In lower case, without accents and punctuation. "L'envoyer" is two words. */
function folded(text: string): string {
  return text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "") // the vowel signs of Hindi and Japanese stay
    .normalize("NFC")
    .replaceAll("ß", "ss")
    .replace(/[‘’]/g, "'")
    .replace(/(?<!\p{L})(\p{L}{1,2})'/gu, "$1 ")
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();
}
