/**
 * NAME     body: draws Moxel inside the resident's box, in 2D or 3D
 * PURPOSE  The look can change, or 3D can fail, while the box, its place and its listeners stay.
 * SCOPE    Exports residentBodyMount, residentBodyUnmount, residentLookSet and residentWants3d.
 * NOTES    A 3D failure affects only this page. The setting is never changed.
 */
import type { MoxelLook } from "#bridge/types/settings.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { markup } from "#page/lib/moxel/character/index.ts";
import { pieces } from "../registry.ts";
import { page, reducedMotion } from "../page-state.ts";
import { residentStartDay, residentStopDay } from "./day.ts";
import type { Resident3dLibrary } from "./libraries.ts";
import { reportResidentPainted, residentPaintedSync } from "./painted.ts";
import { goHome, residentLanded3d } from "./place.ts";
import { resident, residentIsAway, residentSize } from "./state.ts";

const log = createLog("moxel-3d");
const IN_3D = "moxel-resident-3d";

let look: MoxelLook = "2d";
/** Why 3D failed on this page. */
let failure: string | null = null;
/** Incremented by every mount and unmount, so that a late load or failure can see that it is stale. */
let generation = 0;
let isLoading = false;

export function residentWants3d(): boolean {
  return look === "3d" && failure === null;
}

/** Choosing "3d" again retries after a failure. */
export function residentLookSet(next: MoxelLook): void {
  look = pieces.moxelLook ? next : "2d";
  if (look === "3d") failure = null;
  const is3d = resident.body3d !== null || isLoading;
  if (!resident.element || is3d === residentWants3d()) return;
  residentBodyUnmount();
  residentBodyMount();
}

export function residentBodyMount(): void {
  const box = resident.element;
  if (!box) return;
  generation++;
  if (!residentWants3d()) return draw2d(box);
  const { moxelLook, resident3d } = pieces;
  const choice = attempt(() => moxelLook?.choose({ setting: look, ...moxelLook.probe(document) }));
  if (choice?.look !== "3d") fallBack(choice?.reason ?? "probe");
  else if (resident3d) void load3d(box, resident3d);
  else fallBack("load");
}

export function residentBodyUnmount(): void {
  generation++;
  isLoading = false;
  residentStopDay();
  attempt(() => resident.body3d?.stop());
  resident.body3d = null;
  resident.element?.classList.remove(IN_3D);
  resident.element?.replaceChildren();
}

function draw2d(box: HTMLElement): void {
  box.innerHTML = markup({
    uid: "resident",
    size: resident.size,
    skin: page.residentSkin,
    title: "",
  });
  goHome();
  if (performance.getEntriesByName("first-contentful-paint").length > 0) return residentStartDay();
  // At start-up Moxel is drawn first: starting the day would delay the first frame that shows anything. The browser may
  // already have painted the empty page, while the script was loading.
  const mounted = generation;
  residentPaintedSync();
  requestAnimationFrame(() => setTimeout(() => mounted === generation && residentStartDay()));
}

async function load3d(box: HTMLElement, library: Resident3dLibrary): Promise<void> {
  const mounted = generation;
  isLoading = true;
  let lib: unknown;
  try {
    lib = await library.load();
  } catch {
    if (mounted === generation) fallBack("load");
    return;
  }
  if (mounted !== generation) return;
  isLoading = false;
  draw3d(box, library, lib);
}

function draw3d(box: HTMLElement, library: Resident3dLibrary, lib: unknown): void {
  const mounted = generation;
  box.classList.add(IN_3D);
  try {
    resident.body3d = library.create({
      lib,
      host: box,
      dims: residentSize(),
      skin: page.residentSkin,
      reduce: reducedMotion,
      onIdle: residentPaintedSync,
      onLanded: residentLanded3d,
      onPainted: reportResidentPainted,
      // The body reports from inside its own frame, where it must not be torn down.
      onFail: (reason) => void setTimeout(() => mounted === generation && fallBack(reason), 0),
    });
  } catch (error) {
    return fallBack(`mount: ${error instanceof Error ? error.message : String(error)}`);
  }
  if (residentIsAway() || resident.docked) attempt(() => resident.body3d?.setAway(true));
  goHome();
  residentStartDay();
}

function fallBack(reason: string): void {
  log.info("resident in 2D:", reason);
  failure = reason;
  residentBodyUnmount();
  if (resident.element) draw2d(resident.element);
}
