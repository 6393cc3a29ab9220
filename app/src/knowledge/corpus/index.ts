/**
 * NAME     corpus: everything that Moxel knows from the user's knowledge folder
 * PURPOSE  Built whole by one load, so that a question never meets half of a folder.
 * SCOPE    Exports loadCorpus and corpusHash.
 */
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { createBreather } from "../breather.ts";
import { buildCatalogAsync, type Catalog } from "../catalog/index.ts";
import {
  type FolderLimits,
  type FolderRead,
  type ReadCounts,
  readDocs,
} from "../folder-read/index.ts";
import { cacheDir, read as readCache, write as writeCache } from "../index-cache.ts";
import {
  buildIndexAsync,
  type PathPattern,
  type SearchIndex,
  type SourceDoc,
} from "../retrieval/index.ts";
import { assemble, type CoreBudget, type CoreText } from "./core-text.ts";
import { extractTerms } from "./terms.ts";

export interface KnowledgeCorpus extends CoreText, Readonly<ReadCounts> {
  readonly dir: string;
  /** Names exactly this set of documents. */
  readonly hash: string;
  /** Over every document, for `search`. */
  readonly index: SearchIndex;
  readonly catalog: Catalog;
  /** The text of every document, by its path. */
  readonly bodies: ReadonlyMap<string, string>;
  /** What `search` ranks higher. */
  readonly priority: readonly PathPattern[];
  readonly corpusFiles: number;
  readonly corpusBytes: number;
  /** Every file in the folder, read or not. */
  readonly filesSeen: number;
  /** Names and acronyms of the documents, the most frequent first. */
  readonly terms: readonly string[];
}

export interface LoadOptions extends CoreBudget {
  limits?: FolderLimits;
  /** Neither reads nor writes the index cache. */
  noCache?: boolean;
  /** Called as the index is built. Counts chunks. */
  onProgress?: (done: number, total: number) => void;
}

/** Rejects for a folder that cannot be read now, so that the caller keeps what it has. A missing folder is empty. */
export async function loadCorpus(dir: string, options: LoadOptions = {}): Promise<KnowledgeCorpus> {
  const { limits, onProgress } = options;
  // The cache lies in the folder, and must not create one that is missing, such as a drive's.
  const noCache = options.noCache === true || !existsSync(dir);
  const read = checked(await readDocs(dir, { limits, extractCacheDir: cacheDir(dir) }));
  const breathe = createBreather();
  const digest = createDigest();
  for (const doc of read.docs) {
    digest.add(doc);
    await breathe();
  }
  const hash = digest.end();
  const cached = noCache ? null : await readCache(hash, dir, read.docs);
  if (cached) return toCorpus(dir, options, read, { hash, ...cached });
  const [index, terms, catalog] = await Promise.all([
    buildIndexAsync(read.docs, onProgress),
    extractTerms(read.docs),
    buildCatalogAsync(read.docs),
  ]);
  if (!noCache) await writeCache(hash, { index, terms, catalog }, dir);
  return toCorpus(dir, options, read, { hash, index, terms, catalog });
}

function checked(read: FolderRead): FolderRead {
  if (read.unlisted) throw new Error("the folder cannot be listed");
  return read;
}

function toCorpus(
  dir: string,
  budget: CoreBudget,
  read: FolderRead,
  made: Pick<KnowledgeCorpus, "hash" | "index" | "terms" | "catalog">,
): KnowledgeCorpus {
  const { docs, unlisted: _, ...carried } = read;
  return {
    ...carried,
    ...assemble(docs, budget),
    ...made,
    dir,
    bodies: new Map(docs.map(({ rel, text }) => [rel, text])),
    corpusFiles: docs.length,
    corpusBytes: made.catalog.docs.reduce((sum, { bytes }) => sum + bytes, 0),
    filesSeen: read.seen || docs.length,
  };
}

export function corpusHash(docs: readonly SourceDoc[]): string {
  const digest = createDigest();
  for (const doc of docs) digest.add(doc);
  return digest.end();
}

function createDigest() {
  const hash = createHash("sha256");
  return {
    /** The lengths keep words that move from a path into its text from giving the same digest. */
    add({ rel, text }: SourceDoc): void {
      hash.update(`${rel.length}:${text.length}:${rel}`).update(text);
    },
    end: () => hash.digest("hex"),
  };
}
