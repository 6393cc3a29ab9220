/**
 * NAME     openings: gives documents whole if all of them fit, else the beginning of each
 * PURPOSE  A question about a folder or a project as a whole needs something of every document.
 * SCOPE    chooseOpenings, inOrder
 */
import { fairShares } from "../fair-shares.ts";
import { capUtf8 } from "../ingest/plain-text.ts";
import type { PathPattern, SourceDoc } from "../retrieval/index.ts";
import type { Chosen } from "./documents.ts";
import { GAP } from "./write.ts";

export interface Opened extends SourceDoc {
  /** The document is longer than its text here. */
  readonly cut?: boolean;
}

/** The most documents that are sent whole. */
export const WHOLE_DOCS = 40;
/** An opening shorter than this says little, so fewer documents are opened. */
const MIN_SHARE_BYTES = 1000;
const GAP_BYTES = Buffer.byteLength(`\n${GAP}`);

/** Short documents stay whole, and leave their share of `maxBytes` to the long ones. */
export function chooseOpenings(
  docs: readonly Opened[],
  maxBytes: number,
  priority: readonly PathPattern[] = [],
): Chosen {
  const ordered = inOrder(docs, priority);
  const sizes = ordered.map(({ text }) => Buffer.byteLength(text));
  const fits = ordered.length <= WHOLE_DOCS && sizes.reduce((a, b) => a + b, 0) <= maxBytes;
  const room = fits ? ordered.length : Math.max(1, Math.floor(maxBytes / MIN_SHARE_BYTES));
  const shares = fairShares(sizes.slice(0, room), maxBytes);
  return {
    documents: ordered.slice(0, room).map(({ rel, text, cut }, at) => {
      const share = shares[at] ?? 0;
      const opening = (sizes[at] ?? 0) <= share ? text : headOf(text, share - GAP_BYTES);
      const length = cut ? text.length + 1 : text.length;
      return { name: rel, length, parts: [{ start: 0, text: opening }] };
    }),
    others: ordered.slice(room).map(({ rel }) => rel),
  };
}

/** The documents that the folder's own list names first come first. */
function inOrder<Doc extends SourceDoc>(
  docs: readonly Doc[],
  priority: readonly PathPattern[],
): Doc[] {
  const rankOf = ({ rel }: Doc): number => {
    const rank = priority.findIndex((pattern) => pattern.test(rel));
    return rank < 0 ? priority.length : rank;
  };
  return docs
    .map((doc) => ({ doc, rank: rankOf(doc) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ doc }) => doc);
}

/** Ends between words where that costs little. */
function headOf(text: string, maxBytes: number): string {
  const head = capUtf8(text, maxBytes);
  const end = Math.max(head.lastIndexOf(" "), head.lastIndexOf("\n"));
  return end > head.length * 0.9 ? head.slice(0, end) : head;
}
