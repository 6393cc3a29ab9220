/**
 * NAME     hybrid-resolve: merges the accessibility and vision results into one target
 * PURPOSE  Two sources that agree give higher confidence than either alone.
 * SCOPE    scoreMerge; pure. Both rectangles are in one unit
 */
import type { Box } from "#page/lib/common/geometry.ts";

export interface MergedTarget {
  source: "ax" | "vision" | "hybrid";
  bounds: Box;
  confidence: number;
  label: string | null;
  role: string | null;
  /** Distance between the two centres, when the sources agree. */
  agreement?: number;
  /** Distance between the two centres, when they disagree. */
  disagreement?: number;
}

const AX_CONFIDENCE = 0.85;
const VISION_SHARE = 0.8;
const AGREE_WITHIN = 80;
const MOST = 0.98;

export function scoreMerge(
  ax: { bounds?: Box | null; label?: string; role?: string } | null | undefined,
  vision: { bbox?: Box | null; confidence: number } | null | undefined,
): MergedTarget | null {
  const read: MergedTarget | null = ax?.bounds
    ? {
        source: "ax",
        bounds: ax.bounds,
        confidence: AX_CONFIDENCE,
        label: ax.label ?? null,
        role: ax.role ?? null,
      }
    : null;
  const seen: MergedTarget | null = vision?.bbox
    ? {
        source: "vision",
        bounds: vision.bbox,
        confidence: vision.confidence * VISION_SHARE,
        label: null,
        role: null,
      }
    : null;
  if (!read || !seen) return read ?? seen;
  const apart = distance(read.bounds, seen.bounds);
  if (apart < AGREE_WITHIN) {
    const confidence = Math.min(MOST, AX_CONFIDENCE + (1 - AX_CONFIDENCE) * seen.confidence);
    return { ...read, source: "hybrid", confidence, agreement: apart };
  }
  return { ...(seen.confidence > read.confidence ? seen : read), disagreement: apart };
}

function distance(a: Box, b: Box): number {
  return Math.hypot(a.x + a.w / 2 - b.x - b.w / 2, a.y + a.h / 2 - b.y - b.h / 2);
}
