/**
 * NAME     punch-ins: where an edit moves closer, and how close
 * PURPOSE  A punch-in keeps the speaker's whole face in view. When asked to, it hides the jumps at cuts.
 * SCOPE    lookNeed and takeLooks for the engine, punchInsOf and shotsOf for its files
 * NOTES    The picture grows from its middle, as every editor does it.
 */
import { isRecord, sha256 } from "#main/shared/values.ts";
import type { EditParams, Facts, LaneNeed } from "#main/shared/video-wire.ts";
import type { Kept, Recording } from "./cuts.ts";
import { differenceOf, type FaceBox, faceIn, readSheet } from "../sheet-pictures.ts";
import { sentencesOf } from "./words.ts";

export interface PunchIn {
  id: string;
  /** The word that it begins on. */
  word: number;
  scale: number;
  /** Frames of the recording. */
  from: number;
  to: number;
}
/** A stretch of the recording that is shown at one size. */
export interface Shot extends Kept {
  /** Absent at its own size. */
  scale?: number;
}
/** What was seen on the sheets. */
export interface Looks {
  /** By the word that a punch-in begins on. Null without a face. */
  faces: Record<string, FaceBox | null>;
  /** By the first frame after a cut: the picture jumps there. */
  jumps: Record<string, boolean>;
}
/** What the user changed by hand. */
export interface PunchEdits {
  removed: number[];
  added: { word: number; scale: number }[];
}
interface Cut {
  params: EditParams;
  recording: Recording;
  kept: readonly Kept[];
}

export const MAX_SCALE = 1.4;
const USUAL_SCALE = 1.15;
/** Less is not seen as a punch-in. */
const MIN_SCALE = 1.04;
const USUAL_EVERY_S = 8;
/** After a cut with a jump, the next punch-in comes sooner. */
const SOONEST_S = 3;
/** A shot this short looks like a fault. */
const SHORTEST_S = 0.5;
/** Air between a face and the frame, as a share of the frame. */
const MARGIN = 0.02;
const JUMP = 0.04;
/** Leaves no room for a punch-in. */
const UNSEEN: FaceBox = { x: 0, y: 0, w: 1, h: 1 };
const TILES = 24;
const CUTS_AT_ONCE = 6;

export const isPunched = (params: EditParams): boolean =>
  (params.zooms?.mode === "punch" || hidesCuts(params)) && params.scope !== "captions-only";
/** Only then are the cuts looked at. */
const hidesCuts = ({ moves }: EditParams): boolean => moves?.includes("mask") === true;

/** Asks for pictures of the cuts, then of the moments that may be shown larger. */
export function lookNeed(job: string, edit: Cut, { looks, hand }: Punching): LaneNeed | null {
  const { file, source } = edit.params;
  const { rate } = edit.recording;
  const idOf = (what: unknown) => sha256(JSON.stringify([job, what])).slice(0, 32);
  const cuts = openCuts(edit, looks);
  if (cuts.length > 0) return { kind: "frames", id: idOf(cuts), file, rate, cuts };
  const open = openFaces(edit, { looks, hand });
  if (open.length === 0) return null;
  const times = open.map(({ from, to }) => ((from + to) / 2) * (rate.den / rate.num));
  const { width, height, fps } = source;
  return { kind: "faces", id: idOf(times), file, source: { width, height, fps }, times };
}

export interface Punching {
  looks: Looks;
  hand: PunchEdits;
}

export function takeLooks(edit: Cut, punching: Punching, { frames, faces }: Facts): void {
  const { looks } = punching;
  for (const sheet of Object.values(frames ?? {}).filter(isRecord)) {
    const shown = new Map(readSheet(sheet).map(({ frame, picture }) => [frame, picture]));
    for (const { last, first } of openCuts(edit, looks)) {
      const [before, after] = [shown.get(last), shown.get(first)];
      looks.jumps[first] = Boolean(before && after && differenceOf(before, after) > JUMP);
    }
  }
  for (const sheet of Object.values(faces ?? {}).filter(isRecord)) {
    const shown = readSheet(sheet);
    for (const [at, { word }] of openFaces(edit, punching).entries()) {
      const picture = shown[at]?.picture;
      looks.faces[word] = picture ? faceIn(picture) : UNSEEN;
    }
  }
}

/** Cuts that a sentence follows: a punch-in may begin there. */
function openCuts(edit: Cut, { jumps }: Looks) {
  const { kept, params } = edit;
  if (!hidesCuts(params)) return [];
  const begins = new Set(sentencesIn(edit).map(({ from }) => from));
  return kept
    .slice(1)
    .map(({ from }, at) => ({ id: `c${at + 1}`, last: (kept[at]?.to ?? 1) - 1, first: from }))
    .filter(({ first }) => begins.has(first) && jumps[first] === undefined)
    .slice(0, CUTS_AT_ONCE);
}

const openFaces = (edit: Cut, { looks, hand }: Punching): Omit<PunchIn, "id">[] =>
  wantedOf(edit, { looks, hand })
    .filter(({ word }) => looks.faces[word] === undefined)
    .slice(0, TILES);

export function punchInsOf(edit: Cut, punching: Punching): PunchIn[] {
  const { faces } = punching.looks;
  return wantedOf(edit, punching).flatMap((wanted) => {
    const scale = Math.min(wanted.scale, largestFor(faces[wanted.word] ?? null));
    return scale < MIN_SCALE ? [] : [{ ...wanted, scale, id: `punch-${wanted.word}` }];
  });
}

/** As large as a face stays whole in the frame. */
function largestFor(face: FaceBox | null): number {
  if (!face) return MAX_SCALE;
  const edges = [face.x, face.y, face.x + face.w, face.y + face.h];
  const reach = Math.max(...edges.map((edge) => Math.abs(edge - 0.5)));
  return Math.floor(((0.5 - MARGIN) / reach) * 100) / 100;
}

/** From a word to the end of its sentence, but never beside a cut by less than a short shot. */
function spanAt({ recording, kept }: Cut, word: number): Kept | null {
  const { rate, words } = recording;
  const framesIn = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  const shortest = framesIn(SHORTEST_S);
  const last = sentencesOf(words).find((sentence) => word <= sentence.last)?.last ?? word;
  const [start, end] = [framesIn(words[word]?.start ?? 0), framesIn(words[last]?.end ?? 0)];
  const played = kept.filter(({ from, to }) => from < end && to > start);
  const [first, final] = [played[0], played.at(-1)];
  if (!first || !final) return null;
  const from = start - first.from < shortest ? first.from : start;
  const to = final.to - end < shortest ? final.to : end;
  return to - from < shortest ? null : { from, to };
}

/** All but the first one. */
const sentencesIn = (edit: Cut): (Kept & { word: number })[] =>
  sentencesOf(edit.recording.words)
    .slice(1)
    .flatMap(({ first }) => {
      const span = spanAt(edit, first);
      return span ? [{ word: first, ...span }] : [];
    });

function wantedOf(edit: Cut, { looks, hand }: Punching): Omit<PunchIn, "id">[] {
  const { params, recording, kept } = edit;
  if (!isPunched(params)) return [];
  const { rate } = recording;
  const { every_s = USUAL_EVERY_S, scale = USUAL_SCALE } = params.zooms ?? {};
  const framesIn = (seconds: number) => Math.round((seconds * rate.num) / rate.den);

  let [played, last] = [0, 0];
  const chosen = sentencesIn(edit).flatMap(({ word, ...span }) => {
    played = kept.reduce(
      (sum, { from, to }) => sum + Math.max(0, Math.min(to, span.from) - from),
      0,
    );
    const apart = last === 0 || looks.jumps[span.from] ? Math.min(SOONEST_S, every_s) : every_s;
    if (played - last < framesIn(apart)) return [];
    last = played;
    // What the user removed, or moved, is not replaced by another one nearby.
    return hand.removed.includes(word) ? [] : [{ word, scale, ...span }];
  });
  const added = hand.added.flatMap(({ word, scale: own }) => {
    const span = spanAt(edit, word);
    return span ? [{ word, scale: own, ...span }] : [];
  });
  return [...chosen.filter((one) => !added.some((own) => meet(own, one))), ...added].toSorted(
    (a, b) => a.from - b.from,
  );
}

const meet = (a: Kept, b: Kept): boolean => a.from < b.to && b.from < a.to;

/** What an edit keeps, cut again where its size changes. */
export function shotsOf(kept: readonly Kept[], punchIns: readonly PunchIn[]): Shot[] {
  const edges = punchIns.flatMap(({ from, to }) => [from, to]);
  return kept.flatMap(({ from, to }) => {
    const inside = edges.filter((edge) => edge > from && edge < to);
    const places = [...new Set([from, ...inside, to])].toSorted((a, b) => a - b);
    return places.slice(1).map((end, at) => {
      const start = places[at] ?? from;
      const punchIn = punchIns.find((one) => one.from <= start && end <= one.to);
      return { from: start, to: end, ...(punchIn && { scale: punchIn.scale }) };
    });
  });
}
