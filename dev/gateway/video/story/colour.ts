/**
 * NAME     colour: gives all cameras of a film the colour of one, as LUTs
 * PURPOSE  Each camera is matched by the measures of its own footage.
 */
import { gzipSync } from "node:zlib";
import { bakeCube } from "#main/editing/analysis/colour/cube.ts";
import { deltaE2000, displayToLab } from "#main/editing/analysis/colour/lab.ts";
import { IDENTITY, type Matrix3, type Vec3 } from "#main/editing/analysis/colour/matrix.ts";
import { isNumber, isRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import type { BoardChoices } from "./board.ts";

export interface CameraCube {
  camera: string;
  name: string;
  gz: string;
}

export const MAX_CUBES = 8;
/** A smaller difference isn't seen. */
const SEEN = 3;
/** More contrast and less colour. */
const FILM: Matrix3 = [1.08, 0, 0, 0, 0.88, 0, 0, 0, 0.88];

export function cubesFor(
  means: Readonly<Record<string, Vec3>>,
  hero: string,
  look: BoardChoices["look"],
): CameraCube[] {
  const target = means[hero];
  if (!target) return [];
  return Object.entries(means).flatMap(([camera, mean]) => {
    const apart = deltaE2000(...mean, ...target);
    if (look === "none" && apart < SEEN) return [];
    const A = look === "film" ? FILM : IDENTITY;
    const model = {
      A,
      from: mean,
      to: target,
      strength: 1,
      capped: false,
      gains: [1, 1, 1] as Vec3,
    };
    const { text } = bakeCube(model, { title: `Ottervale match ${camera}` });
    const name = `match-${camera}-${sha256(text).slice(0, 8)}.cube`;
    return [{ camera, name, gz: gzipSync(text).toString("base64") }];
  });
}

/** The mean colour in CIELAB, or null for what is no signature. */
export function meanColour(signature: unknown): Vec3 | null {
  const mean: unknown = isRecord(signature) ? (signature satisfies UnknownRecord)["mean"] : null;
  if (!Array.isArray(mean)) return null;
  const [red, green, blue] = mean;
  return isNumber(red) && isNumber(green) && isNumber(blue) ? displayToLab(red, green, blue) : null;
}
