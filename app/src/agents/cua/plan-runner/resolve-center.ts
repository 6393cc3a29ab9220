/**
 * NAME     resolve-center: finds where a labelled control is now
 * PURPOSE  A step is planned on a label, and clicks where that label stands at the moment it acts.
 * SCOPE    resolveCenterFrom and pointInBounds; pure
 */
import { disambiguate } from "#main/screen/ax/disambiguate.ts";
import type { AxFrontTarget } from "#main/screen/ax/reader/types.ts";
import {
  type Box,
  boxCenter,
  containsPoint,
  okBox,
  type Point,
} from "#page/lib/common/geometry.ts";

/** The likeliest of several look-alikes must lead by this much. */
const IDENTITY_MARGIN = 0.08;

export interface Identity {
  /** How many controls have the label. */
  candidates: number;
  role: string;
}

export type Center = Identity & ({ at: Point; bounds: Box } | { ambiguous: true });

export interface IdentityOptions {
  /** Refuses to guess between look-alikes. */
  strictIdentity?: boolean | undefined;
  /** The role that the control had when it was planned. */
  targetRole?: string | undefined;
  /** The front window's size. */
  view?: { w: number; h: number } | null | undefined;
}

type Target = Pick<AxFrontTarget, "label" | "role" | "enabled" | "bounds">;

/** Returns null if no control has the label. */
export function resolveCenterFrom(
  label: string,
  targets: readonly Target[],
  { strictIdentity = false, targetRole, view }: IdentityOptions = {},
): Center | null {
  const matches = targets.filter((target) => target.label === label && target.bounds);
  const [first] = matches;
  if (!first) return null;
  const candidates = matches.length;
  const choice = strictIdentity ? likeliest(matches, targetRole, view) : first;
  if (!choice?.bounds) return { ambiguous: true, candidates, role: first.role };
  const { bounds, role } = choice;
  return { at: boxCenter(bounds), bounds, candidates, role };
}

/** Returns null if two look-alikes cannot be told apart. */
function likeliest(
  matches: readonly Target[],
  targetRole: string | undefined,
  view: IdentityOptions["view"],
): Target | null {
  const sameRole = matches.filter(({ role }) => role === targetRole);
  const left = sameRole.length > 0 ? sameRole : matches;
  if (left.length === 1) return left[0] ?? null;
  const copies = left.map((target) => ({ ...target, _score: 0 }));
  const [best, second] = disambiguate(copies, left[0]?.label ?? "", null, view);
  if (!best) return null;
  return second && best._score - second._score < IDENTITY_MARGIN ? null : best;
}

/** False for a point or a rectangle that is not finite. The right and the bottom edge are outside. */
export function pointInBounds({ x, y }: Point, bounds: Box | null | undefined): boolean {
  return (
    Number.isFinite(x) && Number.isFinite(y) && okBox(bounds) && containsPoint(bounds, { x, y })
  );
}
