/**
 * NAME     catalog: which document a named thing belongs to, and which documents there are
 * PURPOSE  During a meeting an identifier leads to its document at once, without a search.
 * SCOPE    Exports buildCatalog, buildCatalogAsync, lookup, sectionFor and overview. Built once for each load.
 */
import { createBreather } from "../breather.ts";
import type { SourceDoc } from "../retrieval/index.ts";
import { extractIdentifiers, identifierCounts, isKey, nameKeys, normId } from "./identifiers.ts";
import { card, classify, type DocKind, headings, titleOf } from "./structure.ts";

export { type Section, sectionFor } from "./section.ts";

export interface DocRecord {
  readonly rel: string;
  readonly title: string;
  readonly kind: DocKind;
  readonly headings: readonly string[];
  readonly identifiers: readonly string[];
  readonly bytes: number;
  /** Describes the document in one line. */
  readonly card: string;
}

export interface IdentifierEntry {
  /** The documents that mention the identifier or are named for it. */
  readonly docs: readonly string[];
  /** The document that mentions it most; null if none clearly does. */
  readonly owner: string | null;
  readonly display: string;
}

export interface Catalog {
  readonly docs: readonly DocRecord[];
  readonly byId: ReadonlyMap<string, IdentifierEntry>;
  readonly ids: readonly string[];
}

export interface LookupHit extends IdentifierEntry {
  readonly id: string;
}

/** A file named for an identifier owns it, unless another mentions it this often. */
const NAME_WEIGHT = 10;
const OWNER_MIN_MENTIONS = 3;
const MAX_LISTED = 24;
export const DOC_KINDS: readonly DocKind[] = ["procedure", "reference", "log", "notes"];

const UNDERSCORED = /\b([a-z][a-z0-9]{0,40}(?:_[a-z0-9]{1,40}){1,6})(\.[a-z0-9]{1,8})?\b/gi;
/** "R B 12 oh four" is not understood, but "RB 1204" and "RB-1204" are. */
const SPOKEN = /\b([a-z]{2,6})[\s.-]{1,4}(\d{2,6})\b/gi;
const SPELLED = /\b([a-z](?:[\s.]{1,3}[a-z]){1,9})\b(?:[\s.-]{0,4}(\d{2,6})\b)?/gi;
const MIN_SPELLED_LETTERS = 6;

export function buildCatalog(docs: readonly SourceDoc[] = []): Catalog {
  const run = catalogSteps(docs);
  for (;;) {
    const step = run.next();
    if (step.done) return step.value;
  }
}

export async function buildCatalogAsync(docs: readonly SourceDoc[]): Promise<Catalog> {
  const breathe = createBreather();
  const run = catalogSteps(docs);
  for (;;) {
    const step = run.next();
    if (step.done) return step.value;
    await breathe();
  }
}

function* catalogSteps(docs: readonly SourceDoc[]): Generator<void, Catalog> {
  const records: DocRecord[] = [];
  const entries = new Map<string, { display: string; mentions: Map<string, number> }>();
  for (const { rel, text } of docs) {
    const counts = yield* identifierCounts(text);
    yield;
    const lines = text.split("\n");
    const found = headings(lines);
    const titles = found.map((heading) => heading.text);
    const identifiers = Array.from(counts.values(), ({ display }) => display);
    const title = titleOf(rel, found);
    yield;
    records.push({
      rel,
      title,
      kind: classify(lines),
      headings: titles,
      identifiers,
      bytes: Buffer.byteLength(text),
      card: card(title, titles, identifiers),
    });
    for (const key of nameKeys(rel)) {
      const known = counts.get(key);
      if (known) known.count += NAME_WEIGHT;
      else counts.set(key, { count: NAME_WEIGHT, display: key });
    }
    for (const [key, { count, display }] of counts) {
      const entry = entries.get(key) ?? { display, mentions: new Map() };
      entry.mentions.set(rel, count);
      entries.set(key, entry);
    }
    yield;
  }
  const byId = new Map<string, IdentifierEntry>();
  for (const [key, { display, mentions }] of entries) {
    byId.set(key, { docs: [...mentions.keys()], owner: ownerOf(mentions), display });
  }
  return { docs: records, byId, ids: [...byId.keys()] };
}

function ownerOf(mentions: ReadonlyMap<string, number>): string | null {
  const most = Math.max(...mentions.values());
  const [owner, other] = [...mentions].filter(([, count]) => count === most);
  return owner && !other && most >= OWNER_MIN_MENTIONS ? owner[0] : null;
}

/** Finds the catalogue's identifiers in a text, also as they are said aloud. */
export function lookup(catalog: Catalog | null, text: string): LookupHit[] {
  const hits = new Map<string, LookupHit>();
  if (!catalog || !text) return [];
  for (const id of extractIdentifiers(text)) offer(id);
  for (const [whole, stem = ""] of text.matchAll(UNDERSCORED)) offer(whole, stem);
  for (const [, letters = "", digits = ""] of text.matchAll(SPOKEN)) offerCode(letters, digits);
  for (const [, spelled = "", digits] of text.matchAll(SPELLED)) {
    const letters = spelled.replace(/[\s.]/g, "");
    if (digits) offerCode(letters, digits);
    else if (letters.length >= MIN_SPELLED_LETTERS) offer(letters);
  }
  return [...hits.values()];

  function offerCode(letters: string, digits: string): void {
    offer(letters + digits, `${letters}-${digits}`);
  }

  function offer(...candidates: readonly string[]): void {
    for (const id of candidates.map(normId)) {
      const entry = isKey(id) ? catalog?.byId.get(id) : undefined;
      if (entry && !hits.has(id)) hits.set(id, { id, ...entry });
    }
  }
}

/** Lists the documents for a prompt, so that a model can say which one covers a subject. */
export function overview(catalog: Catalog | null, maxDocs = MAX_LISTED): string {
  const docs = catalog?.docs ?? [];
  if (docs.length === 0) return "";
  const byKind = DOC_KINDS.flatMap((kind) => docs.filter((doc) => doc.kind === kind));
  const lines = byKind.slice(0, maxDocs).map((doc) => `- [${doc.kind}] ${doc.card}`);
  const more = docs.length - lines.length;
  if (more > 0) lines.push(`- …and ${more} more document${more > 1 ? "s" : ""}`);
  return ["Documents available to me:", ...lines].join("\n");
}
