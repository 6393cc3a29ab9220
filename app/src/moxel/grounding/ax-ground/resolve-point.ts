/**
 * NAME     resolve-point: resolves a labelled point to the element with that name
 * PURPOSE  A position estimated from a screenshot is imprecise; the element's rectangle is exact.
 * SCOPE    resolvePointViaAx by the label; ixoPointRequest and resolvePointViaIxo, which ask the router model
 * NOTES    All coordinates are global points.
 */
import { abortError } from "#main/providers/human-error.ts";
import {
  choice,
  pickConfident,
  type RouterModel,
  sanitizeDecisionText,
} from "#main/providers/ixo/index.ts";
import { boxCenter, type Box } from "#page/lib/common/geometry.ts";
import { containerSizedInRead, type DisplayLookup } from "./container-guard.ts";
import { sanitizeAxLabel, sanitizeAxRole } from "./label-hygiene.ts";
import { EXACT, scoreLabelMatch } from "./label-match.ts";
import { type GroundRead, type GroundTarget, rankAxTargets } from "./rank-targets.ts";

export interface Grounded {
  x: number;
  y: number;
  grounded: true;
  /** The matched element's label. */
  groundLabel: string;
  groundMatch: "exact" | "fuzzy";
  groundRole: string;
  bounds: Box;
}

interface ResolveOptions {
  /** The name may add only the kind of thing: see label-match. */
  name?: boolean;
  screen?: DisplayLookup | null;
}

/** Returns the same object when no element matches its label. */
export function resolvePointViaAx<P extends { label?: string }>(
  point: P,
  read: GroundRead | null | undefined,
  { name = false, screen }: ResolveOptions = {},
): P | (P & Grounded) {
  if (!read || !point.label?.trim()) return point;
  let best: { target: GroundTarget; bounds: Box; score: number } | null = null;
  for (const target of read.targets) {
    const { label, role, bounds } = target;
    if (!bounds) continue;
    const score = scoreLabelMatch(label, point.label, { name, role });
    if (score <= (best?.score ?? 0)) continue;
    if (score < EXACT && containerSizedInRead(bounds, read, screen)) continue;
    best = { target, bounds, score };
    if (score === EXACT) break;
  }
  if (!best) return point;
  return { ...point, ...groundedOn(best.target, best.bounds, best.score === EXACT) };
}

function groundedOn(
  { label = "", role = "" }: GroundTarget,
  { x, y, w, h }: Box,
  exact: boolean,
): Grounded {
  const middle = boxCenter({ x, y, w, h });
  return {
    x: Math.round(middle.x),
    y: Math.round(middle.y),
    grounded: true,
    groundLabel: label,
    groundMatch: exact ? "exact" : "fuzzy",
    groundRole: role,
    bounds: { x, y, w, h },
  };
}

// ---- by the router model --------------------------------------------------------------------------------------------

export const IXO_POINT_TIMEOUT_MS = 1200;
const PRESENT_FLOOR = 0.4;
const NOT_THERE = "none";

interface Listed<T> {
  t: T;
  label: string;
  role: string;
}

/** Builds the complete decision request. */
export function ixoPointRequest<T extends GroundTarget>(
  request: string,
  read: GroundRead<T>,
  screen?: DisplayLookup | null,
) {
  const listed: Listed<T>[] = rankAxTargets(read.targets)
    .filter(({ bounds }) => !bounds || !containerSizedInRead(bounds, read, screen))
    .map((t) => ({ t, label: sanitizeAxLabel(t.label), role: sanitizeAxRole(t.role) }))
    .filter(({ label }) => label);
  const criteria = Object.fromEntries([
    [NOT_THERE, "the requested thing is not present among these elements"],
    ...listed.map(({ t: { token = "", enabled, bounds }, role, label }) => {
      const at = bounds
        ? `at x=${bounds.x},y=${bounds.y},w=${bounds.w},h=${bounds.h}`
        : "at an unknown place";
      return [token, `${role} labelled "${label}" ${at}${enabled === false ? " (disabled)" : ""}`];
    }),
  ]);
  const elements = listed.map(({ t: { token, enabled, bounds }, role, label }) => ({
    id: token,
    role,
    label,
    ...(bounds && { x: bounds.x, y: bounds.y, w: bounds.w, h: bounds.h }),
    ...(enabled === false && { disabled: true }),
  }));
  const state = { request: sanitizeDecisionText(request), app: read.app ?? "", elements };
  return { listed, criteria, state };
}

/**
 * Returns the element that the user means, or null if there is none or no decision arrives in time.
 */
export async function resolvePointViaIxo(
  words: string,
  read: GroundRead,
  {
    model,
    signal,
    turnId,
    screen,
    timeoutMs = IXO_POINT_TIMEOUT_MS,
  }: {
    model: Pick<RouterModel, "decideSafe">;
    /** Aborts when the user interrupts the turn; the call then rejects. */
    signal?: AbortSignal;
    turnId?: string | null;
    screen?: DisplayLookup | null;
    timeoutMs?: number;
  },
): Promise<Grounded | null> {
  const { listed, criteria, state } = ixoPointRequest(words, read, screen);
  if (!state.request || listed.length === 0) return null;
  const decision = await model.decideSafe({
    state,
    questions: { target: choice("Which element does the request ask for?", criteria) },
    signal,
    turnId,
    timeoutMs,
    maxAttempts: 1,
  });
  if (signal?.aborted) throw abortError();
  const token = pickConfident(decision?.answers, "target", PRESENT_FLOOR);
  const chosen = listed.find(({ t }) => t.token === token)?.t;
  if (!chosen?.bounds) return null;
  return groundedOn(chosen, chosen.bounds, scoreLabelMatch(chosen.label, words) === EXACT);
}
