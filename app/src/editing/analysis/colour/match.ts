/**
 * NAME     match: makes the LUT that gives a recording the colour asked for, and writes it to the job's folder
 * PURPOSE  Each LUT is checked on the recording's own pixels. While it misses, the fit is aimed again.
 * SCOPE    Exports matchToStats, checkTransfer and writeLut. Only writeLut touches files.
 * NOTES    Colours that no display shows are clipped. That alone leaves a first fit short of its target.
 */
import fs from "node:fs";
import path from "node:path";
import { attempt, errorCode } from "#main/shared/errors.ts";
import { sha256 } from "#main/shared/values.ts";
import { type BakeOptions, type CubeLattice, bakeLattice, cubeText, sampleCube } from "./cube.ts";
import { deltaE2000 } from "./lab.ts";
import { type Vec3, scaleBoth } from "./matrix.ts";
import { type ColourStats, type PixelPool, labStats, round3 } from "./pool.ts";
import { type ColourTransfer, transferModel } from "./transfer.ts";

export interface TransferCheck {
  /** How far the graded mean is from the target's, and how far the ungraded one was (CIEDE2000). */
  meanDeltaE: number;
  before: number;
  /** The graded spread of L*, a* and b*, less the target's. */
  sdGap: Vec3;
  after: ColourStats;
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

/** How often the fit may be aimed again after the first. */
const CALIBRATE = 2;

export function matchToStats(
  pool: PixelPool,
  target: ColourStats,
  { strength, size, title, tolerance }: MatchOptions = {},
): ColourMatch {
  const recording = labStats(pool);
  let aim = target;
  let best: Pick<ColourMatch, "model" | "lut" | "check" | "passes"> | undefined;
  for (let passes = 0; passes <= CALIBRATE; passes++) {
    const model = transferModel(recording, aim, { strength });
    const lut = bakeLattice(model, size);
    const check = checkAgainst({ lut, pool, recording, target, tolerance });
    if (!best || miss(check) < miss(best.check)) best = { model, lut, check, passes };
    // An eased grade stops short of the target because it was asked to.
    if (check.ok || model.strength < 1) break;
    aim = aimAgain(aim, target, check.after);
  }
  if (!best) throw new Error("no fit was made");
  const cube = cubeText(best.lut, title);
  return { ...best, cube, fileName: lutFileName(cube), recording };
}

/** Measures what a LUT does to the recording's pixels. */
export function checkTransfer(
  lut: CubeLattice,
  pool: PixelPool,
  target: ColourStats,
  { tolerance }: Pick<MatchOptions, "tolerance"> = {},
): TransferCheck {
  return checkAgainst({ lut, pool, recording: labStats(pool), target, tolerance });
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
  target: ColourStats;
  tolerance: number | undefined;
}): TransferCheck {
  const { lut, pool, recording, target } = run;
  const tolerance = run.tolerance && run.tolerance > 0 ? run.tolerance : TOLERANCE;
  const after = labStats({ rgb: throughCube(lut, pool), n: pool.n });
  const meanDeltaE = round3(deltaE2000(...after.mean, ...target.mean));
  const sdGap: Vec3 = [
    round3(after.sd[0] - target.sd[0]),
    round3(after.sd[1] - target.sd[1]),
    round3(after.sd[2] - target.sd[2]),
  ];
  const ok = [meanDeltaE, ...sdGap].every((gap) => Math.abs(gap) <= tolerance);
  const before = round3(deltaE2000(...recording.mean, ...target.mean));
  return { meanDeltaE, before, sdGap, after, ok };
}

export function throughCube(
  lut: CubeLattice,
  { rgb, n }: Pick<PixelPool, "rgb" | "n">,
): Float32Array {
  const graded = new Float32Array(n * 3);
  const colour: Vec3 = [0, 0, 0];
  for (let i = 0; i < n * 3; i += 3) {
    sampleCube(lut, rgb[i] ?? 0, rgb[i + 1] ?? 0, rgb[i + 2] ?? 0, colour);
    graded[i] = colour[0];
    graded[i + 1] = colour[1];
    graded[i + 2] = colour[2];
  }
  return graded;
}

function miss({ meanDeltaE, sdGap }: TransferCheck): number {
  return sdGap.reduce((sum, gap) => sum + Math.abs(gap), meanDeltaE);
}

/** Moves the aim by what the last fit missed. */
function aimAgain(aim: ColourStats, target: ColourStats, graded: ColourStats): ColourStats {
  const [L, a, b] = aim.mean;
  const mean: Vec3 = [
    L + target.mean[0] - graded.mean[0],
    a + target.mean[1] - graded.mean[1],
    b + target.mean[2] - graded.mean[2],
  ];
  const scale = (axis: 0 | 1 | 2) =>
    graded.sd[axis] === 0 ? 1 : Math.min(1.25, Math.max(0.8, target.sd[axis] / graded.sd[axis]));
  const scales: Vec3 = [scale(0), scale(1), scale(2)];
  return { ...aim, mean, cov: scaleBoth(aim.cov, scales) };
}
