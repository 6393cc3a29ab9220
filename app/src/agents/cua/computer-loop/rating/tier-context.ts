/**
 * NAME     tier-context: the record by which the gates rate one action
 * PURPOSE  The gates read nothing themselves, so whatever they must know stands here.
 * SCOPE    tierContext, totalBeside; pure but for the run's own rectangles
 */
import { axParentsOf, submitInScene } from "#main/agents/gates/cu-action-tier/index.ts";
import type {
  OwnRect,
  ProposedAction,
  TierContext,
} from "#main/agents/gates/cu-action-tier/index.ts";
import { dialogAt } from "#main/agents/gates/dialogs.ts";
import { listsFiles, showsFiles } from "#main/agents/gates/written-entries.ts";
import {
  amountIn,
  asksAccountAccess,
  inviteIn,
  totalIn,
} from "#main/agents/gates/step-effect/index.ts";
import { surroundingsOf } from "#main/agents/gates/surroundings.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { type Box, boxCenter, type Point } from "#page/lib/common/geometry.ts";
import { type Neighbour, nearbyOf, openedTexts } from "../../scene-evidence/index.ts";
import { CU_LIMITS } from "../limits.ts";
import type { Run } from "../run-state.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { actsOnFocus, pointsOf, type StepReads } from "./step-reads.ts";

/** How near to a control a total belongs to it. */
const TOTAL_PT = 160;
const TOTAL_NAMES = 24;
const INVITE_PT = 5 * TOTAL_PT;

/** Roles of elements whose middle says nothing about the point that was chosen. */
const AREA_ROLES: ReadonlySet<string> = new Set([
  "AXWindow",
  "AXSheet",
  "AXWebArea",
  "AXScrollArea",
  "AXSplitGroup",
  "AXLayoutArea",
  "AXGroup",
  "AXToolbar",
]);

export function tierContext(
  run: Run,
  action: MappedAction,
  reads: StepReads,
  ownRects: readonly OwnRect[],
): TierContext {
  const { options, target } = run;
  const { at } = pointsOf(action);
  const { scene, front, keyScene, typedAt, axHit, moneySign } = reads;
  const spot = spotOf(action, reads);
  const actsAt = at ?? (typedAt && boxCenter(typedAt));
  const dialog = actsAt && dialogAt(front, actsAt);
  // In a spreadsheet the amounts around a cell are what the user wrote.
  const isFile = !dialog && showsFiles(target);
  const near = neighbours(front, spot).filter((one) => !(isFile && holdsAmount(one)));
  const page = { title: scene?.windowTitle || scene?.docTitle, url: scene?.url };
  return {
    action: proposed(action),
    target,
    probe: reads.probe,
    probeTo: reads.probeTo,
    ownRects,
    ownPids: options.ownPids(),
    menuRects: openMenus(scene),
    axAtPoint: axHit,
    axAtTo: reads.axTo,
    axParents: axParentsOf(front?.targets, axHit),
    dialogAtPoint: dialog !== null,
    dialogText: dialog?.text ?? "",
    moneyContext: moneySign !== "",
    moneyWeak: moneySign === "weak",
    moneyHost: moneySign === "host",
    totalNear: totalBeside(reads, spot),
    inviteNear: inviteIn(spot ? nearbyOf(scene, spot, INVITE_PT, TOTAL_NAMES) : [], page),
    asksAccess: asksAccountAccess(scene?.url, scene?.targets ?? []),
    url: scene?.url ?? "",
    title: page.title,
    pressAt: action.member === "left_mouse_up" ? run.pressAt : null,
    axAtPress: reads.axPress,
    pasteText: reads.pasteText,
    nearby: near.filter(
      ({ label, role }) => label && !(label === axHit?.label && role === axHit.role),
    ),
    around:
      spot &&
      surroundingsOf(front?.targets ?? [], { w: 0, h: 0, ...spot }, dialog ? "" : page.title),
    amountNear: near.some(holdsAmount),
    opened: listsFiles(target) ? openedTexts(scene, axHit) : [],
    ...(actsOnFocus(action) && { submitInWindow: submitInScene(keyScene, target.pid) }),
    secondApps: {
      start: run.start.bundle || run.start.app,
      permitApps: options.permit ? [options.permit.app, ...options.permit.apps] : [],
      opened: [...run.record.opened],
      left: CU_LIMITS.switches - run.switches,
    },
    nearTyped:
      run.record.unsentAt({ pid: target.pid, windowId: reads.windowId, at: actsAt }).length > 0,
    focusPlaced: actsOnFocus(action) && typedAt !== null,
    frameFresh: reads.fresh,
    sceneUnread: reads.sceneUnread,
    taskText: options.task,
    typesSecret: options.secrets.isIn(action.text ?? ""),
    focused: reads.focused,
    secureInput: reads.secure,
    turnNotes: run.turnNotes,
    clipboardOwned: reads.clipOwned,
    runChanges: run.stats.runChanges,
    undos: run.stats.undos,
  };
}

/** What lies around an action is measured from the control's frame: a wide button's price is at its edge. */
export function spotOf(action: MappedAction, { axHit, typedAt }: StepReads): Box | Point | null {
  if (actsOnFocus(action)) return typedAt;
  const isControl = axHit?.bounds && !AREA_ROLES.has(axHit.role);
  return (isControl && axHit.bounds) || pointsOf(action).at;
}

export const totalBeside = ({ scene }: StepReads, spot: Box | Point | null): boolean =>
  spot !== null && totalIn(nearbyOf(scene, spot, TOTAL_PT, TOTAL_NAMES));

const neighbours = (scene: AxScene | null, spot: Box | Point | null): Neighbour[] =>
  spot ? nearbyOf(scene, spot) : [];

const holdsAmount = ({ label, value }: Neighbour): boolean => amountIn(label) || amountIn(value);

const openMenus = (scene: AxScene | null): Box[] =>
  (scene?.menus ?? []).flatMap(({ bounds }) => bounds ?? []);

/** The gates know no middle button. It opens links, so it counts as the left one. */
function proposed({ steps, point, to, ...action }: MappedAction): ProposedAction {
  return {
    ...action,
    point,
    to,
    steps: steps.map((step) => ({
      verb: step.verb,
      ...("pid" in step && { pid: step.pid }),
      ...("modifiers" in step && { modifiers: step.modifiers }),
      ...("button" in step && { button: step.button === "right" ? "right" : "left" }),
    })),
  };
}
