/**
 * NAME     act-3d: lends the 3D cursor body to the act layer
 * PURPOSE  There is only one such body. A lesson or a point keeps it, and the act node hides meanwhile.
 * SCOPE    actAttach3d, actReclaim3d, actDetach3d
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { pieces } from "../registry.ts";
import { page, sceneRoot } from "../page-state.ts";
import { resident } from "../resident/state.ts";

const log = createLog("moxel-3d");
const YIELDED = "moxel-act-yielded";

let watch: MutationObserver | null = null;

const residentIs3d = (): boolean => resident.body3d !== null;

/** Returns true if the node is now drawn in 3D. After a failure it shows in 2D. */
export function actAttach3d(node: SVGGElement): boolean {
  const { cursor3d } = pieces;
  if (!cursor3d || !residentIs3d()) return false;
  try {
    const isTaken = isHeldByAnother(node);
    const isDrawn =
      !isTaken && cursor3d.attach(node, { want: residentIs3d, skin: () => page.residentSkin });
    node.classList.toggle(YIELDED, isTaken);
    if (isTaken || isDrawn) watchHolder(node);
    return isDrawn;
  } catch (error) {
    actDetach3d(node);
    log.warn(`act cursor drawn in 2D: ${error instanceof Error ? error.message : String(error)}`);
    return false;
  }
}

/** Shows a node that had yielded, once the other holder has gone. */
export function actReclaim3d(node: SVGGElement): void {
  if (!node.classList.contains(YIELDED) || isHeldByAnother(node)) return;
  node.classList.remove(YIELDED);
  if (pieces.cursor3d?.holder() !== node) actAttach3d(node);
}

export function actDetach3d(node: SVGGElement): void {
  watch?.disconnect();
  watch = null;
  node.classList.remove(YIELDED);
  attempt(() => pieces.cursor3d?.detach(node));
}

/** The body holds on to a removed node for a while, which does not count. */
function isHeldByAnother(node: SVGGElement): boolean {
  const holder = residentIs3d() ? pieces.cursor3d?.holder() : null;
  return !!holder && holder !== node && holder.isConnected;
}

/** The holder changes only when a cursor layer enters or leaves the scene. */
function watchHolder(node: SVGGElement): void {
  if (watch) return;
  watch = new MutationObserver(() => {
    if (isHeldByAnother(node)) node.classList.add(YIELDED);
    else actReclaim3d(node);
  });
  watch.observe(sceneRoot(), { childList: true });
}
