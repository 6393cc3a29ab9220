/**
 * NAME     documents: what is chosen from, and what was chosen
 * PURPOSE  A prompt names every document that it quotes, and says where text is left out.
 * SCOPE    Types only; for the choice and its callers.
 */
import type { Catalog } from "../catalog/index.ts";
import type { PathPattern, SearchIndex } from "../retrieval/index.ts";

/** A document that the user attached to a question. */
export interface AttachedDocument {
  readonly id: string;
  /** The file's name, or the page's address. */
  readonly name: string;
  /** As it was read, with its lines. */
  readonly text: string;
  /** How many questions it went along with before this one. */
  readonly askedBefore: number;
}

/** Documents that are searched together. */
export interface Documents {
  readonly index: SearchIndex;
  /** The text of every document, by its path. */
  readonly bodies: ReadonlyMap<string, string>;
  readonly priority?: readonly PathPattern[];
  readonly catalog?: Catalog;
}

export interface Asked {
  readonly words: string;
  /** The questions before it, the latest first. */
  readonly before?: readonly string[];
}

/** A record of what goes with a question. */
export interface Chosen {
  /** The ones that matter most come first. */
  readonly documents: readonly GivenDocument[];
  /** The names of those that are left out. */
  readonly others: readonly string[];
  /** How many of them the question is about. */
  readonly missing?: number;
}

export interface GivenDocument {
  readonly name: string;
  /** In characters. */
  readonly length: number;
  /** In order, with text left out between them. */
  readonly parts: readonly Part[];
}

export interface Part {
  /** Where it begins in the document. */
  readonly start: number;
  readonly text: string;
}
