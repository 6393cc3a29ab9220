/**
 * NAME     ops: the waiting changes as the editing lane takes them
 */
import { MAX_OPS } from "../edit-rules.ts";
import { type Change, type CutChange, type TranscriptModel, wordStates } from "./model.ts";
import type { Span } from "./read-snapshot.ts";

export type PanelOp =
  | { op: "restore"; removal_id: string }
  | { op: "tighten_pause"; removal_id: string; keep_ms: number }
  | { op: "cut_sentences" | "cut_words"; first: number; last: number; why: string };

const MAX_HIDDEN = 2000;

const isCut = (change: Change): change is Change & CutChange => change.kind === "cut";

/** What names a cut of the delivered version comes first. */
export function opsOf(m: TranscriptModel): PanelOp[] {
  const { comesBack } = wordStates(m);
  const ops: PanelOp[] = [];
  for (const change of m.pending) {
    if (change.kind === "restore") ops.push({ op: "restore", removal_id: change.removal_id });
  }
  for (const change of m.pending) {
    if (change.kind !== "tighten" || comesBack(change.removal_id)) continue;
    const { removal_id, keep_ms } = change;
    ops.push({ op: "tighten_pause", removal_id, keep_ms });
  }
  const cuts = m.pending
    .filter(isCut)
    .toSorted((a, b) => a.words[0] - b.words[0] || b.words[1] - a.words[1])
    .map(({ words, sentences, why }): PanelOp => {
      const [first, last] = sentences ?? words;
      return { op: sentences ? "cut_sentences" : "cut_words", first, last, why };
    });
  const seen = new Set<string>();
  for (const op of cuts) {
    const key = JSON.stringify(op);
    if (!seen.has(key)) ops.push(op);
    seen.add(key);
  }
  return ops;
}

export function canSend(m: TranscriptModel): boolean {
  const ops = opsOf(m);
  const isNew = JSON.stringify(ops) !== m.sent;
  return m.runId !== null && ops.length > 0 && ops.length <= MAX_OPS && isNew;
}

/** Returns the words to fold once the version is made. */
export function markSent(m: TranscriptModel, ops: readonly PanelOp[]): Span[] {
  m.sent = JSON.stringify(ops);
  const folding = m.pending.filter(isCut).flatMap(({ hide, words }) => (hide ? [words] : []));
  return [...folding, ...m.hidden].slice(0, MAX_HIDDEN);
}

// ---- What stays folded between visits

const keyOf = (runId: string): string => `ottervale.transcript.folded.${runId}`;

export function readFolded(storage: Storage | undefined, runId: string): unknown[] {
  try {
    const ranges: unknown = JSON.parse(storage?.getItem(keyOf(runId)) ?? "[]");
    return Array.isArray(ranges) ? ranges.slice(0, MAX_HIDDEN) : [];
  } catch {
    return [];
  }
}

export function writeFolded(
  storage: Storage | undefined,
  runId: string,
  ranges: readonly Span[],
): boolean {
  try {
    storage?.setItem(keyOf(runId), JSON.stringify(ranges.slice(0, MAX_HIDDEN)));
    return storage !== undefined;
  } catch {
    return false; // the page's storage can be full
  }
}
