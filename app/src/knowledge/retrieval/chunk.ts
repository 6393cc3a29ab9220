/**
 * NAME     chunk: cuts a document into overlapping pieces, and joins neighbours again
 * PURPOSE  A search returns the passage that answers, not the whole document.
 * SCOPE    chunk and joinRun, for the index and the search; startNear and endNear, for other cuts between words
 * NOTES    After any change to the cuts, raise CACHE_VERSION in index-cache.ts.
 */
export interface Chunk {
  /** The document's path. */
  readonly source: string;
  /** Where it begins in the document. */
  readonly start: number;
  readonly text: string;
  /** The document's first line; "" for the chunk that holds it. */
  readonly title: string;
}

const CHUNK_CHARS = 1200;
const CHUNK_OVERLAP = 200;
/** How far a cut may move to fall between two words. */
const MAX_SHIFT = 120;
const MAX_TITLE_CHARS = 120;
/** Written inside a function, a pattern would be a new object at each call. */
const SPACE = /\s/;
const NOT_SPACE = /\S/;

export function chunk(text: string, sourcePath: string): Chunk[] {
  if (!NOT_SPACE.test(text)) return [];
  if (text.length <= CHUNK_CHARS) return [{ source: sourcePath, start: 0, text, title: "" }];
  const title = titleOf(text);
  const chunks: Chunk[] = [];
  for (let at = 0; at < text.length; at += CHUNK_CHARS - CHUNK_OVERLAP) {
    const start = startNear(text, at);
    const piece = text.slice(start, endNear(text, at + CHUNK_CHARS));
    if (NOT_SPACE.test(piece))
      chunks.push({ source: sourcePath, start, text: piece, title: start ? title : "" });
  }
  return chunks;
}

function titleOf(text: string): string {
  const end = text.indexOf("\n");
  const line = end < 0 ? "" : text.slice(0, end).trim();
  return line.length <= MAX_TITLE_CHARS ? line : "";
}

/** Moves a cut forward to the next space, if one is near. */
export function startNear(text: string, at: number): number {
  if (at === 0) return 0;
  const start = beforePair(text, at);
  const limit = Math.min(start + MAX_SHIFT, text.length - 1);
  for (let i = start; i <= limit; i += 1) if (isSpace(text, i)) return i;
  return start;
}

/** Moves a cut back to behind the last space, if one is near. */
export function endNear(text: string, at: number): number {
  if (at >= text.length) return text.length;
  const end = beforePair(text, at);
  const limit = Math.max(end - MAX_SHIFT, 1);
  for (let i = end; i >= limit; i -= 1) if (isSpace(text, i)) return i + 1;
  return end;
}

function beforePair(text: string, at: number): number {
  const unit = text.charCodeAt(at);
  const splitsPair = unit >= 0xdc00 && unit <= 0xdfff;
  return splitsPair ? at - 1 : at;
}

function isSpace(text: string, at: number): boolean {
  return SPACE.test(text.charAt(at));
}

/** Joins chunks that follow one another in a document. What they share, and the title, appear once. */
export function joinRun(run: readonly Chunk[]): string {
  let joined = "";
  let end = run[0]?.start ?? 0;
  for (const { start, text } of run) {
    joined += text.slice(Math.max(0, end - start));
    end = start + text.length;
  }
  const title = run[0]?.title;
  return title ? `${title}\n${joined}` : joined;
}
