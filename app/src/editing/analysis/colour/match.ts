/**
 * NAME     match: makes the LUT that gives a recording the colour asked for, and writes it to the job's folder
 * PURPOSE  Each LUT is tried on the recording's own pixels. While it misses, the fit is aimed again.
 * SCOPE    Exports matchToStats and writeLut. Only writeLut touches files.
 * NOTES    Colours that no display shows are clipped. That alone leaves a first fit short of its target.
 */
import fs from "node:fs";
import path from "node:path";
import { attempt, errorCode } from "#main/shared/errors.ts";
import { sha256 } from "#main/shared/values.ts";
import { round3 } from "#page/lib/common/numbers.ts";
import { type BakeOptions, type CubeLattice, bakeLattice, cubeText, sampleCube } from "./cube.ts";
import { isSkin, middleOf, neutralsOf, pixelsOf, usableOf } from "./groups.ts";
import { deltaE2000, hueOf } from "./lab.ts";
import { type Vec3, scaleBoth } from "./matrix.ts";
import { type ColourStats, type PixelPool, labStats } from "./pool.ts";
import { type ColourTransfer, graded, transferModel } from "./transfer.ts";

export interface TransferCheck {
  /** How far the graded mean is from the target's, and how far the ungraded one was (CIEDE2000). */
  meanDeltaE: number;
  before: number;
  /** The graded spread of L*, a* and b*, less the target's. */
  sdGap: Vec3;
  after: ColourStats;
  /** Faces still look like faces, greys have no more than a tint, and black is black. */
  ok: boolean;
}

export interface ColourMatch {
  model: ColourTransfer;
  cube: string;
  lut: CubeLattice;
  fileName: string;
  check: TransferCheck;
  recording: ColourStats;
  /** The number of the chosen fit. The first is 0. */
  passes: number;
}

export interface MatchOptions extends BakeOptions {
  strength?: number | undefined;
  /** In CIELAB units, for the mean and for each spread. */
  tolerance?: number | undefined;
}

type LutFiles = Pick<
  typeof fs,
  "openSync" | "writeFileSync" | "closeSync" | "rmSync" | "readFileSync" | "utimesSync"
>;

const REFERENCE_PREFIX = "ottervale-reference";
const TOLERANCE = 2;

/** Of full intensity. */
const MAX_BLACK = 0.04;
/** How much colour a grade may give to grey, as chroma. A warmer one gives 7. */
const MAX_TINT = 9;
/** From pink to orange. Skin of any colour lies between, in any light that people film in. */
const SKIN_HUES = [5, 90] as const;
/** With less, a colour has no hue to speak of. */
const MIN_HUE_CHROMA = 6;

/** How often the fit may be aimed again after the first. */
const CALIBRATE = 2;

export function matchToStats(
  pool: PixelPool,
  target: ColourStats,
  { strength, size, title, tolerance = TOLERANCE }: MatchOptions = {},
): ColourMatch {
  const recording = labStats(pool);
  // Shadows are eased, so a dark recording is not to reach the target. Only what a display can't show is made up for.
  const whole = transferModel(recording, target);
  const wanted = labStats(pool, (lab) => graded(whole, lab));
  let aim = target;
  let best: Pick<ColourMatch, "model" | "lut" | "check" | "passes"> | undefined;
  for (let passes = 0; passes <= CALIBRATE; passes++) {
    const model = transferModel(recording, aim, { strength });
    const lut = bakeLattice(model, size);
    const check = checkAgainst({ lut, pool, recording, wanted, target });
    if (!best || miss(check) < miss(best.check)) best = { model, lut, check, passes };
    // An eased grade stops short of the target because it was asked to.
    const isClose = [check.meanDeltaE, ...check.sdGap].every((gap) => Math.abs(gap) <= tolerance);
    if (isClose || model.strength < 1) break;
    aim = aimAgain(aim, wanted, check.after);
  }
  if (!best) throw new Error("no fit was made");
  const cube = cubeText(best.lut, title);
  return { ...best, cube, fileName: lutFileName(cube), recording };
}

/** The name is made from the text, so that one grade always has one name. */
function lutFileName(text: string, prefix = REFERENCE_PREFIX): string {
  return `${prefix}-${sha256(text).slice(0, 12)}.cube`;
}

/**
 * Writes a LUT and returns its path. The folder must exist. A file that holds the same text is kept as it is, and one
 * that holds only its beginning is completed. One that holds anything else is never replaced, and throws.
 */
export function writeLut(
  outDir: string,
  text: string,
  { fs: files = fs }: { fs?: LutFiles | undefined } = {},
  prefix = REFERENCE_PREFIX,
): string {
  if (!path.isAbsolute(outDir)) throw new TypeError("the job folder must be an absolute path");
  if (!/^LUT_3D_SIZE \d+$/m.test(text)) throw new TypeError("not a .cube");
  const file = path.join(outDir, lutFileName(text, prefix));
  let handle: number;
  try {
    handle = files.openSync(file, "wx", 0o644);
  } catch (error) {
    if (errorCode(error) !== "EEXIST") throw error;
    const found = files.readFileSync(file, "utf8");
    if (found === text) {
      // Resolve is given the newest grade of the folder, and an earlier edit may have made this one.
      attempt(() => files.utimesSync(file, new Date(), new Date()));
      return file;
    }
    // The app or the computer stopped in the middle of writing this very text.
    if (!text.startsWith(found)) throw error;
    handle = files.openSync(file, "w", 0o644);
  }
  try {
    files.writeFileSync(handle, text);
  } catch (error) {
    // Half a LUT under this name would refuse every later write of the same grade.
    files.rmSync(file, { force: true });
    throw error;
  } finally {
    files.closeSync(handle);
  }
  return file;
}

function checkAgainst(run: {
  lut: CubeLattice;
  pool: PixelPool;
  recording: ColourStats;
  wanted: ColourStats;
  target: ColourStats;
}): TransferCheck {
  const { lut, pool, recording, wanted, target } = run;
  const rgb = throughCube(lut, pool);
  const after = labStats({ rgb, n: pool.n });
  return {
    meanDeltaE: round3(deltaE2000(...after.mean, ...wanted.mean)),
    before: round3(deltaE2000(...recording.mean, ...wanted.mean)),
    sdGap: [
      round3(after.sd[0] - wanted.sd[0]),
      round3(after.sd[1] - wanted.sd[1]),
      round3(after.sd[2] - wanted.sd[2]),
    ],
    after,
    ok:
      Math.max(...sampleCube(lut, 0, 0, 0)) <= MAX_BLACK &&
      looksNatural(pool, { ...pool, rgb }, Math.hypot(target.mean[1], target.mean[2])),
  };
}

/** `tint`: how far the target's own colours lie from grey. */
function looksNatural(recording: PixelPool, result: PixelPool, tint: number): boolean {
  const [before, after] = [pixelsOf(recording), pixelsOf(result)];
  const usable = usableOf(before);
  const greys = neutralsOf(before, usable);
  const cast = middleOf(before, greys);
  const most = Math.max(tint, Math.hypot(...cast) + MAX_TINT);
  if (Math.hypot(...middleOf(after, greys)) > most) return false;

  const skin = usable.filter((i) => {
    const [L = 0, a = 0, b = 0] = before.lab.subarray(i * 3, i * 3 + 3);
    return isSkin(L, a - cast[0], b - cast[1]);
  });
  const [a, b] = middleOf(after, skin);
  const hue = hueOf(a, b);
  return Math.hypot(a, b) < MIN_HUE_CHROMA || (hue >= SKIN_HUES[0] && hue <= SKIN_HUES[1]);
}

export function throughCube(
  lut: CubeLattice,
  { rgb, n }: Pick<PixelPool, "rgb" | "n">,
): Float32Array {
  const changed = new Float32Array(n * 3);
  const colour: Vec3 = [0, 0, 0];
  for (let i = 0; i < n * 3; i += 3) {
    sampleCube(lut, rgb[i] ?? 0, rgb[i + 1] ?? 0, rgb[i + 2] ?? 0, colour);
    changed[i] = colour[0];
    changed[i + 1] = colour[1];
    changed[i + 2] = colour[2];
  }
  return changed;
}

function miss({ meanDeltaE, sdGap }: TransferCheck): number {
  return sdGap.reduce((sum, gap) => sum + Math.abs(gap), meanDeltaE);
}

/** Moves the aim by what the last fit missed. */
function aimAgain(aim: ColourStats, target: ColourStats, after: ColourStats): ColourStats {
  const [L, a, b] = aim.mean;
  const mean: Vec3 = [
    L + target.mean[0] - after.mean[0],
    a + target.mean[1] - after.mean[1],
    b + target.mean[2] - after.mean[2],
  ];
  const scale = (axis: 0 | 1 | 2) =>
    after.sd[axis] === 0 ? 1 : Math.min(1.25, Math.max(0.8, target.sd[axis] / after.sd[axis]));
  const scales: Vec3 = [scale(0), scale(1), scale(2)];
  return { ...aim, mean, cov: scaleBoth(aim.cov, scales) };
}
