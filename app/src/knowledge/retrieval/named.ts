/**
 * NAME     named: the documents whose file names a question says
 * PURPOSE  "What is the total in Budget 2026?" is about that file, whose text rarely contains its own name.
 * SCOPE    Exports namedDocs, for the prompts of the knowledge folder and of projects.
 */
import type { SearchIndex } from "./build.ts";
import { joinRun } from "./chunk.ts";
import type { Passage } from "./search.ts";
import { tokenize } from "./tokens.ts";

interface Doc {
  readonly source: string;
  /** The words of the file's name, as `termsOf` writes them. */
  readonly name: string;
  /** The id of its first chunk. */
  readonly start: number;
}

const MAX_DOCS = 2;
const MAX_CHUNKS = 4;
/** An index never changes. */
const known = new WeakMap<SearchIndex, readonly Doc[]>();

/** Returns the beginning of each named document that is not among `found`. */
export function namedDocs(
  index: SearchIndex,
  question: string,
  found: readonly string[],
): Passage[] {
  const docs = known.get(index) ?? docsOf(index);
  known.set(index, docs);
  const said = termsOf(question);
  return docs
    .filter(({ name, source }) => said.includes(name) && !found.includes(source))
    .filter(({ name }) => name.trim().includes(" ") || !index.postings.has(name.trim())) // "Plan" is any plan
    .slice(0, MAX_DOCS)
    .map(({ source, start }) => {
      const chunks = index.chunks.slice(start, start + MAX_CHUNKS);
      return { source, text: joinRun(chunks.filter((chunk) => chunk.source === source)) };
    });
}

function docsOf({ chunks }: SearchIndex): Doc[] {
  return chunks.flatMap(({ source }, start) => {
    if (chunks[start - 1]?.source === source) return [];
    const file = source.split("/").at(-1) ?? "";
    const name = termsOf(file.replace(/\.[A-Za-z0-9]{1,8}$/, ""));
    return /\p{L}/u.test(name) ? { source, name, start } : [];
  });
}

/** Each word between two spaces, so that a name is found only whole. Identifiers stand before the words of a text. */
function termsOf(text: string): string {
  const words = tokenize(text).filter((term) => !term.includes("-"));
  return ` ${words.join(" ")} `;
}
