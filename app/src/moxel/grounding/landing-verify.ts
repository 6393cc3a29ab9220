/**
 * NAME     landing-verify: verifies with a vision model that a point is on the named element
 * PURPOSE  A pointing lane can check its point and re-resolve it when it is wrong.
 * SCOPE    verifyLanding, cropBox, parseYesNo; pure, the caller supplies the vision call
 * NOTES    No caller yet. Never rejects and moves nothing: the caller decides what to do with the result.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import type { Grounded } from "./ax-ground/index.ts";

const PAD = 12;

export type LandedPoint = Pick<Grounded, "grounded" | "groundLabel" | "bounds">;

export interface LandingDeps<P> {
  /** Asks whether the element is inside the box. Returns the model's raw reply. */
  askVision?: (look: { label: string; box: Box }) => Promise<string>;
  /** Resolves the same label against a fresh read. */
  reResolve?: (point: P) => Promise<P | null>;
  maxRetries?: number;
}

export interface LandingAnswer<P> {
  /** Null when inconclusive. */
  verified: boolean | null;
  /** The final point. */
  point: P;
  /** Number of vision calls made. */
  attempts: number;
  reason?: "not-grounded" | "no-verifier" | "vision-error";
}

export async function verifyLanding<P extends Partial<LandedPoint> | null>(
  point: P,
  { askVision, reResolve, maxRetries = 1 }: LandingDeps<P>,
): Promise<LandingAnswer<P>> {
  const ended = { verified: null, point, attempts: 0 } as const;
  let place = placeOf(point);
  if (!place) return { ...ended, reason: "not-grounded" };
  if (!askVision) return { ...ended, reason: "no-verifier" };
  let current = point;
  for (let attempts = 1; ; attempts += 1) {
    let verified: boolean | null;
    try {
      const { label, bounds } = place;
      verified = parseYesNo(await askVision({ label, box: cropBox(bounds) }));
    } catch {
      return { verified: null, point: current, attempts, reason: "vision-error" };
    }
    const mayRetry = verified !== true && attempts <= maxRetries;
    const fresh = mayRetry ? await reResolve?.(current).catch(() => null) : null;
    place = fresh ? placeOf(fresh) : null;
    if (!fresh || !place) return { verified, point: current, attempts };
    current = fresh;
  }
}

function placeOf(point: Partial<LandedPoint> | null): { label: string; bounds: Box } | null {
  const { grounded, groundLabel = "", bounds } = point ?? {};
  return grounded && bounds ? { label: groundLabel, bounds } : null;
}

/** In the bounds' own unit. */
export function cropBox({ x, y, w, h }: Box, pad = PAD): Box {
  const [left, top] = [Math.max(0, x - pad), Math.max(0, y - pad)];
  return {
    x: Math.round(left),
    y: Math.round(top),
    w: Math.round(w + 2 * pad),
    h: Math.round(h + 2 * pad),
  };
}

/** Null when the reply says neither, or both. */
export function parseYesNo(text: string): boolean | null {
  const said = text.trim().toLowerCase();
  if (/^(?:yes|y|true|correct|present|visible|it'?s there)(?!\w)/.test(said)) return true;
  if (/^(?:n|false|incorrect|absent)/.test(said)) return false;
  const [yes, no] = [/\byes\b/.test(said), /\bno\b/.test(said)];
  return yes === no ? null : yes;
}
