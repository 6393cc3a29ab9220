/**
 * NAME     retouch-needs: answers what the video engine asks about faces while it plans a skin touch-up
 * PURPOSE  The engine finds the face on a contact sheet, then gets colours and measures of its skin.
 * SCOPE    retouchNeeds. The caller holds each need to the job's own recordings.
 */
import { isAbsolute } from "node:path";
import { buildContactSheet, type FrameDeps, packSheet } from "#main/editing/frames/index.ts";
import type { AnswerNeed } from "#main/jobs/runner/types.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { SkinRange } from "./colour-mirrors.ts";
import {
  isSampled,
  type PixelBox,
  type SampledFrame,
  sampleFrames,
  type Size,
} from "./sample-frames.ts";
import { type FaceFrame, type FaceShapes, factsOfFaces, type SkinFacts } from "./skin-facts.ts";
import { concatSamples, skinSamples } from "./skin-samples.ts";

/**
 * Shared by the frames that could be read, not given to each.
 */
const MAX_SAMPLES = 3000;
const MAX_FRAMES = 6;
const SHEET_MAX_BYTES = 200_000;
const SHEET_MAX_TILES = 24;
/** A face's box is read with some of what surrounds it. */
const AROUND_BOX = 0.1;
/**
 * Times the longer radius, measured from the face's centre.
 */
const AROUND_FACE = 1.25;

/**
 * What recordingOf has checked: an absolute path and a size above 0. The rate is only known not to
 * be null, and is handed on as it came.
 */
interface Recording {
  file: string;
  source: Size;
  rate: unknown;
}

export interface RetouchDeps extends FrameDeps {
  /** Measuring six faces takes seconds, so a caller may do it on a worker thread. */
  facts?: (faces: readonly FaceFrame[], colour: SkinRange) => Facts | Promise<Facts>;
}
/**
 * An entry is null where a face could not be measured. factsOf drops those.
 */
type Facts = readonly (SkinFacts | null)[];

/** A need that can't be answered rejects with the reason that the engine is told. */
export function retouchNeeds(deps: RetouchDeps): { faces: AnswerNeed; skin: AnswerNeed } {
  // Only the contact sheet gets the job's abort signal. A skin read takes no signal, so aborting
  // the job doesn't reach it here.
  return {
    faces: (need, { signal }) => faceSheetNeed(need, { ...deps, signal }),
    skin: (need) => skinNeed(need, deps),
  };
}

/** A contact sheet with one tile for each time, on which the engine finds the face. */
async function faceSheetNeed(
  need: UnknownRecord,
  { signal, ...deps }: FrameDeps & { signal: AbortSignal },
) {
  const { file, source, rate } = recordingOf(need);
  const { times, max_bytes: wanted } = need;
  // Anything but a list counts as empty, and so ends in the RangeError below.
  const asked: unknown[] = Array.isArray(times) ? times : [];
  const moments = asked.filter((t): t is number => isNumber(t) && t >= 0);
  // One bad time refuses the whole need, because dropping it would shift the numbering of the
  // tiles: [0, -1, 2] leaves 2 of 3 and throws.
  if (moments.length !== asked.length || asked.length < 1 || asked.length > SHEET_MAX_TILES)
    throw new RangeError("the engine asked for 1 to 24 times");
  // The engine can lower the limit but not raise it: 150000.9 becomes 150000, while 500000 ends at
  // 200000 through the minimum below.
  const limit = isNumber(wanted) && wanted > 0 ? Math.floor(wanted) : SHEET_MAX_BYTES;
  // Ids count from 1 in the order of the times, so the engine can match a tile to the time it
  // asked for.
  const tiles = moments.map((t, at) => ({ id: String(at + 1), t }));
  const maxBytes = Math.min(SHEET_MAX_BYTES, limit);
  const sheet = await buildContactSheet(file, tiles, deps, {
    ...source,
    rate,
    maxBytes,
    signal,
  });
  if (!sheet.ok) {
    const isTooBig = sheet.why === "too-big";
    throw new Error(
      isTooBig ? "the contact sheet did not fit its size" : sheet.why || "no contact sheet",
    );
  }
  const packed = packSheet(sheet);
  return {
    ...packed,
    tiles: packed.tiles.map((tile, at) => {
      // A time that gave no picture keeps its tile and carries the reason, matched by position.
      // The rest of the sheet stays usable.
      const error = sheet.tiles[at]?.error;
      return error ? { ...tile, error } : tile;
    }),
  };
}

/** Colours from the box of each face, or measures of the skin inside its shapes. */
async function skinNeed(need: UnknownRecord, deps: RetouchDeps) {
  const recording = recordingOf(need);
  const asked: unknown[] = Array.isArray(need["frames"]) ? need["frames"] : [];
  const frames = asked.filter(
    (one): one is UnknownRecord & { t: number } =>
      isRecord(one) && isNumber(one["t"]) && one["t"] >= 0,
  );
  // As with the times, a single entry without a valid `t` refuses the need. This runs before the
  // phase is looked at.
  if (frames.length !== asked.length || asked.length < 1 || asked.length > MAX_FRAMES)
    throw new RangeError("the engine asked for 1 to 6 frames");
  if (need["phase"] === "samples") return samplesOf(recording, frames, deps);
  if (need["phase"] === "facts")
    return factsOf(recording, frames, { deps, colour: need["colour"] });
  throw new TypeError("the engine asked for a skin read of no known phase");
}

/**
 * Both needs pass through here first, so the code after it can divide by the size and open the
 * path without checking again.
 */
function recordingOf({ file, source }: UnknownRecord): Recording {
  if (typeof file !== "string" || !isAbsolute(file))
    throw new TypeError("the engine asked for a recording without its path");
  const { width, height, fps = null } = isRecord(source) ? source : {};
  // Number accepts sizes sent as text, such as "200". Text that is no number gives NaN, which
  // fails the comparison below because that asks for > 0 and negates it.
  const size = { width: Number(width), height: Number(height) };
  if (!(size.width > 0 && size.height > 0) || fps === null)
    throw new TypeError("the engine asked without the recording's size and rate");
  return { file, source: size, rate: fps };
}

/**
 * Only `t` has been checked. Boxes and shapes are still unknown and are checked by the phase that
 * needs them.
 */
type Asked = UnknownRecord & { t: number };

async function samplesOf(recording: Recording, frames: readonly Asked[], deps: FrameDeps) {
  const boxes = frames.map(({ box }) => boxOf(box));
  if (boxes.includes(null)) throw new TypeError("each frame needs its face box");
  // No box is null any more, so this only satisfies the type checker and `crops` keeps the
  // positions of `frames`.
  const crops = boxes.flatMap((box) => (box ? [widened(box)] : []));
  const read = await readFaces(recording, frames, { crops, deps });
  // readFaces throws when nothing was read, so this never divides by 0. Three frames read give
  // 1000 samples each, two give 1500.
  const max = Math.floor(MAX_SAMPLES / read.length);
  const sets = read.flatMap(({ frame, at }) => {
    // `at` is the place among the frames asked for. Using the place in `read` would pair a picture
    // with another face's box once a frame has failed. The samples come from the box itself, not
    // the widened crop.
    const box = boxes[at];
    return box ? [skinSamples(frame, box, { max })] : [];
  });
  return { v: 1, phase: "samples", samples: concatSamples(sets) };
}

async function factsOf(
  recording: Recording,
  frames: readonly Asked[],
  { deps, colour }: { deps: RetouchDeps; colour: unknown },
) {
  if (!isRange(colour)) throw new TypeError("the engine asked for skin facts without a skin range");
  const shapes = frames.map((frame) => (hasFace(frame["shapes"]) ? frame["shapes"] : null));
  if (shapes.includes(null)) throw new TypeError("each frame needs its face shapes");
  const crops = shapes.flatMap((one) => (one ? [aroundFace(one)] : []));
  const read = await readFaces(recording, frames, { crops, deps });
  const faces = read.flatMap(({ frame, at }) => {
    const own = shapes[at];
    return own ? [{ frame, shapes: own }] : [];
  });
  // The await covers both a worker's promise and the plain list of a direct call.
  const measured = await (deps.facts ?? factsOfFaces)(faces, colour);
  const facts = measured.flatMap((one) => {
    if (!one) return [];
    const { marks: _, ...sent } = one; // their places stay here
    return [sent];
  });
  // Some frames may fail, but an empty list would tell the engine nothing, so it gets a reason.
  if (facts.length === 0) throw new Error("the skin could not be measured on any frame asked");
  return { v: 1, phase: "facts", facts };
}

/** The frames that could be read, with their place among those asked for. */
async function readFaces(
  { file, source }: Recording,
  frames: readonly Asked[],
  { crops, deps }: { crops: readonly PixelBox[]; deps: FrameDeps },
): Promise<{ frame: SampledFrame; at: number }[]> {
  // sampleFrames answers in the order of the requests, so the index is taken before failures are
  // filtered out. If the second of three fails, `at` is 0 and 2.
  const requests = frames.map(({ t }, at) => {
    const crop = crops[at];
    return { t, ...(crop && { crop }) };
  });
  const all = await sampleFrames(file, requests, deps, { source });
  const read = all.flatMap((frame, at) => (isSampled(frame) ? [{ frame, at }] : []));
  if (read.length > 0) return read;
  // With nothing read, the first frame's error stands for them all.
  const [first] = all;
  throw new Error(
    (first && !isSampled(first) && first.error) || "no picture could be read at those times",
  );
}

function boxOf(value: unknown): PixelBox | null {
  const { x, y, w, h } = isRecord(value) ? value : {};
  return isNumber(x) && isNumber(y) && isNumber(w) && isNumber(h) && w > 0 && h > 0
    ? { x, y, w, h }
    : null;
}

/**
 * May reach past the picture, since sampleFrames cuts it to size. A box of 80 by 80 at (80, 60)
 * becomes 96 by 96 at (72, 52).
 */
const widened = ({ x, y, w, h }: PixelBox): PixelBox => ({
  x: Math.floor(x - AROUND_BOX * w),
  y: Math.floor(y - AROUND_BOX * h),
  w: Math.ceil((1 + 2 * AROUND_BOX) * w),
  h: Math.ceil((1 + 2 * AROUND_BOX) * h),
});

/**
 * A square on the longer radius holds the ellipse at any rotation, so `rot` isn't needed. Radii 30
 * and 34 at (120, 100) give a half side of 42.5, hence 85 by 85 at (77, 57).
 */
function aroundFace({ face: { cx, cy, rx, ry, feather = 0 } }: FaceShapes): PixelBox {
  const half = Math.max(rx, ry) * AROUND_FACE + feather;
  const side = Math.ceil(2 * half);
  return { x: Math.floor(cx - half), y: Math.floor(cy - half), w: side, h: side };
}

function hasFace(shapes: unknown): shapes is FaceShapes {
  const face = isRecord(shapes) ? shapes["face"] : null;
  return isRecord(face) && isNumber(face["rx"]) && face["rx"] > 0;
}

/**
 * `ok` must be exactly true, and h, s and y must each be a pair of numbers. The order within a
 * pair isn't checked.
 */
function isRange(colour: unknown): colour is SkinRange {
  const isSpan = (span: unknown) =>
    Array.isArray(span) && span.length === 2 && span.every((one) => isNumber(one));
  return (
    isRecord(colour) &&
    colour["ok"] === true &&
    [colour["h"], colour["s"], colour["y"]].every(isSpan)
  );
}
