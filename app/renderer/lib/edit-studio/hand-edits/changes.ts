/**
 * NAME     changes: the changes made by hand that wait to become a version
 * NOTES    One entry for each thing that was changed, however many presses changed it. Two entries never
 *          change the same word.
 */
import { isRecord } from "#page/lib/common/records.ts";
import type { ClipItem, HandEditModel } from "./model.ts";

export type Edge = "start" | "end";

export type PendingChange =
  /** `steps` counts the presses: later adds one, earlier takes one away. It is never 0. */
  | { key: string; kind: "edge"; id: string; edge: Edge; steps: number }
  | { key: string; kind: "restore"; id: string }
  | { key: string; kind: "punch"; id: string; word: number }
  | { key: string; kind: "caption"; id: string; tokens: readonly string[] };

export type Pending = readonly PendingChange[];

export function put(pending: Pending, key: string, change: PendingChange | null): Pending {
  const others = pending.filter((other) => other.key !== key);
  return change ? [...others, change] : others;
}

export function changeOf<Kind extends PendingChange["kind"]>(
  pending: Pending,
  kind: Kind,
  key: string,
): Extract<PendingChange, { kind: Kind }> | undefined {
  return pending.find(
    (change): change is Extract<PendingChange, { kind: Kind }> =>
      change.kind === kind && change.key === key,
  );
}

/** The words of every change but one. */
export function heldBy(model: HandEditModel, pending: Pending, key: string): ReadonlySet<number> {
  return new Set(
    pending.filter((change) => change.key !== key).flatMap((change) => holds(model, change)),
  );
}

function holds(model: HandEditModel, change: PendingChange): readonly number[] {
  const item = model.byId.get(change.id);
  switch (change.kind) {
    case "edge":
      return item?.kind === "clip" ? trimmed(item, change.edge, change.steps) : [];
    case "punch":
      return [change.word];
    case "caption": {
      if (item?.kind !== "caption") return [];
      const span = diffSpan(ownWords(model, item.words), change.tokens);
      return span ? item.words.slice(span.first, span.last + 1) : [];
    }
    case "restore":
      return [];
  }
}

export const ownWords = ({ words }: HandEditModel, indexes: readonly number[]): string[] =>
  indexes.map((index) => words[index]?.w ?? "");

export const isShorter = (edge: Edge, steps: number): boolean =>
  edge === "start" ? steps > 0 : steps < 0;

/** The words that a shorter clip loses. None for a longer one. */
export function trimmed({ words }: ClipItem, edge: Edge, steps: number): readonly number[] {
  if (!isShorter(edge, steps)) return [];
  return edge === "start" ? words.slice(0, steps) : words.slice(steps);
}

/** How the engine compares words: only their letters, digits and apostrophes count. */
const folded = (word: string): string => word.toLowerCase().replaceAll(/[^\p{L}\p{N}']+/gu, "");

/**
 * Returns the run of a caption's words to correct, or null when none differ. The engine corrects the first
 * place where the run is said, so the run reaches back until that is the place.
 */
export function diffSpan(
  own: readonly string[],
  tokens: readonly string[],
): { first: number; last: number } | null {
  const differs = (word: string, at: number) => word !== tokens[at];
  let first = own.findIndex(differs);
  if (first === -1) return null;
  const last = own.findLastIndex(differs);
  const said = own.map(folded);
  const firstPlace = () => {
    const run = said.slice(first, last + 1);
    return said.findIndex((_, at) => run.every((word, n) => said[at + n] === word));
  };
  while (first > 0 && firstPlace() !== first) first -= 1;
  return { first, last };
}

/** Reads changes that the page has kept. Anything else is left out. */
export function readPending(given: unknown): Pending {
  return (Array.isArray(given) ? given : []).flatMap((change: unknown): PendingChange[] => {
    const { key, kind, id, edge, steps, word, tokens } = isRecord(change) ? change : {};
    if (typeof key !== "string" || typeof id !== "string") return [];
    const isEdge = edge === "start" || edge === "end";
    if (kind === "edge" && isEdge && isWhole(steps)) return [{ key, kind, id, edge, steps }];
    if (kind === "restore") return [{ key, kind, id }];
    if (kind === "punch" && isWhole(word)) return [{ key, kind, id, word }];
    if (kind !== "caption" || !Array.isArray(tokens)) return [];
    return [{ key, kind, id, tokens: tokens.filter((token) => typeof token === "string") }];
  });
}

const isWhole = (value: unknown): value is number => Number.isInteger(value);
