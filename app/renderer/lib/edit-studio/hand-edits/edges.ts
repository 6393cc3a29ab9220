/**
 * NAME     edges: makes a clip start or end a word earlier or later, and brings cuts back
 */
import { changeOf, type Edge, heldBy, isShorter, type Pending, put, trimmed } from "./changes.ts";
import type { ClipItem, CutItem, HandEditModel, HandWord } from "./model.ts";

/** How far one press goes into a stretch without words, in seconds. */
const PAUSE_STEP = 0.25;
/** A stop this close to the cut's far end goes all the way, in seconds. */
const SNAP = 0.05;
/** Seconds within which two times are equal. */
const EPS = 1e-6;
/** Stops are whole milliseconds, so a word's end can lie just past its own stop. */
const ROUNDED = 1e-3;
const MAX_STOPS = 2000;

/** A cut whose place in the recording is known. */
type Source = CutItem & { from_s: number; to_s: number };

/** Null when the press isn't offered. */
export function edgeStep(
  model: HandEditModel,
  pending: Pending,
  { clip, edge, by }: { clip: ClipItem; edge: Edge; by: 1 | -1 },
): Pending | null {
  if (!model.editable) return null;
  const key = `${clip.id}:${edge}`;
  const steps = stepsOf(pending, clip, edge) + by;
  if (steps === 0) return put(pending, key, null);
  const isOffered = isShorter(edge, steps)
    ? canShorten(model, pending, { clip, edge, steps })
    : canLengthen(model, pending, { clip, edge, steps });
  return isOffered ? put(pending, key, { key, kind: "edge", id: clip.id, edge, steps }) : null;
}

const stepsOf = (pending: Pending, { id }: ClipItem, edge: Edge): number =>
  changeOf(pending, "edge", `${id}:${edge}`)?.steps ?? 0;

interface Wanted {
  clip: ClipItem;
  edge: Edge;
  steps: number;
}

function canShorten(model: HandEditModel, pending: Pending, { clip, edge, steps }: Wanted) {
  const taken = trimmed(clip, edge, steps);
  const other = edge === "start" ? "end" : "start";
  const otherTaken = trimmed(clip, other, stepsOf(pending, clip, other));
  if (taken.length === 0 || taken.length + otherTaken.length >= clip.words.length) return false;
  const held = heldBy(model, pending, `${clip.id}:${edge}`);
  return taken.every((word) => !held.has(word));
}

function canLengthen(model: HandEditModel, pending: Pending, { clip, edge, steps }: Wanted) {
  const cut = cutBeside(model, clip, edge);
  if (!cut?.keep || changeOf(pending, "restore", cut.id)) return false;
  const stop = stopOf(model, cut, edge, steps);
  if (stop === undefined) return false;
  const facing = edge === "end" ? "start" : "end";
  const neighbour = clipBeside(model, cut, facing);
  const theirs = neighbour && stepsOf(pending, neighbour, facing);
  if (!theirs || isShorter(facing, theirs)) return true;
  const limit = stopOf(model, cut, facing, theirs);
  if (limit === undefined) return true;
  return edge === "end" ? stop <= limit + EPS : stop >= limit - EPS;
}

/** The stretch that a longer clip shows again. Null for a shorter one. */
export function regained(
  model: HandEditModel,
  clip: ClipItem,
  edge: Edge,
  steps: number,
): { from: number; to: number } | null {
  const cut = isShorter(edge, steps) ? null : cutBeside(model, clip, edge);
  const stop = cut && stopOf(model, cut, edge, steps);
  if (!cut || typeof stop !== "number") return null;
  return edge === "end" ? { from: cut.from_s, to: stop } : { from: stop, to: cut.to_s };
}

/** Of several cuts at one frame, the one whose stretch of the recording touches the clip. */
function cutBeside({ items }: HandEditModel, clip: ClipItem, edge: Edge): Source | null {
  const frame = edge === "start" ? clip.start : clip.end;
  const cuts = items.video.filter(
    (item): item is Source => item.kind === "cut" && item.frame === frame && item.from_s !== null,
  );
  return cuts.reduce<Source | null>((best, cut) => {
    const isNearer = !best || (edge === "start" ? cut.to_s > best.to_s : cut.from_s < best.from_s);
    return isNearer ? cut : best;
  }, null);
}

/** The clip that has this edge at the cut. */
function clipBeside({ items }: HandEditModel, cut: CutItem, edge: Edge): ClipItem | undefined {
  return items.video.find(
    (item): item is ClipItem => item.kind === "clip" && item[edge] === cut.frame,
  );
}

const stopOf = (model: HandEditModel, cut: Source, edge: Edge, steps: number) =>
  stopsInto(model, cut, edge === "end" ? "forward" : "back")[Math.abs(steps) - 1];

/** Where each press lands when a clip grows into a cut, the nearest stop first. */
export function stopsInto(
  { words }: Pick<HandEditModel, "words">,
  cut: Pick<Source, "from_s" | "to_s" | "words">,
  way: "forward" | "back",
): number[] {
  const [first, last] = cut.words ?? [0, -1];
  const said = words.slice(first, last + 1);
  if (way === "forward") return walk(cut.from_s, cut.to_s, said);
  // The way back is the way forward in a mirror.
  const mirrored = said.map((word) => ({ start: -word.end, end: -word.start })).toReversed();
  return walk(-cut.to_s, -cut.from_s, mirrored).map((stop) => -stop);
}

function walk(
  from: number,
  to: number,
  words: readonly Pick<HandWord, "start" | "end">[],
): number[] {
  const stops: number[] = [];
  let at = from;
  while (to - at > EPS && stops.length < MAX_STOPS) {
    const word = words.find(({ end }) => end > at + ROUNDED);
    const next = word && word.start - at < PAUSE_STEP ? word.end : at + PAUSE_STEP;
    // Rounded before it is held inside the cut: the main process refuses a stop past the cut's end.
    const rounded = Math.round(next * 1000) / 1000;
    const stop = to - rounded <= SNAP ? to : rounded;
    if (stop - at <= EPS) break;
    stops.push(stop);
    at = stop;
  }
  return stops;
}

/** Clips that were growing into the cut stop doing so: all of it comes back. */
export function restoreStep(
  model: HandEditModel,
  pending: Pending,
  { id, keep }: CutItem,
): Pending | null {
  if (!model.editable || !keep || changeOf(pending, "restore", id)) return null;
  const others = pending.filter((change) => {
    const clip = change.kind === "edge" ? model.byId.get(change.id) : null;
    if (change.kind !== "edge" || clip?.kind !== "clip") return true;
    const { edge, steps } = change;
    return isShorter(edge, steps) || cutBeside(model, clip, edge)?.id !== id;
  });
  return put(others, id, { key: id, kind: "restore", id });
}
