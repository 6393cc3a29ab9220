/**
 * NAME     excerpts: what of a folder goes with a question
 * PURPOSE  A small folder is sent whole, a large one as the passages that answer, and the reply can say what was left out.
 * SCOPE    excerptsFor, documentsFor, inOrder, readRecord. Data only; the gateway writes the words around it.
 */
import { isRecord, toText } from "#main/shared/values.ts";
import { fairShares } from "../fair-shares.ts";
import { capUtf8 } from "../ingest/plain-text.ts";
import {
  namedDocs,
  type PathPattern,
  search,
  type SearchIndex,
  type SourceDoc,
} from "../retrieval/index.ts";

/** A folder that has been read. */
export interface FolderSource {
  readonly index: SearchIndex;
  /** In the order of their paths. */
  readonly heads: readonly FolderDoc[];
  readonly priority: readonly PathPattern[];
  /** The size of all text. */
  readonly bytes: number;
  readonly skipped: SkippedFiles;
  readonly noTextLayer: number;
  readonly needsTool: number;
  readonly extractFailed: number;
  readonly locked: number;
  readonly notLocal: number;
  /** A limit cut the folder short. */
  readonly overLimit: boolean;
}

export interface FolderDoc extends SourceDoc {
  /** The document is longer than its text here. */
  readonly cut: boolean;
}

export interface SkippedFiles {
  readonly unsupported: number;
  readonly unsupportedNames: readonly string[];
  readonly large: number;
  readonly largeNames: readonly string[];
  readonly binary: number;
  readonly secret: number;
  readonly imagesNoTool: number;
}

export interface ReadRecord {
  readonly read: readonly string[];
  readonly skipped: SkippedFiles &
    Pick<FolderSource, "noTextLayer" | "needsTool" | "extractFailed" | "overLimit">;
}

export interface FolderDocuments {
  /** "opening": the beginning of each document. "passages": what bears on the question. */
  readonly mode: "whole" | "opening" | "passages";
  readonly documents: readonly { readonly source: string; readonly content: string }[];
  /** Documents that are only named. */
  readonly unread: readonly string[];
  /** How many of the documents are cut. */
  readonly shortened: number;
  readonly sources: readonly string[];
  readonly bytes: number;
}

export interface FolderExcerpts extends FolderDocuments, ReadRecord {
  /** The limit that cut the documents; 0 for passages. */
  readonly budgetKb: number;
}

/** The most text that goes with one question, and the most documents that are sent whole. */
export const WHOLE_BYTES = 96 * 1024;
const WHOLE_DOCS = 40;
const EXCERPT_BYTES = 24 * 1024;
/** An opening shorter than this says little, so fewer documents are opened. */
const MIN_SHARE_BYTES = 1000;
const NAMES_MAX = 100;

/** The question is about the folder as a whole, so single passages would mislead. */
const WHOLE_RE = new RegExp(
  [
    "summar(?:y|i[sz]e)",
    "sum (?:up|of)",
    "overview",
    "total",
    "altogether",
    "add (?:up|them|it)",
    "compare",
    "everything",
    "(?:all|each|every|list|how many|which|what)(?: of)?(?: the| my)? (?:files?|documents?|pdfs?|papers?|ones?|them)",
    "what(?:'s| is| are)(?: all)? in (?:it|here|there|(?:\\S+ ){1,5}?(?:folder|downloads|documents))(?! (?:about|on|for)\\b)",
  ]
    .map((words) => `\\b${words}\\b`)
    .join("|"),
  "i",
);

export function excerptsFor(
  source: FolderSource,
  question: string,
  { maxBytes = EXCERPT_BYTES, whole = false }: { maxBytes?: number; whole?: boolean } = {},
): FolderExcerpts {
  const { heads, priority, bytes } = source;
  const record = readRecord(source);
  const themselves = (): FolderExcerpts => ({
    ...documentsFor(heads, priority, WHOLE_BYTES),
    ...record,
    budgetKb: Math.round(WHOLE_BYTES / 1024),
  });
  const fits = heads.length <= WHOLE_DOCS && bytes <= WHOLE_BYTES && heads.every(({ cut }) => !cut);
  if (heads.length > 0 && (fits || whole || wantsWhole(question))) return themselves();

  const limit = Math.max(1, Math.min(maxBytes, EXCERPT_BYTES));
  const found = search(source.index, question, { priority, maxBytes: limit });
  let left = limit;
  const named = namedDocs(source.index, question, found.sources).filter(({ text }) => {
    const size = Buffer.byteLength(text);
    if (size > left) return false;
    left -= size;
    return true;
  });
  const rest =
    named.length > 0 ? search(source.index, question, { priority, maxBytes: left }) : found;
  const passages = [...named, ...rest.passages];
  if (passages.length === 0 && heads.length > 0) return themselves();
  return {
    mode: "passages",
    documents: passages.map(({ source: rel, text }) => ({ source: rel, content: text })),
    unread: [],
    shortened: 0,
    sources: [...new Set(passages.map(({ source: rel }) => rel))],
    bytes: limit - left + rest.bytes,
    budgetKb: 0,
    ...record,
  };
}

/**
 * The same documents for a task in an app, which has far less room. Long lines are broken, because the task's prompt cuts
 * them.
 */
export function taskPassages(
  documents: readonly unknown[],
  { maxBytes, lineChars }: { maxBytes: number; lineChars: number },
): { file: string; text: string }[] {
  const heads = documents.filter(isRecord).map(({ source, content }) => ({
    rel: toText(source),
    text: toText(content),
    cut: false,
  }));
  // Chinese and Japanese have no spaces to break at.
  const longLine = new RegExp(`(.{1,${lineChars}})(?:\\s|$)|(.{${lineChars}})`, "gu");
  return documentsFor(heads, [], maxBytes).documents.map(({ source, content }) => ({
    file: source,
    text: content.replace(longLine, "$1$2\n"),
  }));
}

/** The documents that the folder's own list names first come first. */
export function inOrder<Doc extends SourceDoc>(
  heads: readonly Doc[],
  priority: readonly PathPattern[],
): Doc[] {
  const rankOf = ({ rel }: Doc): number => {
    const rank = priority.findIndex((pattern) => matches(pattern, rel));
    return rank < 0 ? priority.length : rank;
  };
  return heads
    .map((doc) => ({ doc, rank: rankOf(doc) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ doc }) => doc);
}

/** The documents themselves: whole if they fit into `cap` bytes, else as openings that share it. */
export function documentsFor(
  heads: readonly FolderDoc[],
  priority: readonly PathPattern[],
  cap: number,
): FolderDocuments {
  const ordered = inOrder(heads, priority).map((doc) => ({
    ...doc,
    size: Buffer.byteLength(doc.text),
  }));
  const total = ordered.reduce((sum, { size }) => sum + size, 0);
  const isWhole = total <= cap && ordered.length <= WHOLE_DOCS && ordered.every(({ cut }) => !cut);
  const room = isWhole ? ordered.length : Math.max(1, Math.floor(cap / MIN_SHARE_BYTES));
  const given = ordered.slice(0, room);

  const shares = fairShares(
    given.map(({ size }) => size),
    cap,
  );
  const opened = given.map((doc, at) => {
    const head = headOf(doc.text, shares[at] ?? 0);
    return { doc, content: head.trim(), isShort: doc.cut || head.length < doc.text.length };
  });
  return {
    mode: isWhole ? "whole" : "opening",
    documents: opened.map(({ doc, content }) => ({ source: doc.rel, content })),
    unread: names(ordered.slice(room).map(({ rel }) => rel)),
    shortened: opened.filter(({ isShort }) => isShort).length,
    sources: given.map(({ rel }) => rel),
    bytes: opened.reduce((sum, { content }) => sum + Buffer.byteLength(content), 0),
  };
}

export function readRecord(source: FolderSource): ReadRecord {
  const { skipped, noTextLayer, needsTool, extractFailed, overLimit } = source;
  return {
    read: names(source.heads.map(({ rel }) => rel)),
    skipped: {
      ...skipped,
      unsupportedNames: names(skipped.unsupportedNames),
      largeNames: names(skipped.largeNames),
      noTextLayer,
      needsTool,
      extractFailed,
      overLimit,
    },
  };
}

function wantsWhole(question: string): boolean {
  return WHOLE_RE.test(question.replace(/’/g, "'"));
}

function matches(pattern: PathPattern, rel: string): boolean {
  try {
    return pattern.test(rel);
  } catch {
    return false;
  }
}

/** Ends between words where that costs little. */
function headOf(text: string, maxBytes: number): string {
  const head = capUtf8(text, maxBytes);
  if (head.length === text.length) return head;
  const end = Math.max(head.lastIndexOf(" "), head.lastIndexOf("\n"));
  return end > head.length * 0.9 ? head.slice(0, end) : head;
}

function names(list: readonly string[]): readonly string[] {
  const more = list.length - NAMES_MAX;
  return more > 0 ? [...list.slice(0, NAMES_MAX), `and ${more} more`] : list;
}
