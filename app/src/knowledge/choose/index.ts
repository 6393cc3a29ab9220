/**
 * NAME     choose: selects what goes with a question from the user's documents
 * PURPOSE  Every source is chosen from by the same rules: the knowledge folder, the project in use, a folder that the
 *          user named, and attached documents.
 * SCOPE    chooseDocuments, chooseAttached and chooseOpenings return a record; write.ts writes it for a prompt
 */
import { lookup, sectionFor } from "../catalog/index.ts";
import { distinctNames } from "../distinct-names.ts";
import { fairShares } from "../fair-shares.ts";
import {
  buildIndexAsync,
  type Chunk,
  findChunks,
  type SearchIndex,
  tokenize,
} from "../retrieval/index.ts";
import { asksForWhole, documentsNamed } from "./about.ts";
import type { Asked, AttachedDocument, Chosen, Documents, GivenDocument } from "./documents.ts";
import { WHOLE_DOCS } from "./openings.ts";
import { joined, lengthOf, type Range, spreadOver } from "./ranges.ts";

export { asksForFolder, asksForList } from "./about.ts";
export type { Asked, AttachedDocument, Chosen, Documents, GivenDocument } from "./documents.ts";
export { chooseOpenings, type Opened, WHOLE_DOCS } from "./openings.ts";
export { contentOf, isPartial, writeAttached, writeExcerpts } from "./write.ts";

/** Characters of the documents that a question is about as a whole, and of those that are attached to it. */
const WHOLE_CHARS = 60_000;
/** The same if the question names them, but is about something that they say. */
const NAMED_CHARS = 24_000;
/** The most that passages take of documents that the question doesn't name. Most questions find far less. */
const PASSAGES_BYTES = 30 * 1024;
/** A document of which no more than this would be left out is rather given whole. */
const SHORT_BYTES = 4096;
/** How many earlier questions still count. */
const EARLIER_MAX = 3;
/** The room of an attached document halves this many times at most. */
const ATTACHED_AGE_MAX = 4;

interface Query extends Required<Asked> {
  /** Report numbers and codes, also as they are said: "R B 1204". */
  readonly identifiers: readonly string[];
}

/** The paths of documents, each with how many questions ago it was asked about. */
type About = ReadonlyMap<string, number>;

interface Room {
  maxBytes?: number;
  /** The user works on these documents, so a question that names none of them may be about all. */
  inUse?: boolean;
}

export function chooseDocuments(
  documents: Documents,
  asked: Asked,
  { maxBytes = PASSAGES_BYTES, inUse = false }: Room = {},
): Chosen {
  const { words } = asked;
  if (!words.trim()) return toChosen(documents, new Map());
  if (inUse && fitWhole(documents)) return toChosen(documents, wholeOf(documents));
  const before = asked.before?.slice(0, EARLIER_MAX) ?? [];
  const about = new Map<string, number>();
  const tooMany = new Set<string>();
  for (const [age, question] of [words, ...before].entries()) {
    const named = subjectOf(documents, question);
    const isAll = inUse && age === 0 && named.length === 0 && meansAll(documents, words);
    for (const source of isAll ? documents.bodies.keys() : named) {
      if (about.size < WHOLE_DOCS) about.set(source, about.get(source) ?? age);
      else if (age === 0) tooMany.add(source);
    }
  }
  const identifiers = lookup(documents.catalog ?? null, words).map(({ id }) => id);
  const query = { words: [words, ...identifiers].join(" "), before, identifiers };
  // "Can I have a pet?" is still about the lease of the question before.
  const namedRoom = [...about.values()].includes(0) ? NAMED_CHARS : 2 * NAMED_CHARS;
  const room = asksForWhole(words) ? WHOLE_CHARS : namedRoom;
  const given = new Map([
    ...partsOf(documents, query, about, room),
    ...passages(documents, query, about, maxBytes),
  ]);
  const missing = [...tooMany].filter((source) => !given.has(source)).length;
  return { ...toChosen(documents, given), missing };
}

function fitWhole({ bodies }: Documents): boolean {
  const size = [...bodies.values()].reduce((sum, { length }) => sum + length, 0);
  return bodies.size <= WHOLE_DOCS && size <= WHOLE_CHARS;
}

function wholeOf({ bodies }: Documents): Map<string, Range[]> {
  return new Map(Array.from(bodies, ([name, { length }]) => [name, [{ start: 0, end: length }]]));
}

/** "Summarise the document" means a project's only one, and "What does it cost?" shares no word with an offer. */
function meansAll({ bodies, index }: Documents, words: string): boolean {
  return bodies.size === 1 || asksForWhole(words) || !bearsOn(index, words, () => true);
}

/** Every attached document is asked about. */
export async function chooseAttached(
  attached: readonly AttachedDocument[],
  { words, before = [] }: Asked,
): Promise<Chosen> {
  const names = distinctNames(attached.map(({ name }) => name));
  const docs = attached.map(({ text }, at) => ({ rel: names[at] ?? "", text }));
  const index = await buildIndexAsync(docs);
  const documents = { index, bodies: new Map(docs.map(({ rel, text }) => [rel, text])) };
  const about = new Map<string, number>();
  for (const [at, { askedBefore }] of attached.entries()) {
    const name = names[at] ?? "";
    const isSubject = bearsOn(index, words, (source) => source === name);
    about.set(name, Math.min(askedBefore, isSubject ? 1 : ATTACHED_AGE_MAX));
  }
  const query = { words, before, identifiers: [] };
  return toChosen(documents, partsOf(documents, query, about, WHOLE_CHARS));
}

/** Returns the documents that a question names, or whose identifiers it contains. */
function subjectOf({ catalog, index }: Documents, words: string): string[] {
  const owners = lookup(catalog ?? null, words).flatMap(({ owner }) => owner ?? []);
  return [...owners, ...documentsNamed(index, words)];
}

/** Documents of the same age share the room. It halves with each question since. */
function partsOf(
  documents: Documents,
  query: Query,
  about: About,
  room: number,
): Map<string, Range[]> {
  const given = new Map<string, Range[]>();
  for (const age of [...new Set(about.values())].sort((a, b) => a - b)) {
    const sources = [...about.keys()].filter((source) => about.get(source) === age);
    const sizes = sources.map((source) => documents.bodies.get(source)?.length ?? 0);
    const shares = fairShares(sizes, Math.floor(room / 2 ** age));
    for (const [at, source] of sources.entries())
      given.set(source, fitting(documents, query, source, shares[at] ?? 0));
  }
  return given;
}

/** Returns the whole document if it fits, else what bears on the question and parts from everywhere in it. */
function fitting({ bodies, index }: Documents, query: Query, source: string, room: number) {
  const { words, before, identifiers } = query;
  const text = bodies.get(source) ?? "";
  if (text.length <= room) return [{ start: 0, end: text.length }];
  if (asksForWhole(words)) return spreadOver(text, room);
  const among = (one: string): boolean => one === source;
  // The answer may use other words than the question, so a quarter of the room is for the rest.
  const chunks = findChunks(index, words, { before, maxBytes: (room * 3) / 4, among });
  const relevant: Range[] = [];
  let left = room;
  for (const range of [
    ...identifiers.flatMap((id) => sectionFor(text, id) ?? []),
    ...chunks.map(toRange),
  ]) {
    if (lengthOf([range]) > left) continue;
    left -= lengthOf([range]);
    relevant.push(range);
  }
  return joined(text, [...relevant, ...spreadOver(text, left)]);
}

/** What other documents say about the question. The best of them are given whole if they are short. */
function passages(
  { index, bodies, priority }: Documents,
  { words, before }: Query,
  about: About,
  maxBytes: number,
): Map<string, Range[]> {
  const among = (source: string): boolean => !about.has(source);
  // "When?" is answered from what the questions before it were about.
  const age = [words, ...before].findIndex((one) => bearsOn(index, one, among));
  const found = new Map<string, Range[]>();
  if (age < 0) return found;
  const limit = maxBytes / 3 ** age;
  for (const chunk of findChunks(index, words, { before, priority, maxBytes: limit, among })) {
    const { source, title } = chunk;
    const text = bodies.get(source) ?? "";
    const firstLine = title ? [{ start: 0, end: text.indexOf(title) + title.length }] : [];
    found.set(source, joined(text, [...firstLine, ...(found.get(source) ?? []), toRange(chunk)]));
  }
  const sizes = new Map(
    Array.from(found, ([source, ranges]) => [source, bytesOf(bodies.get(source), ranges)]),
  );
  const used = [...sizes.values()].reduce((sum, size) => sum + size, 0);
  let left = Math.min(limit - used, limit / 5);
  for (const [source, size] of sizes) {
    const whole = [{ start: 0, end: bodies.get(source)?.length ?? 0 }];
    const missing = bytesOf(bodies.get(source), whole) - size;
    if (missing > Math.min(SHORT_BYTES, left)) continue;
    left -= missing;
    found.set(source, whole);
  }
  return found;
}

function bytesOf(text = "", ranges: readonly Range[]): number {
  return Buffer.byteLength(ranges.map(({ start, end }) => text.slice(start, end)).join(""));
}

/** Whether one of these documents contains a word of the question. */
function bearsOn(
  { chunks, postings }: SearchIndex,
  words: string,
  among: (source: string) => boolean,
): boolean {
  return tokenize(words).some((term) =>
    postings.get(term)?.some((id, at) => at % 2 === 0 && among(chunks[id]?.source ?? "")),
  );
}

function toRange({ start, text }: Chunk): Range {
  return { start, end: start + text.length };
}

function toChosen({ bodies }: Documents, given: ReadonlyMap<string, readonly Range[]>): Chosen {
  return {
    documents: Array.from(given, ([name, ranges]): GivenDocument => {
      const text = bodies.get(name) ?? "";
      const parts = ranges.map(({ start, end }) => ({ start, text: text.slice(start, end) }));
      return { name, length: text.trimEnd().length, parts };
    }),
    others: [...bodies.keys()].filter((name) => !given.has(name)),
  };
}
