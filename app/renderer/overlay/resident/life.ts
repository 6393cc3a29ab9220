/**
 * NAME     life: runs Moxel Life on the resident
 * PURPOSE  With the setting on, Moxel follows turns, voices and jobs. If that fails, the plain day goes on.
 * SCOPE    Exports residentLifeStart and residentLifeStop, and the talking switch.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { MoxelDirector } from "#page/lib/moxel/character/director/index.ts";
import { MoxelLife } from "#page/lib/moxel/character/life/index.ts";
import { MoxelPerform, type Stage } from "#page/lib/moxel/character/perform/index.ts";
import { dockFromQuery } from "#page/lib/moxel/character/screen-edges.ts";
import { MoxelWeek } from "#page/lib/moxel/character/week/index.ts";
import { MoxelWorld } from "#page/lib/moxel/character/world/index.ts";
import { pieces } from "../registry.ts";
import { reducedMotion } from "../page-state.ts";
import type { ResidentDay } from "./libraries.ts";
import {
  resident,
  residentDrawing,
  residentHome,
  residentIsAway,
  residentIsPresent,
} from "./state.ts";

const log = createLog("moxel-life");
/** Turns the style sheet's talking bounce off, because life moves the face. */
const LIFE_CLASS = "ml-life";

let stage: Stage | null = null;
/** Incremented by every start and stop, so that a failure of an earlier life is ignored. */
let generation = 0;
let isTalking3d = false;

/** Returns true if life came up. */
export function residentLifeStart(): boolean {
  const { element, world, world2d, body3d } = resident;
  if (!element || !world || resident.director) return false;
  const started = ++generation;
  // Handled a tick later, outside the failing call.
  const onFail = (reason: string) =>
    void setTimeout(() => {
      if (started !== generation) return;
      log.warn("stopped:", reason);
      residentLifeStop();
    }, 0);

  try {
    residentTalk3d(false);
    const drawing = residentDrawing();
    const life = body3d?.life ?? (drawing && MoxelLife.attach(element, drawing, { onFail }));
    if (!life || life.inert) return false;
    resident.life = life;
    if (world2d) {
      MoxelPerform.install(MoxelWorld);
      const cardBelow = hasPanel();
      stage = MoxelPerform.createStage({
        world: world2d,
        life,
        notchSide: residentNotchSide,
        cardBelow,
      });
    }
    const days = body3d ? ["idle", ...(pieces.resident3d?.MOMENTS ?? [])] : residentDayIds();
    resident.director = MoxelDirector.create({
      world,
      life,
      stage,
      isIn3d: body3d !== null,
      onFail,
      days,
    });
  } catch (error) {
    log.error("failed to start:", error);
    residentLifeStop(false);
    return false;
  }
  if (world2d) element.classList.add(LIFE_CLASS);
  residentWeekOn(world);
  if (!residentIsPresent()) attempt(() => resident.director?.away(true));
  if (resident.asleep) resident.life?.sleep();
  return true;
}

/** With `day` false, the caller deals with the day. Otherwise Moxel returns to the plain day. */
export function residentLifeStop(day = true): void {
  const { director, life, world, body3d } = resident;
  if (!director && !life) return;
  const ending = stage;
  [resident.director, resident.life, stage] = [null, null, null];
  generation++;
  attempt(() => world?.setNext(null));
  const back = attempt(() => director?.state().back);
  attempt(() => ending?.stop());
  const resumes = day && residentIsPresent();
  attempt(() => director?.stop({ day: resumes && isPlainDay(back) }));
  attempt(() => {
    if (!body3d) return life?.stop();
    // The 3D body owns its life, and still needs it for the day, for talking and for a later start.
    life?.release();
    life?.wake();
  });
  resident.element?.classList.remove(LIFE_CLASS);
  if (!resumes || !world) return;
  attempt(() => {
    const shown = world.current();
    if (shown && !isPlainDay(shown.id)) world.settle();
    world.start();
  });
}

function isPlainDay(id: string | null | undefined): boolean {
  return MoxelWorld.STATES.some((state) => state.id === id);
}

/** The states to which the director may return Moxel after a turn. */
function residentDayIds(): string[] {
  return [...MoxelWorld.STATES, ...MoxelWeek.STATES].map(({ id }) => id);
}

/** Lets the weekday and the hour choose what Moxel does next. */
function residentWeekOn(world: ResidentDay): void {
  try {
    MoxelWeek.install(MoxelWorld);
    world.setNext((last) => MoxelWeek.nextFor(last, new Date(), MoxelWorld.stateById));
  } catch (error) {
    log.error("the week failed to start:", error);
  }
}

function hasPanel(): boolean {
  return dockFromQuery(location.search) === "corner";
}

/** Returns the side of Moxel on which the notch or the taskbar panel lies. */
export function residentNotchSide(): "left" | "right" {
  const box = residentHome();
  const cardX = hasPanel() ? window.innerWidth : window.innerWidth / 2;
  return box && box.x + box.w / 2 < cardX ? "right" : "left";
}

/** Moves Moxel's face while a reply is spoken or a cue is delivered. */
export function residentTalking(isOn: boolean): void {
  resident.element?.classList.toggle("moxel-talking", isOn);
  residentTalk3d(isOn);
}

/** Only without a director, which follows the voice itself. Returns whether the 3D body now talks. */
export function residentTalk3d(isOn: boolean): boolean {
  const life = resident.director ? null : resident.body3d?.life;
  const wanted = Boolean(life) && isOn && !reducedMotion() && !residentIsAway();
  if (wanted === isTalking3d) return wanted;
  isTalking3d = wanted;
  attempt(() => {
    if (wanted) {
      life?.mode("speak");
      life?.voice({ v: 1, kind: "start", gen: null, at: Date.now() });
    } else {
      life?.voice({ v: 1, kind: "end", gen: null });
      life?.mode("rest");
    }
  });
  return wanted;
}
