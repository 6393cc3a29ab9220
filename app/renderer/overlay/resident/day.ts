/**
 * NAME     day: starts and stops the resident's idle day
 * PURPOSE  Moxel does something now and then, and nothing at all under reduced motion or while asleep.
 * SCOPE    Exports residentStartDay, residentStopDay and residentRest.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { page, pieces, reducedMotion } from "../page-state.ts";
import type { World } from "./libraries.ts";
import { residentLifeStart, residentLifeStop } from "./life.ts";
import { residentPaintedSync } from "./painted.ts";
import { resident, residentDrawing, residentIsPresent } from "./state.ts";

const log = createLog("moxel-world");

export function residentStartDay(): void {
  if (!resident.element || resident.world || reducedMotion()) return;
  try {
    const world = resident.body3d?.world ?? createWorld2d(resident.element);
    resident.world = world;
    if (resident.asleep) world?.sleep(true);
    if (residentIsPresent()) world?.start();
    else world?.pause(); // so that Moxel's return resumes it
    if (resident.lifeWanted) residentLifeStart();
  } catch (error) {
    log.error("failed to start:", error);
  }
  residentPaintedSync();
}

function createWorld2d(box: HTMLElement): World | null {
  const drawing = residentDrawing();
  const options = { rest: true, onIdle: residentPaintedSync, skin: () => page.residentSkin };
  return (drawing && pieces.moxelWorld?.createWorld(box, drawing, options)) ?? null;
}

export function residentStopDay(): void {
  residentLifeStop(false);
  attempt(() => resident.world?.pause());
  resident.world = null;
  residentPaintedSync(true);
}

export function residentRest(asleep: boolean): void {
  resident.asleep = asleep;
  attempt(() => resident.world?.sleep(asleep));
  if (asleep) resident.life?.sleep();
  else if (residentIsPresent()) resident.life?.wake();
}
