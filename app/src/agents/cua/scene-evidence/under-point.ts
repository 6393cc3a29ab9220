/**
 * NAME     under-point: the element and the dialog at a point
 * PURPOSE  A read lists the elements of all the app's windows. A click reaches only what is in front.
 * SCOPE    hitAt, axAtPoint, fieldIn, aroundFocus, windowPart, standBoundsOf, dialogTextAt; pure
 * NOTES    A read lists an element before its children.
 */
import { dialogAt, type DialogScene } from "#main/agents/gates/dialogs.ts";
import { TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import type { AxTarget, AxWindow, SceneRecord } from "#main/screen/ax/reader/types.ts";
import {
  type Box,
  boxArea,
  boxCenter,
  containsPoint,
  okBox,
  overlapArea,
  type Point,
} from "#page/lib/common/geometry.ts";
import { CONTAINER_ROLES, isArea } from "../computer-text/index.ts";
import type { WindowUnderPoint } from "../input-helper/types.ts";

export type ElementSummary = Pick<AxTarget, "role" | "subrole" | "label" | "help" | "value"> & {
  bounds: Box;
};

type Windows = Pick<SceneRecord, "targets" | "windows">;
type Bounded = AxTarget & { bounds: Box };

/** What a step reaches, and what is around it. */
export interface Hit<Scene> {
  element: ElementSummary | null;
  /** The read without the app's other windows. */
  window: Scene | null;
  /** What can be reached there: the open menu, the sheet or the dialog at the point, or else the whole window. */
  front: Scene | null;
}

/** `probe`: what the input helper found at the point. Without it, all windows count. */
export function hitAt<Scene extends Windows>(
  scene: Scene | null,
  point: Point,
  probe: Pick<WindowUnderPoint, "bounds" | "menu"> | null,
): Hit<Scene> {
  const window = scene && windowPart(scene, probe?.bounds);
  const item = probe?.menu;
  if (item) {
    // The helper also names items that the read does not list.
    const front = window && onlyMenus(window);
    const listed = front && smallestAt(front, point);
    const { role, title } = item;
    const element = {
      role: role || listed?.role || "AXMenuItem",
      subrole: "",
      label: title || listed?.label || "",
      help: listed?.help ?? "",
      value: "",
      bounds: listed?.bounds ?? { ...point, w: 1, h: 1 },
    };
    return { element, window, front };
  }
  const front = window && frontPart(window, point);
  return { element: front && smallestAt(front, point), window, front };
}

/** For a read alone, without a probe. */
export const axAtPoint = (scene: Windows | null, point: Point): ElementSummary | null =>
  hitAt(scene, point, null).element;

/** Returns the text field that is where this one was. */
export const fieldIn = (scene: Windows | null, was: Box): AxTarget | undefined =>
  scene?.targets.find((one) => TEXT_ROLES.has(one.role) && isAt(one, boxCenter(was)));

/** Returns what is around the focused element. Keys reach no other window. */
export function aroundFocus<Scene extends Windows>(
  scene: Scene | null,
  focused: AxTarget | undefined,
): Omit<Hit<Scene>, "element"> {
  if (!scene || !focused) return { window: scene, front: scene };
  const window = onlyWindow(scene, focused.win);
  return { window, front: focused.bounds ? frontPart(window, boxCenter(focused.bounds)) : window };
}

/** The helper and the reader measure a window's frame slightly differently. */
const SAME_WINDOW_SHARE = 0.9;

/** Leaves out what other windows show. A read that has no such window stays whole. */
export function windowPart<Scene extends Windows>(
  scene: Scene,
  bounds: Box | null | undefined,
): Scene {
  if (!bounds) return scene;
  const [best] = scene.windows
    .map((window) => ({ window, share: commonShare(window, bounds) }))
    .filter(({ share }) => share >= SAME_WINDOW_SHARE)
    .toSorted((a, b) => b.share - a.share || Number(b.window.focused) - Number(a.window.focused));
  return best ? onlyWindow(scene, best.window.index) : scene;
}

function commonShare({ bounds: a }: AxWindow, b: Box): number {
  const common = a ? overlapArea(a, b) : 0;
  return common > 0 && a ? common / (boxArea(a) + boxArea(b) - common) : 0;
}

/** Menus belong to no window. */
const onlyWindow = <Scene extends Windows>(scene: Scene, index: number | null): Scene => ({
  ...scene,
  targets: scene.targets.filter(({ win }) => win === null || win === index),
});

const PANEL_ROLES: ReadonlySet<string> = new Set(["AXSheet", "AXPopover"]);
const PANEL_SUBROLES: ReadonlySet<string> = new Set([
  "AXDialog",
  "AXSystemDialog",
  "AXApplicationDialog",
  "AXApplicationAlertDialog",
]);

function frontPart<Scene extends Windows>(scene: Scene, point: Point): Scene {
  const at = scene.targets.filter((one) => isAt(one, point));
  if (at.some(isOfMenu)) return onlyMenus(scene);
  const panel = at.findLast(
    ({ role, subrole }) => PANEL_ROLES.has(role) || PANEL_SUBROLES.has(subrole),
  );
  const own = panel ? withChildren(scene.targets, panel) : [];
  const last = own.at(-1);
  // Some readers do not tell which element encloses another.
  if (!panel || !last || own.length === 1) return scene;
  if (PANEL_ROLES.has(panel.role)) return { ...scene, targets: own };
  // A page paints what it adds later over its dialog, such as the list of a pop-up.
  return { ...scene, targets: [...own, ...scene.targets.slice(scene.targets.indexOf(last) + 1)] };
}

const isOfMenu = ({ role, win }: AxTarget): boolean =>
  win === null && (role === "AXMenuItem" || role === "AXMenuBarItem");

const onlyMenus = <Scene extends Windows>(scene: Scene): Scene => ({
  ...scene,
  windows: [],
  targets: scene.targets.filter(isOfMenu),
});

function withChildren(targets: readonly AxTarget[], panel: AxTarget): AxTarget[] {
  const inside = new Set([panel.token]);
  return targets.filter((one) => {
    const isInside = one === panel || (one.parent !== null && inside.has(one.parent));
    if (isInside) inside.add(one.token);
    return isInside;
  });
}

/** Among elements of the same size, the first one. */
function smallestAt({ targets }: Windows, point: Point): ElementSummary | null {
  let smallest: Bounded | undefined;
  for (const target of targets) {
    if (!isAt(target, point)) continue;
    if (!smallest || boxArea(target.bounds) < boxArea(smallest.bounds)) smallest = target;
  }
  if (!smallest) return null;
  const { role, subrole, label, help, value, bounds } = smallest;
  return { role, subrole, label, help, value, bounds };
}

/** Returns the box beside which the character may stand. It never stands beside a page or a window. */
export function standBoundsOf(
  element: { role?: string; bounds?: Box | null } | null | undefined,
  displayBounds: Box | null | undefined,
): Box | null {
  const { role = "", bounds } = element ?? {};
  if (!okBox(bounds) || bounds.w === 0 || bounds.h === 0) return null;
  return CONTAINER_ROLES.has(role) || isArea(bounds, displayBounds) ? null : { ...bounds };
}

/** Returns an empty text outside of dialogs. */
export const dialogTextAt = (scene: DialogScene | null | undefined, point: Point): string =>
  dialogAt(scene, point)?.text ?? "";

function isAt(target: AxTarget, point: Point): target is Bounded {
  return target.bounds !== null && containsPoint(target.bounds, point);
}
