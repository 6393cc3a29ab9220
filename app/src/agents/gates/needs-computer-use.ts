/**
 * NAME     needs-computer-use: decides whether a task goes to the screen lane, and why
 * PURPOSE  An app that exposes no accessibility elements, or a plan that needs a key press, is driven from screenshots.
 * SCOPE    Exports needsComputerUse, called before and after the planner, and keyPlanSeen, called by the planner.
 * NOTES    Grants nothing: the screen lane asks for its own consent.
 */
import { isRecord, toText } from "#main/shared/values.ts";
import { containsPoint, type Box } from "#page/lib/common/geometry.ts";
import { CONTROL_ROLES, TEXT_ROLES } from "./element-roles.ts";
import { isBrowser } from "./platform-browsers.ts";
import { isFiniteRect } from "./rects.ts";

/** Absent before the planner, and when it asked a question or failed. */
export type PlanOutcome = "planned" | "empty-plan" | "ungrounded";

export interface LaneObservation {
  readonly granted?: boolean | undefined;
  readonly targets?: readonly LaneTarget[] | undefined;
  readonly windowBounds?: Box | null | undefined;
  readonly app?: string | undefined;
}

interface LaneTarget {
  readonly role?: unknown;
  readonly label?: unknown;
  readonly enabled?: unknown;
  readonly bounds?: Box | null | undefined;
}

export interface LaneVerdict {
  /** True when the task goes to the screen lane. */
  readonly use: boolean;
  readonly why:
    | "ax-ungranted"
    | "plan-needs-keys"
    | "ax-empty"
    | "screen-first"
    | "ixo-computer"
    | "ixo-accessibility"
    | "ax-sparse-unplannable"
    | "browser-unplannable"
    | "ax-sufficient";
  readonly actionable: number;
  readonly source: "fact" | "ixo" | "heuristic";
}

/** Roles that the accessibility planner can press, select or type into. */
const ACTIONABLE_ROLES: ReadonlySet<unknown> = new Set([
  ...CONTROL_ROLES,
  ...TEXT_ROLES,
  "AXRow",
  "AXCell",
  "AXTab",
  "AXSlider",
  "AXIncrementor",
]);
/** In points. */
const MIN_TARGET_SIDE = 4;
/** Above the three title-bar buttons that every window has. */
const MIN_ACTIONABLE = 5;
const SPARSE_ACTIONABLE = 12;
const IXO_CONFIDENCE = 0.7;

const UNPLANNABLE: ReadonlySet<PlanOutcome | null> = new Set(["empty-plan", "ungrounded"]);

const keyPlans = new WeakSet<object>();

/** Records, by the identity of the target list, whether the plan made from it contains a key press. */
export function keyPlanSeen(targets: readonly unknown[], held: boolean): void {
  if (held) keyPlans.add(targets);
  else keyPlans.delete(targets);
}

export function needsComputerUse({
  observation,
  planOutcome = null,
  ixo = null,
  screenFirst = false,
}: {
  observation: LaneObservation | null | undefined;
  planOutcome?: PlanOutcome | null;
  /** The router model's verdict. */
  ixo?: unknown;
  /** "Work from screenshots" is on */
  screenFirst?: boolean;
}): LaneVerdict {
  if (observation?.granted !== true)
    return { use: false, why: "ax-ungranted", actionable: 0, source: "fact" };
  const { targets, windowBounds, app } = observation;
  const actionable = countActionable(targets, windowBounds);
  if (planOutcome === "empty-plan" && targets && keyPlans.has(targets))
    return { use: true, why: "plan-needs-keys", actionable, source: "fact" };
  if (actionable < MIN_ACTIONABLE)
    return { use: true, why: "ax-empty", actionable, source: "fact" };
  if (planOutcome === null && screenFirst)
    return { use: true, why: "screen-first", actionable, source: "fact" };

  const lane = normalizeIxo(ixo);
  if (lane && lane.confidence >= IXO_CONFIDENCE) {
    const why = lane.use ? "ixo-computer" : "ixo-accessibility";
    return { use: lane.use, why, actionable, source: "ixo" };
  }
  const isUnplannable = UNPLANNABLE.has(planOutcome);
  if (isUnplannable && actionable < SPARSE_ACTIONABLE)
    return { use: true, why: "ax-sparse-unplannable", actionable, source: "heuristic" };
  if (isUnplannable && isBrowser(app))
    return { use: true, why: "browser-unplannable", actionable, source: "heuristic" };
  return { use: false, why: "ax-sufficient", actionable, source: "heuristic" };
}

export function countActionable(
  targets: readonly (LaneTarget | null)[] | null | undefined,
  windowBounds?: Box | null,
): number {
  const window =
    isFiniteRect(windowBounds) && Math.min(windowBounds.w, windowBounds.h) > 0
      ? windowBounds
      : null;
  return (targets ?? []).filter((target) => {
    const { role, label, enabled, bounds } = target ?? {};
    if (!ACTIONABLE_ROLES.has(role) || enabled === false || toText(label).trim() === "")
      return false;
    if (!isFiniteRect(bounds) || Math.min(bounds.w, bounds.h) < MIN_TARGET_SIDE) return false;
    const middle = { x: bounds.x + bounds.w / 2, y: bounds.y + bounds.h / 2 };
    return window === null || containsPoint(window, middle);
  }).length;
}

const IXO_LANES: ReadonlyMap<unknown, boolean> = new Map([
  ["computer", true],
  ["ax", false],
]);

export function normalizeIxo(raw: unknown): { use: boolean; confidence: number } | null {
  if (!isRecord(raw)) {
    const named = IXO_LANES.get(raw);
    return named === undefined ? null : { use: named, confidence: 1 };
  }
  const { use, useComputer, lane } = raw;
  const confidence = Number(raw["confidence"] ?? NaN);
  if (!(confidence >= 0 && confidence <= 1)) return null;
  const chosen = [use, useComputer, IXO_LANES.get(lane === "accessibility" ? "ax" : lane)].find(
    (one) => typeof one === "boolean",
  );
  return typeof chosen === "boolean" ? { use: chosen, confidence } : null;
}
