/**
 * NAME     retrieval: finds the passages of a set of documents that bear on a question
 * PURPOSE  The knowledge folder, folders named in a turn and past meetings are searched by the same rules.
 * SCOPE    The public names of this folder.
 */
export {
  buildIndex,
  buildIndexAsync,
  chunkAsync,
  type Posting,
  type SearchIndex,
  type SourceDoc,
} from "./build.ts";
export { chunk, type Chunk, endNear, startNear } from "./chunk.ts";
export { fileTitle, nameTerms } from "./names.ts";
export {
  EXCERPTS_HEADER,
  findChunks,
  type Passage,
  type PathPattern,
  search,
  type SearchOptions,
  type SearchResult,
} from "./search.ts";
export { neutralizeClosing, sanitizeTagValue } from "./tags.ts";
export { tokenize } from "./tokens.ts";
