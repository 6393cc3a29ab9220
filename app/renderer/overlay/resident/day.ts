/**
 * NAME     day: starts and stops the resident's idle day
 * PURPOSE  Moxel does something now and then, and nothing at all under reduced motion, while asleep or during a task.
 * SCOPE    Exports residentStartDay, residentStopDay, residentRest and residentTask.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { MoxelWorld, type World } from "#page/lib/moxel/character/world/index.ts";
import { page, reducedMotion } from "../page-state.ts";
import type { ResidentDay } from "./libraries.ts";
import { residentLifeStart, residentLifeStop } from "./life.ts";
import { residentPaintedSync } from "./painted.ts";
import { resident, residentDrawing, residentIsPresent } from "./state.ts";

const log = createLog("moxel-world");

export function residentStartDay(): void {
  if (!resident.element || resident.world || reducedMotion()) return;
  try {
    resident.world2d = createWorld2d(resident.element);
    const world = resident.body3d?.world ?? resident.world2d;
    resident.world = world && outsideTasks(world);
    if (resident.asleep) resident.world?.sleep(true);
    if (residentIsPresent()) resident.world?.start({ rest: resident.awake });
    else resident.world?.pause(); // so that Moxel's return resumes it
    if (resident.lifeWanted) residentLifeStart();
  } catch (error) {
    log.error("failed to start:", error);
  }
  residentPaintedSync();
}

/**
 * Keeps the day still while a task works on this display, whatever starts it. The things beside Moxel would be hidden
 * from the task's screenshots, and closed to its clicks.
 */
function outsideTasks(world: ResidentDay): ResidentDay {
  const unlessInTask = (start: () => void) => {
    start();
    if (resident.inTask) world.pause();
  };
  return {
    start: (options) => unlessInTask(() => world.start(options)),
    resume: () => unlessInTask(() => world.resume()),
    pause: () => world.pause(),
    settle: (...args) => world.settle(...args),
    sleep: (on) => world.sleep(on),
    setNext: (hook) => world.setNext(hook),
    current: () => world.current(),
  };
}

/** A task begins to work on this display, or has ended. */
export function residentTask(isOn: boolean): void {
  if (isOn === resident.inTask) return;
  resident.inTask = isOn;
  if (isOn) attempt(() => resident.world?.pause());
  else if (residentIsPresent()) attempt(() => resident.world?.resume());
}

function createWorld2d(box: HTMLElement): World | null {
  const drawing = residentDrawing();
  const options = { rest: true, onIdle: residentPaintedSync, skin: () => page.residentSkin };
  return drawing && MoxelWorld.createWorld(box, drawing, options);
}

export function residentStopDay(): void {
  residentLifeStop(false);
  attempt(() => resident.world?.pause());
  attempt(() => resident.world?.sleep(false)); // the next day may start with Moxel awake
  resident.world = null;
  resident.world2d = null;
  residentPaintedSync(true);
}

export function residentRest(asleep: boolean): void {
  resident.asleep = asleep;
  attempt(() => resident.world?.sleep(asleep));
  if (asleep) resident.life?.sleep();
  else if (residentIsPresent()) resident.life?.wake();
}
