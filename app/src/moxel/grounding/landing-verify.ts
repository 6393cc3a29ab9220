/**
 * NAME     landing-verify: is the named element really where a point landed?
 * PURPOSE  a pointing lane can have its point looked at once more, and found anew when it is wrong
 * SCOPE    verifyLanding, cropBox, parseYesNo; pure, ready for a lane that brings the eyes
 * NOTES    never rejects, and moves nothing: the caller decides what an answer is worth
 */
import type { AxBounds } from "#main/screen/ax/reader/types.ts";
import type { Grounded } from "./ax-ground/index.ts";

const PAD = 12;

export type LandedPoint = Pick<Grounded, "grounded" | "groundLabel" | "bounds">;

export interface LandingEyes<P> {
  /** Whether the element is inside the box, in the model's words. */
  askVision?: (look: { label: string; box: AxBounds }) => Promise<string>;
  /** The same label on a new read. */
  reResolve?: (point: P) => Promise<P | null>;
  maxRetries?: number;
}

export interface LandingAnswer<P> {
  /** Null: nobody could tell. */
  verified: boolean | null;
  /** The one it ended on. */
  point: P;
  /** How often it was asked. */
  attempts: number;
  reason?: "not-grounded" | "no-verifier" | "vision-error";
}

export async function verifyLanding<P extends Partial<LandedPoint> | null>(
  point: P,
  { askVision, reResolve, maxRetries = 1 }: LandingEyes<P>,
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

function placeOf(point: Partial<LandedPoint> | null): { label: string; bounds: AxBounds } | null {
  const { grounded, groundLabel = "", bounds } = point ?? {};
  return grounded && bounds ? { label: groundLabel, bounds } : null;
}

/** In the bounds' own unit. */
export function cropBox({ x, y, w, h }: AxBounds, pad = PAD): AxBounds {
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
