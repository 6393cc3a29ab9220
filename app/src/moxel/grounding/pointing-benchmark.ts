/**
 * NAME     pointing-benchmark: how well three ways of pointing find what was asked for
 * PURPOSE  A change of the grounding rules is judged by recorded cases, with the product's own
 *          rules.
 * SCOPE    scoreCorpus; pure
 * NOTES    No caller yet.
 */
import { scoreMerge } from "#main/screen/ax/hybrid-resolve.ts";
import type { Point } from "#main/shell/contract.ts";
import { boxCenter, containsPoint, growBox, type Box } from "#page/lib/common/geometry.ts";
import { type GroundTarget, resolvePointViaAx } from "./ax-ground/index.ts";

/** One recorded request. All coordinates share one space. */
export interface PointingCase {
  /** The point that the model estimated from the screenshot. */
  visionPoint: Point;
  requestLabel: string;
  axTargets: readonly GroundTarget[];
  visionBbox?: Box;
  visionConfidence?: number;
  /** Where the element really is. */
  expected: Box;
  /** Allowed distance from the expected bounds. */
  tolerancePx?: number;
}
export interface ArmScore {
  hits: number;
  total: number;
  accuracy: number;
}

const UNSTATED_CONFIDENCE = 0.7;

export function hit(point: Point | null, rect: Box | null, tolerance = 0): boolean {
  return point !== null && rect !== null && containsPoint(growBox(rect, tolerance), point);
}

export function predictAx(one: PointingCase): Point {
  const { x, y } = resolved(one);
  return { x, y };
}

export function predictVision({ visionPoint }: PointingCase): Point {
  return visionPoint;
}

export function predictHybrid(one: PointingCase): Point | null {
  const found = resolved(one);
  const read = "bounds" in found ? { bounds: found.bounds, label: found.groundLabel } : null;
  const { visionBbox: bbox, visionConfidence: confidence = UNSTATED_CONFIDENCE } = one;
  const merged = scoreMerge(read, bbox ? { bbox, confidence } : null);
  return merged && boxCenter(merged.bounds);
}

function resolved({ visionPoint, requestLabel, axTargets }: PointingCase) {
  return resolvePointViaAx(
    { ...visionPoint, label: requestLabel },
    { targets: axTargets },
    { name: true },
  );
}

export function scoreCorpus(corpus: readonly PointingCase[]): {
  ax: ArmScore;
  vision: ArmScore;
  hybrid: ArmScore;
} {
  const score = (predict: (one: PointingCase) => Point | null): ArmScore => {
    const hits = corpus.filter((one) => hit(predict(one), one.expected, one.tolerancePx)).length;
    const total = corpus.length;
    return { hits, total, accuracy: total > 0 ? hits / total : 0 };
  };
  return { ax: score(predictAx), vision: score(predictVision), hybrid: score(predictHybrid) };
}
