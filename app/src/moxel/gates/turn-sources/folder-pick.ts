/**
 * NAME     folder-pick: reads an answer to "Which one?"
 * PURPOSE  "The newer one" picks a folder. "Email Acme" is a new request, though it names one.
 * SCOPE    pickFolder, parentWords, parentName, yearsSaid; pure
 */
import { foldWords } from "#main/shared/said-words/plain-turn.ts";

export interface FolderCandidate {
  readonly name: string;
  readonly where: "knowledge" | "desktop" | "documents" | "downloads" | "pointed";
  readonly path: string;
  readonly mtimeMs?: number;
}

const list = (words: string): string[] => words.trim().split(/\s+/);

const PLACE_WORDS = new Set(list("desktop document documents download downloads knowledge"));
const PLACE_RE: Record<FolderCandidate["where"], RegExp> = {
  knowledge: /\bknowledge\b/,
  desktop: /\bdesktop\b/,
  documents: /\bdocuments?\b/,
  downloads: /\bdownloads?\b/,
  pointed: /\bfront\b/,
};
const PICK_FILLER = new Set(
  list(
    "the a my our that this one ones folder in on from inside under of for it's is please i mean",
  ),
);
const PICK_LEAD_RE =
  /^(?:(?:um|uh|oh|ok|okay|yes|yeah|no|well|so|just|actually|moxel|i mean|i meant|i think|i want|it's|use|take|try|go with|let's (?:do|use|go with)) )+/;
const PICK_TAIL_RE = /(?: (?:please|thanks|thank you|i think|i guess|then))+$/;
const POSSESSIVE_RE =
  /(?<![\p{L}\p{N}])(?!(?:let|it|that|what|there|here|he|she|who|how|where|when)'s\b)(?!(?<=\b(?:this|last) )year's)([\p{L}\p{N}]+)'s\b/gu;
const RULED_OUT_RE =
  /\bnot (?:(?:in|on|from) )?(?:(?:the|my|that) )?(?:\S+ ){1,3}?(?:ones?|folder)\b/g;
const COMMAND_RE =
  /^(?:call|ring|text|message|e ?mail|mail|send|open|close|play|pause|stop|show|tell|write|reply|search|find|remind|set|turn|make|create|add|book|delete|move|cancel|mute|unmute)\b/;

const PLACES_IN_LIST = [
  "first 1st one",
  "second 2nd two",
  "third 3rd three",
  "fourth 4th four",
  "fifth 5th five",
].map(list);
const ORDINAL = "first|second|third|fourth|fifth|1st|2nd|3rd|4th|5th|last";
const ORDINAL_FIRST_RE = new RegExp(
  `^(?:the )?(?:number )?(${ORDINAL}) (?:one|folder)\\b ?(?:(?:and|then|so|but) )*(.*)$`,
);
const ORDINAL_WHOLE_RE = new RegExp(
  `^(?:the )?(?:number )?(${ORDINAL}|one|two|three|four|five)(?: one| folder)?(?: (?:that )?you (?:said|mentioned|listed|named|read out|gave))?$`,
);
const AGE_RE =
  /^(?:the )?(?:(newer|newest|latest|(?:most|more) recent)|older|oldest)(?: one| folder)?$/;
const YEAR_RE =
  /^(?:the )?(?:(later(?: year)?|this year(?:'s)?)|earlier(?: year)?|last year(?:'s)?)(?: one| folder)?$/;
const ORDINAL_FIRST_MAX_WORDS = 14;
const PICK_MAX_WORDS = 8;

const UNITS = list("one two three four five six seven eight nine");
const TEENS = list(
  "ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen",
);
const TENS = list("twenty thirty forty fifty sixty seventy eighty ninety");

/** "twenty twenty six" becomes 2026 and "twenty five" 25. Smaller numbers stay words. */
export function yearsSaid(text: string): string {
  const words = text.split(" ");
  const read: (string | number)[] = [];
  for (let at = 0; at < words.length; at++) {
    const word = words[at] ?? "";
    if (TENS.includes(word)) {
      const unit = UNITS.indexOf(words[at + 1] ?? "") + 1;
      read.push(20 + TENS.indexOf(word) * 10 + unit);
      if (unit) at++;
    } else read.push(TEENS.includes(word) ? 10 + TEENS.indexOf(word) : word);
  }
  const written: (string | number)[] = [];
  for (let at = 0; at < read.length; at++) {
    const [item = "", next] = [read[at], read[at + 1]];
    if ((item === 19 || item === 20) && typeof next === "number") {
      written.push(item * 100 + next);
      at++;
    } else written.push(typeof item === "number" ? (TEENS[item - 10] ?? item) : item);
  }
  return written.join(" ");
}

function fold(words: string): string {
  return foldWords(words).replace(POSSESSIVE_RE, "$1");
}

/** The name of the folder that the candidate is in; empty when that is one of the places. */
export function parentName({ path }: FolderCandidate): string {
  const isWindowsPath = /^(?:[a-z]:|\\\\)/i.test(path);
  const parts = path.split(isWindowsPath ? /[\\/]/ : "/").filter(Boolean);
  const parent = parts.slice(isWindowsPath ? 1 : 0).at(-2) ?? "";
  return parent === "." || PLACE_WORDS.has(fold(parent)) ? "" : parent;
}

export function parentWords(candidate: FolderCandidate): string {
  return fold(parentName(candidate));
}

/** Returns null when the words are no answer to the question, and so a new turn. */
export function pickFolder<Folder extends FolderCandidate>(
  offered: readonly Folder[],
  words: string,
): Folder | null {
  const candidates = offered.filter(({ name }) => name);
  const text = yearsSaid(foldWords(fold(words).replace(RULED_OUT_RE, " ")))
    .replace(PICK_LEAD_RE, "")
    .replace(PICK_TAIL_RE, "");
  if (!candidates.length || !text) return null;
  const count = list(text).length;

  const [, leading, rest = ""] = ORDINAL_FIRST_RE.exec(text) ?? [];
  if (leading && count <= ORDINAL_FIRST_MAX_WORDS && !COMMAND_RE.test(rest)) {
    return atOrdinal(candidates, leading);
  }
  if (count > PICK_MAX_WORDS) return null;
  const ordinal = ORDINAL_WHOLE_RE.exec(text)?.[1];
  if (ordinal) return atOrdinal(candidates, ordinal);

  const age = AGE_RE.exec(text);
  if (age) return extreme(candidates, ({ mtimeMs = 0 }) => mtimeMs, !!age[1]);
  const year = YEAR_RE.exec(text);
  const years = new Set(candidates.map(yearOf));
  if (year && !years.has(0) && years.size === candidates.length) {
    return extreme(candidates, yearOf, !!year[1]);
  }
  return COMMAND_RE.test(text) ? null : pickByWords(candidates, text);
}

function atOrdinal<Folder>(candidates: readonly Folder[], word: string): Folder | null {
  const index = word === "last" ? -1 : PLACES_IN_LIST.findIndex((forms) => forms.includes(word));
  return candidates.at(index) ?? null;
}

function extreme<Folder>(
  candidates: readonly Folder[],
  measure: (candidate: Folder) => number,
  highest: boolean,
): Folder | null {
  return candidates.toSorted((a, b) => measure(b) - measure(a)).at(highest ? 0 : -1) ?? null;
}

function yearOf(candidate: FolderCandidate): number {
  const words = `${fold(candidate.name)} ${parentWords(candidate)}`;
  return Number(/\b(?:19|20)\d\d\b/.exec(words)?.[0] ?? 0);
}

function pickByWords<Folder extends FolderCandidate>(
  candidates: readonly Folder[],
  text: string,
): Folder | null {
  const said = list(text);
  const isSaid = (phrase: string): boolean => !!phrase && ` ${text} `.includes(` ${phrase} `);
  const rows = candidates.map((folder) => ({
    folder,
    name: fold(folder.name),
    parent: parentWords(folder),
  }));
  const nameWords = new Set(rows.flatMap(({ name }) => list(name)));
  /** A sentence that only mentions a folder leaves the rest of itself over. */
  const accept = (folder: Folder, used: readonly string[]): Folder | null => {
    const left = said.filter(
      (it) => !PICK_FILLER.has(it) && !nameWords.has(it) && !used.includes(it),
    );
    return left.length <= 1 ? folder : null;
  };

  const [longest, next] = rows
    .filter(({ name }) => isSaid(name))
    .toSorted((a, b) => b.name.length - a.name.length);
  const isClear = longest && longest.name.length > (next?.name.length ?? 0);
  if (isClear && accept(longest.folder, [])) return longest.folder;

  const byParent = only(rows.filter(({ parent }) => isSaid(parent)));
  if (byParent) return accept(byParent.folder, list(byParent.parent));
  const byPlace = only(candidates.filter(({ where }) => PLACE_RE[where].test(text)));
  if (byPlace)
    return accept(
      byPlace,
      said.filter((word) => PLACE_RE[byPlace.where].test(word)),
    );

  const ownerOf = (word: string) =>
    only(rows.filter(({ name, parent }) => list(`${name} ${parent}`).includes(word)));
  const telling = said.filter(ownerOf);
  const winner = only([...new Set(telling.map(ownerOf))]);
  return winner ? accept(winner.folder, telling) : null;
}

function only<Item>(items: readonly Item[]): Item | undefined {
  return items.length === 1 ? items[0] : undefined;
}
