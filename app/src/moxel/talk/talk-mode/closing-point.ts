/**
 * NAME     closing-point: places the point that a reply ends with
 * PURPOSE  The model estimates a position from a small screenshot; the element's bounds are exact.
 * SCOPE    placeClosingPoint, for the end of a commit
 */
import type { GroundedPoint } from "#bridge/types/overlay.ts";
import {
  EXACT,
  type GroundRead,
  resolvePointViaAx,
  resolvePointViaIxo,
  scoreLabelMatch,
} from "#main/moxel/grounding/ax-ground/index.ts";
import {
  onScreen,
  resolveViaLedger,
  type SceneLedger,
  snapPointViaLedger,
} from "#main/moxel/grounding/scene-ledger/index.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import {
  checkLanding,
  type LandingDeps,
  type LandingTurn,
  type VetoedPoint,
} from "./landing-check.ts";
import { readButtons, standInReason } from "./stand-in.ts";

export interface PointTurn extends LandingTurn {
  lane: string | null;
  prose: string;
  axRead?: GroundRead | null | undefined;
}

/** Lanes whose point means a control. In a lesson it may mean any spot of a figure. */
const CONTROL_LANES = new Set(["point", "guide", "guide-draw"]);

/** Returns null when the reply points at a substitute for what was asked. */
export async function placeClosingPoint(
  written: GroundedPoint,
  turn: PointTurn,
  deps: LandingDeps,
): Promise<GroundedPoint | VetoedPoint | null> {
  const { question, prose, ledger } = turn;
  const point = await groundPoint(written, turn, deps);
  if (standInReason(question.words, prose, point.label, ledger && readButtons(ledger, point)))
    return null;
  return checkLanding(point, turn, deps);
}

async function groundPoint(
  point: GroundedPoint,
  { question, lane, ledger, axRead }: PointTurn,
  { routerModel }: LandingDeps,
): Promise<GroundedPoint> {
  const viaLedger = ledger && groundOnLedger(point, ledger);
  if (viaLedger) return viaLedger;
  if (!axRead || (ledger && !CONTROL_LANES.has(lane ?? ""))) return point;

  const visible = axRead.targets.filter(({ bounds }) => !ledger || onScreen(bounds, ledger));
  const read = { ...axRead, targets: visible };
  const viaLabel: GroundedPoint = resolvePointViaAx(point, read);
  if (viaLabel.grounded || lane !== "point" || !routerModel.isEnabled()) return viaLabel;
  const { words, signal, id: turnId } = question;
  const options = { model: routerModel, turnId, signal };
  return { ...point, ...(await resolvePointViaIxo(words, read, options)) };
}

/** Prefers the element under the point when its name fits, since several may share that name. */
function groundOnLedger(point: GroundedPoint, ledger: SceneLedger): GroundedPoint | null {
  const under = snapPointViaLedger(point, ledger).hit;
  const score = under ? scoreLabelMatch(under.label, point.label) : 0;
  const named = resolveViaLedger({ label: point.label }, ledger);
  const exact = named?.match === "exact" ? named : null;
  const hit = score === EXACT ? under : (exact ?? (score > 0 ? under : null));
  if (!hit?.bounds || !onScreen(hit.bounds, ledger)) return null;
  const { x, y } = boxCenter(hit.bounds);
  return {
    ...point,
    x: Math.round(x),
    y: Math.round(y),
    grounded: true,
    groundLabel: hit.label,
    groundMatch: score === EXACT || exact ? "exact" : "fuzzy",
    groundRole: hit.role,
    bounds: hit.bounds,
    token: hit.token,
    key: hit.key,
    ledgerKind: hit.kind,
  };
}
