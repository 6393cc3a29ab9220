/**
 * NAME     excerpts: the data of a folder that the user named, for one question
 * PURPOSE  A small folder is sent whole, a large one as the passages that answer, and the reply can say what was left out.
 * SCOPE    excerptsFor, documentsFor, taskPassages, readRecord. The gateway writes the words around the data.
 */
import { isRecord, toText } from "#main/shared/values.ts";
import {
  asksForFolder,
  chooseDocuments,
  chooseOpenings,
  type Chosen,
  contentOf,
  isPartial,
  WHOLE_DOCS,
} from "../choose/index.ts";
import type { PathPattern, SearchIndex, SourceDoc } from "../retrieval/index.ts";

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

/** The most text that goes with one question. */
export const WHOLE_BYTES = 96 * 1024;
const EXCERPT_BYTES = 24 * 1024;
const NAMES_MAX = 100;

export function excerptsFor(
  source: FolderSource,
  question: string,
  { whole = false }: { whole?: boolean } = {},
): FolderExcerpts {
  const { heads, priority, bytes, index } = source;
  const record = readRecord(source);
  const themselves = (): FolderExcerpts => ({
    ...documentsFor(heads, priority, WHOLE_BYTES),
    ...record,
    budgetKb: Math.round(WHOLE_BYTES / 1024),
  });
  const fits = bytes <= WHOLE_BYTES && isWhole(heads);
  if (heads.length > 0 && (fits || whole || asksForFolder(question))) return themselves();

  const bodies = new Map(heads.map(({ rel, text }) => [rel, text]));
  const asked = { words: question };
  const chosen = chooseDocuments({ index, bodies, priority }, asked, { maxBytes: EXCERPT_BYTES });
  if (chosen.documents.length === 0 && heads.length > 0) return themselves();
  return { mode: "passages", ...toData(chosen), unread: [], shortened: 0, budgetKb: 0, ...record };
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

/** The documents themselves: whole if they fit into `cap` bytes, else as openings that share it. */
export function documentsFor(
  heads: readonly FolderDoc[],
  priority: readonly PathPattern[],
  cap: number,
): FolderDocuments {
  const chosen = chooseOpenings(heads, cap, priority);
  const shortened = chosen.documents.filter(isPartial).length;
  const isComplete = shortened === 0 && chosen.others.length === 0;
  return {
    mode: isComplete && isWhole(heads) ? "whole" : "opening",
    ...toData(chosen),
    unread: names(chosen.others),
    shortened,
  };
}

const isWhole = (heads: readonly FolderDoc[]): boolean =>
  heads.length <= WHOLE_DOCS && heads.every(({ cut }) => !cut);

function toData({ documents }: Chosen) {
  const data = documents.map((one) => ({ source: one.name, content: contentOf(one) }));
  return {
    documents: data,
    sources: documents.map(({ name }) => name),
    bytes: data.reduce((sum, { content }) => sum + Buffer.byteLength(content), 0),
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

function names(list: readonly string[]): readonly string[] {
  const more = list.length - NAMES_MAX;
  return more > 0 ? [...list.slice(0, NAMES_MAX), `and ${more} more`] : list;
}
