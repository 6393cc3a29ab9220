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
import { saidKey } from "./roman.ts";

export const LANGUAGES = { en, es, fr, de, pt, it, hi, ja, zh };
export type SpokenLanguage = keyof typeof LANGUAGES;
export type { Act };

type Kind = Exclude<keyof Language, "isUnspaced" | "endings" | "particles" | "text">;
type Kinds = readonly Kind[];

/** In the order of precedence. Each with what may be said beside it: "Non, arrête", "C'est fait, continue". */
const SMALL_WORDS = {
  stop: ["no", "wait", "doing"],
  wait: ["no"],
  no: ["later"],
  later: ["no", "yes"],
  yes: [],
  goOn: ["no", "yes", "done", "work"],
  next: ["yes", "done"],
  back: ["wait", "repeat"],
  skip: [],
  repeat: ["wait", "yes"],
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
  return kinds.some((kind) => {
    const around: Kinds = kind === "yes" ? ["ok", "thanks"] : ["ok", "thanks", "hesitation"];
    return reads(turn, [[kind]], [...around, ...SMALL_WORDS[kind]]);
  });
}

/** "Stop", "stop the job" and "cancel everything", but not "stop the music". */
export function stopsOnlyWork(turn: string): boolean {
  return reads(turn, [["stop"]], ["no", "wait", "work", "doing", "ok", "thanks"]);
}

/** During a hands-free conversation. The model cannot close the microphone, and would only claim to have done so. */
export const asksToStopListening = (turn: string): boolean =>
  reads(turn, [["hangUp"]], ["ok", "thanks"]);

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
  touch: "",
  goOn: "carry continue go keep",
  take: "take",
};
const ACTS = Object.keys(ACT_WORDS) as Act[];
/** "No, carry on" refuses nothing but the question. */
const FORBIDDEN: Kinds = ACTS.filter((act) => act !== "goOn" && act !== "take");

/** "submit" is "send", as one is as good an answer as the other. */
export function actOf(verb: string): Act | null {
  return ACTS.find((act) => verb && ACT_WORDS[act].split(" ").includes(verb)) ?? null;
}

/**
 * Reads the answer to a question that asks to do `act`. A no in front decides, whatever follows. A yes may stand beside the
 * act and what the question names (`to`), and beside nothing else. "change" is a yes with a "but".
 */
export function answerTo(
  turn: string,
  { act = null, to = "" }: { act?: Act | null; to?: string } = {},
): "yes" | "no" | "later" | "change" | null {
  const own: Kinds = act && act !== "take" ? [act] : [];
  const around: Kinds = ["ok", "thanks", "it", "to"];
  const refuses = (words: string) =>
    reads(
      words,
      [["no", "not"]],
      [
        ...around,
        ...own,
        ...FORBIDDEN,
        "hesitation",
        "yes",
        "fine",
        "later",
        "repeat",
        "wait",
        "stop",
      ],
      to,
    );
  // Only small words may stand before it: "Attends, ne l'envoie pas", but not "Haha, no, the budget is final".
  const isLead = (words: string) =>
    readingsOf(words, to).some((clauses) => clauses.flat().every(isAny(BEFORE_NO)));
  const front = turn.split(CLAUSE_END_RE).find((clause) => !isLead(clause)) ?? "";
  const stops = reads(turn, [["stop"]], [...around, ...SMALL_WORDS.stop, "hesitation", "yes"]);
  if (refuses(front) || refuses(turn) || stops) return "no";
  if (reads(turn, [["later"]], [...around, ...own, "yes", "wait"], to)) return "later";
  const isYes =
    (act === "take" && notesWord(turn) === "start") ||
    reads(turn, [["yes", ...own]], [...around, ...own, "yes"], to) ||
    reads(turn, [own], [...around, ...own, "yes", "fine", "done"], to) ||
    reads(turn, [["yes"], ["fine"]], ["ok"]); // With thanks, it may be said to a waiter.
  if (isYes) return "yes";
  const isChange = readingsOf(turn, to).some((clauses) => {
    const pieces = clauses.flat();
    const at = pieces.findIndex((piece) => piece.has("but"));
    return at > 0 && pieces.slice(0, at).every(isAny(["yes", "fine", "ok", "around"]));
  });
  return isChange ? "change" : null;
}

const BEFORE_NO: Kinds = ["ok", "wait", "yes", "fine", "thanks", "around", "hesitation"];
const TAKING: Kinds = ["record", "tape", "take", "notes"];

/** Whether the turn begins or ends the notes of a call. English and Hindi have rules of their own. */
export function notesWord(turn: string): "start" | "stop" | null {
  const around: Kinds = ["ok", "thanks", "hesitation", "yes", "of", "call"];
  const ends: Kinds = ["stop", "not", "no", "off"];
  if (reads(turn, [ends, ["record", "tape", "notes"]], [...around, ...TAKING, "no"])) return "stop";
  const begins = [[["record"]], [["take"], ["notes"]], [["tape"], ["call"]]] satisfies Kinds[][];
  return begins.some((has) => reads(turn, has, [...around, ...TAKING])) ? "start" : null;
}

/** A name has at most so many words. */
const NAME_WORDS = 3;
let opening: RegExp | null = null;

/**
 * Returns the name in an order that opens something and does no more: "steam" in "Öffne mal bitte Steam". `known` names are
 * tried first. English and Hindi have rules of their own.
 */
export function nameToOpen(turn: string, known: readonly string[] = []): string | null {
  const text = folded(turn);
  opening ??= new RegExp(
    Object.values(LANGUAGES)
      .flatMap((one) => ("open" in one ? `${one.open}|${one.start}`.split("|") : []))
      .map(folded)
      .join("|"),
    "u",
  );
  if (turn.length > MAX_LENGTH || !opening.test(text)) return null;

  const opens = (name: string) =>
    reads(turn, [["open", "start"]], ["ok", "thanks", "it", "to"], name);
  const shown = known.find((name) => text.includes(folded(name)) && opens(name));
  if (shown !== undefined) return shown;
  if (opens("")) return null; // "Öffne die Datei"
  // A foreign name stands out among Japanese and Chinese letters.
  const words = text.match(/[\p{Script=Latin}\p{N}]+|[\p{Script=Katakana}ー]+/gu) ?? [];
  for (let length = 1; length <= NAME_WORDS; length += 1) {
    for (let at = 0; at + length <= words.length; at += 1) {
      const name = words.slice(at, at + length).join(" ");
      if (opens(name)) return name;
    }
  }
  return null;
}

/** "Das Meeting ist vorbei", while notes are taken. */
export const endsCall = (turn: string): boolean => reads(turn, [["over"]], ["ok", "thanks", "yes"]);

// ---- Reading a turn

interface Vocabulary {
  readonly kinds: ReadonlyMap<string, ReadonlySet<Kind>>;
  /** In words, or in letters where there are no spaces. */
  readonly longest: number;
  readonly space: "" | " ";
  /** Divides a clause into words or letters. */
  readonly unitsOf: (clause: string) => string[];
  readonly endings: RegExp | null;
  readonly particles: ReadonlySet<string>;
}

/** What a phrase can mean. Empty if it is not known. */
type Piece = ReadonlySet<Kind>;
/** A turn in one language, clause by clause. */
type Reading = readonly (readonly Piece[])[];

const UNKNOWN: Piece = new Set();
const NAMED: Piece = new Set(["it"]);

/**
 * True if in one language the turn is made up of the kinds in `has` and `beside`, with at least one of each list in `has`.
 * `names` may be said, too.
 */
function reads(turn: string, has: readonly Kinds[], beside: Kinds, names = ""): boolean {
  const others = beside.filter((kind) => kind !== "no");
  // "Sí, para" stops, where "para" may also stand before a name.
  const settled: Kinds = [...has.flat(), ...others.filter((kind) => kind !== "to"), "around"];
  const allowed: Kinds = [...settled, ...others, "hesitation"];
  return readingsOf(turn, names).some((clauses) => {
    // A no beside something else is a clause of its own: "No, para", but not "no pares".
    const isOther = (said: readonly Piece[]) =>
      others.length === beside.length || !said.every(isAny(["no", "around"]));
    const pieces = clauses.filter(isOther).flat();
    return (
      pieces.every(isAny(allowed)) &&
      has.every((kinds) => pieces.some(isAny(kinds))) &&
      pieces.slice(-1).every(isAny(settled))
    );
  });
}

const isAny = (kinds: Kinds) => (piece: Piece) => kinds.some((kind) => piece.has(kind));

let vocabularies: readonly Vocabulary[] | null = null;
let latest: { turn: string; names: string; readings: readonly Reading[] } | null = null;

/** In each language. Kept for the next question about the same turn. */
function readingsOf(turn: string, names: string): readonly Reading[] {
  if (turn.length > MAX_LENGTH) return [];
  if (latest?.turn === turn && latest.names === names) return latest.readings;
  vocabularies ??= Object.values(LANGUAGES).map(vocabularyOf);
  const named = new Set(folded(names).split(" "));
  const clauses = turn.split(CLAUSE_END_RE).map(folded).filter(Boolean);
  const readings = vocabularies.map((vocabulary) =>
    clauses.map((clause) => piecesOf(clause, vocabulary, named)),
  );
  latest = { turn, names, readings };
  return readings;
}

/** "Schick es ab" is read as "schick ab es", if that tells more. */
function piecesOf(
  clause: string,
  vocabulary: Vocabulary,
  named: ReadonlySet<string>,
): readonly Piece[] {
  const units = vocabulary.unitsOf(clause);
  const read = divided(units, vocabulary, named);
  const joined = withWholeVerbs(units, vocabulary);
  const other = joined === units ? read : divided(joined, vocabulary, named);
  const { pieces } = other.cost < read.cost ? other : read;
  const isDone = (at: number) => pieces[at - 1]?.has("doing") && !pieces[at]?.has("doing");
  return pieces.map((piece, at) => (isDone(at) ? new Set([...piece, "doing"] as const) : piece));
}

interface Division {
  readonly cost: number;
  readonly pieces: readonly Piece[];
}

/** Finds the fewest phrases that make up the words: "alles klar" is not "klar", and "no pares" has no "no". */
function divided(
  units: readonly string[],
  { kinds, space, longest, endings }: Vocabulary,
  named: ReadonlySet<string>,
): Division {
  /** The best way to read what follows each place. An unknown word costs more than any other way. */
  const rest: Division[] = [];
  rest[units.length] = { cost: 0, pieces: [] };
  for (let at = units.length - 1; at >= 0; at -= 1) {
    for (let end = Math.min(at + longest, units.length); end > at; end -= 1) {
      const phrase = units.slice(at, end).join(space);
      const stem = endings ? phrase.replace(endings, "") : phrase;
      const known = named.has(phrase) ? NAMED : (kinds.get(phrase) ?? kinds.get(stem));
      const after = rest[end];
      if (!after || (!known && end > at + 1)) continue;
      const cost = after.cost + (known ? 1 : units.length);
      if (cost >= (rest[at]?.cost ?? Infinity)) continue;
      rest[at] = { cost, pieces: [known ?? UNKNOWN, ...after.pieces] };
    }
  }
  return rest[0] ?? { cost: 0, pieces: [] };
}

const wordsOf = (clause: string): string[] => clause.split(" ");

/** One spelling stands for all, in both scripts. */
const hindiWordsOf = (clause: string): string[] => clause.split(" ").map(saidKey);

/** "Adaに送って" holds one name and four letters. */
const lettersOf = (clause: string): string[] =>
  clause.match(/[\p{Script=Latin}\p{N}']+|[^ ]/gu) ?? [];

function withWholeVerbs(words: string[], { kinds, particles }: Vocabulary): string[] {
  for (const [end, particle] of words.entries()) {
    const verb = particles.has(particle)
      ? words.slice(0, end).findIndex((word) => kinds.has(`${word} ${particle}`))
      : -1;
    if (verb >= 0) return words.toSpliced(end, 1).toSpliced(verb + 1, 0, particle);
  }
  return words;
}

/** A longer phrase means these only where it is listed: "好了" may mean that it is enough, and "别做了" is a stop. */
const ALONE: ReadonlySet<Kind> = new Set(["yes", "no", "hesitation"]);

function vocabularyOf(language: SmallWords & Omit<Partial<Language>, "text">): Vocabulary {
  const { isUnspaced, endings, particles = "", text: _, ...fields } = language;
  const space = isUnspaced ? "" : " ";
  const unitsOf = language === hi ? hindiWordsOf : isUnspaced ? lettersOf : wordsOf;
  const kinds = new Map<string, Set<Kind>>();
  for (const [kind, phrases] of Object.entries(fields)) {
    for (const said of phrases.split("|").map(folded).filter(Boolean)) {
      const phrase = unitsOf(said).join(space);
      kinds.set(phrase, (kinds.get(phrase) ?? new Set()).add(kind as Kind));
    }
  }
  const phrases = [...kinds].toSorted(([one], [other]) => one.length - other.length);
  for (const [phrase, known] of phrases) {
    // "Bitte nicht" is a no, and still forbids what "nicht" forbids. "你好" greets, and "好" alone is no part of it.
    if (known.has("hangUp") || known.has("hesitation")) continue;
    const units = isUnspaced ? lettersOf(phrase) : wordsOf(phrase);
    for (let at = 1; at < units.length; at += 1) {
      const [head, tail] = [units.slice(0, at), units.slice(at)].map((part) =>
        kinds.get(part.join(space)),
      );
      const meant = [
        ...(head?.has("around") ? (tail ?? []) : []),
        ...(tail?.has("around") ? (head ?? []) : []),
      ];
      for (const kind of meant) if (!ALONE.has(kind)) known.add(kind);
    }
  }
  return {
    kinds,
    unitsOf,
    longest: Math.max(...phrases.map(([phrase]) => unitsOf(phrase).length)),
    space,
    endings: endings ? new RegExp(`(?<=^\\p{L}{3,})(?:${endings})$`, "u") : null,
    particles: new Set(particles.split("|")),
  };
}

/** In lower case, without accents and punctuation. "L'envoyer" is two words. */
export function folded(text: string): string {
  return withoutAccents(text.toLowerCase())
    .replaceAll("ß", "ss")
    .replace(/[‘’]/g, "'")
    .replace(/(?<!\p{L})(\p{L}{1,2})'/gu, "$1 ")
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();
}

/** The vowel signs of Hindi and Japanese stay. */
export const withoutAccents = (text: string): string =>
  text
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .normalize("NFC");
