/**
 * NAME     touch-up: plans a skin touch-up from the face that it is for
 * PURPOSE  The app sends one contact sheet, then colours and measures of the skin, never a whole picture.
 * SCOPE    touchUpNeed and takeTouchUp for the engine, touchUpOf for its files
 * NOTES    Eyes and lips are placed on the face by its usual proportions.
 */
import type { SkinRange } from "#main/editing/analysis/skin/colour-mirrors.ts";
import type { FaceShapes } from "#main/editing/analysis/skin/skin-facts.ts";
import type { SkinSampleSet } from "#main/editing/analysis/skin/skin-samples.ts";
import { isNumber, isRecord, recordsIn, sha256 } from "#main/shared/values.ts";
import type { EditParams, Facts, LaneNeed } from "#main/shared/video-wire.ts";
import { Refused } from "../../refusals.ts";
import type { Kept, Recording } from "./cuts.ts";
import { type FaceBox, faceIn, readSheet } from "../sheet-pictures.ts";

/** Every field is absent until it was asked for. */
export interface SkinLooks {
  /** In the order of time. */
  faces?: { t: number; face: FaceBox | null }[];
  /** Null where a face has no colour of skin. */
  colour?: SkinRange | null;
  measured?: SkinMeasures;
}
/** The middle of what the app measured on each frame. */
interface SkinMeasures {
  texture: number;
  blotches: number;
  shine: number;
  noise: number;
}
export interface TouchUp {
  /** From 1, nearly nothing, to 6: how much of the texture goes. */
  smooth: number;
  /** Shares: how much the skin is lifted, and how much of its redness and shine goes. */
  lift: number;
  redness: number;
  shine: number;
  /** Between 0 and 1. */
  hue: number;
  isNoisy: boolean;
  faces: { t: number; shapes: FaceShapes | null }[];
}
interface Cut {
  params: EditParams;
  recording: Recording;
  kept: readonly Kept[];
}

const SHEET_TILES = 24;
const FRAMES = 6;
const STRENGTHS = { subtle: 0.6, natural: 1, stronger: 1.5 } as const;
/** Shares of a face's box: the middle of it, without its edges, shows mostly skin. */
const INNER = 0.4;
const SKIN_HUES = { from: -25, to: 55 };
const MIN_SAMPLES = 50;

export const wantsTouchUp = ({ editor, retouch, scope }: EditParams): boolean =>
  editor === "finalcut" && retouch !== undefined && scope !== "captions-only";

/** Asks for the faces, then for their colours, then for measures of their skin. */
export function touchUpNeed(job: string, edit: Cut, looks: SkinLooks): LaneNeed | null {
  const { params } = edit;
  if (!wantsTouchUp(params)) return null;
  const { file, source: recorded } = params;
  const { width, height, fps } = recorded;
  const source = { width, height, fps };
  const { faces, colour, measured } = looks;
  if (!faces)
    return { kind: "faces", id: facesId(job), file, source, times: timesIn(edit, SHEET_TILES) };
  const seen = spread(shapedFaces(params, faces), FRAMES);
  if (seen.length === 0 || colour === null || measured) return null;
  const id = sha256(`${job}:skin:${colour ? "facts" : "samples"}`).slice(0, 32);
  if (!colour) {
    const frames = seen.map(({ t, box }) => ({ t, box }));
    return { kind: "skin", id, file, source, phase: "samples", frames };
  }
  const frames = seen.map(({ t, shapes }) => ({ t, shapes: { ...shapes } }));
  return { kind: "skin", id, file, source, phase: "facts", frames, colour: { ...colour } };
}

/** The id of the sheet that the touch-up looks at. Others are for the punch-ins. */
export const facesId = (job: string): string => sha256(`${job}:skin:faces`).slice(0, 32);

export function takeTouchUp(job: string, edit: Cut, looks: SkinLooks, { faces, skin }: Facts) {
  const sheet = faces?.[facesId(job)];
  if (sheet && !looks.faces) {
    const shown = readSheet(sheet);
    looks.faces = timesIn(edit, SHEET_TILES).map((t, at) => {
      const picture = shown[at]?.picture;
      return { t, face: picture ? faceIn(picture) : null };
    });
  }
  for (const { phase, samples, facts } of Object.values(skin ?? {})) {
    if (phase === "samples") looks.colour ??= rangeOf(readSamples(samples));
    else if (phase === "facts") looks.measured ??= measuresOf(facts);
    else throw new Refused("invalid_request");
  }
}

/** Null without a face, and for a face that could not be measured. */
export function touchUpOf(params: EditParams, looks: SkinLooks): TouchUp | null {
  const { faces = [], colour, measured } = looks;
  if (!wantsTouchUp(params) || !colour || !measured) return null;
  const { texture, blotches, shine, noise } = measured;
  const strength = STRENGTHS[params.retouch ?? "natural"];
  const share = (value: number, most: number) =>
    Math.round(Math.min(most, value * strength) * 1000) / 1000;
  const [from, to] = colour.h;
  const hue = ((from + (to < from ? to + 360 : to)) / 2 / 360) % 1;
  return {
    smooth: Math.min(6, Math.max(1, Math.round((1 + texture / 2) * strength))),
    lift: share(0.01 + blotches / 400, 0.05),
    redness: share(0.01 + blotches / 100, 0.12),
    shine: share(shine / 2, 0.1),
    hue: Math.round(hue * 1000) / 1000,
    isNoisy: noise > 4,
    faces: faces.map(({ t, face }) => ({ t, shapes: face && shapesOf(params, face) })),
  };
}

/** The face as it was seen nearest to a moment. */
export function shapesAt({ faces }: TouchUp, t: number): FaceShapes | null {
  const [nearest] = faces.toSorted((a, b) => Math.abs(a.t - t) - Math.abs(b.t - t));
  return nearest?.shapes ?? null;
}

/** The middles of what the edit plays. */
function timesIn({ kept, recording: { rate } }: Cut, most: number): number[] {
  const middles = kept.map(({ from, to }) => (((from + to) / 2) * rate.den) / rate.num);
  return spread(middles, most);
}

function spread<Item>(items: readonly Item[], most: number): Item[] {
  const step = Math.max(1, items.length / most);
  return Array.from({ length: Math.min(most, items.length) }, (_, at) =>
    items.slice(Math.floor(at * step), Math.floor(at * step) + 1),
  ).flat();
}

function shapedFaces(params: EditParams, faces: NonNullable<SkinLooks["faces"]>) {
  const { width, height } = params.source;
  return faces.flatMap(({ t, face }) => {
    if (!face) return [];
    const { x, y, w, h } = face;
    const box = { x: x * width, y: y * height, w: w * width, h: h * height };
    return [{ t, box, shapes: shapesOf(params, face) }];
  });
}

/** In pixels of the recording. An eye's shape has its brow in it. */
function shapesOf({ source }: EditParams, { x, y, w, h }: FaceBox): FaceShapes {
  const [rx, ry] = [(w * source.width) / 2, (h * source.height) / 2];
  const [cx, cy] = [x * source.width + rx, y * source.height + ry];
  const feather = Math.min(rx, ry) / 8;
  const part = (right: number, down: number, wide: number, high: number) => ({
    cx: cx + right * rx,
    cy: cy + down * ry,
    rx: wide * rx,
    ry: high * ry,
    rot: 0,
    feather,
  });
  return {
    face: part(0, 0, 1.08, 1.08), // the box has lost a little at its edges
    eyes: [part(-0.36, -0.22, 0.26, 0.17), part(0.36, -0.22, 0.26, 0.17)],
    lips: [part(0, 0.46, 0.38, 0.13)],
  };
}

// ---- Colours and measures

function readSamples(given: unknown): SkinSampleSet {
  const { u, v, h, s, y } = isRecord(given) ? given : {};
  const lists = { u, v, h, s, y };
  const isList = (list: unknown): list is number[] =>
    Array.isArray(list) && Array.isArray(u) && list.length === u.length && list.every(isNumber);
  if (!hasLists(lists, isList)) throw new Refused("invalid_request");
  return lists;
}

const hasLists = (
  lists: Record<keyof SkinSampleSet, unknown>,
  isList: (list: unknown) => list is number[],
): lists is SkinSampleSet => Object.values(lists).every(isList);

/** The colours that most of the face has. Hair and eyes are the others. */
function rangeOf({ u, v, h, s, y }: SkinSampleSet): SkinRange | null {
  const isInner = (at: number) => Math.hypot((u[at] ?? 0) - 0.5, (v[at] ?? 0) - 0.5) < INNER;
  /** Around red, which is 0. */
  const hues = h.map((hue) => (hue > 180 ? hue - 360 : hue));
  const isSkin = (hue: number) => hue > SKIN_HUES.from && hue < SKIN_HUES.to;
  const inner = hues.flatMap((_, at) => (isInner(at) ? [at] : []));
  const skin = inner.filter((at) => isSkin(hues[at] ?? 180));
  if (skin.length < MIN_SAMPLES || skin.length < inner.length / 2) return null;
  const span = (values: readonly number[], least = -Infinity): [number, number] => {
    const sorted = skin.map((at) => values[at] ?? 0).toSorted((a, b) => a - b);
    const at = (share: number) => sorted[Math.floor(share * (sorted.length - 1))] ?? 0;
    return [Math.max(least, at(0.05)), at(0.95)];
  };
  const [from, to] = span(hues);
  return { ok: true, h: [(from + 360) % 360, (to + 360) % 360], s: span(s, 0), y: span(y, 0) };
}

function measuresOf(given: unknown): SkinMeasures {
  const facts = recordsIn(given);
  if (facts.length === 0) throw new Refused("invalid_request");
  const middle = (name: string) => {
    const values = facts.map((one) => one[name]).filter((value) => isNumber(value));
    return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
  };
  return {
    texture: middle("texture"),
    blotches: middle("blotches"),
    shine: middle("shine"),
    noise: middle("noise"),
  };
}
