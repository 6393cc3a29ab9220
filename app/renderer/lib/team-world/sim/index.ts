/**
 * NAME     sim: the life of the five Moxels in their office
 * PURPOSE  In free time each does what suits the hour. A task walks one to a desk, and its end is cheered and posted.
 * SCOPE    TeamWorldSim: createSim, spotById, prng. Pure: the caller drives it with `step`, once a frame.
 */
import { clamp } from "../../common/geometry.ts";
import { choosePlay, freeActsFor, wrapHour } from "./free-time.ts";
import { distanceBetween, pathTo, type Step } from "./paths.ts";
import { prng, type Random } from "./prng.ts";
import { type ActId, type HqSpot, type HubId, type Place, spotById, SPOTS } from "./spots.ts";
import {
  actFor,
  applyPatch,
  type HqTask,
  isOpen,
  type MoxelId,
  newTask,
  progressOf,
  type TaskFields,
  type TaskPatch,
  type TaskResult,
} from "./tasks.ts";

export type { HqTask, MoxelId, TaskFields, TaskPatch, TaskResult } from "./tasks.ts";
export { type HqSpot, spotById } from "./spots.ts";

/** World units a second. */
const WALK_SPEED = 1.7;
/** The least time for which a working Moxel shows one activity. */
export const MIN_ACT_S = 4;
export const CELEBRATE_S = 3.2;
const POST_S = 2.4;
export const KEEP_FINISHED = 12;
/**
 * A longer frame counts as this much, so after a pause the office falls behind instead of jumping.
 * At full pace one step covers at most 1.7 * 0.25 = 0.425 units.
 */
const MAX_STEP_S = 0.25;
/** How long a free activity lasts. */
const FREE_S = [16, 34] as const;

export interface HqMoxel extends Place {
  readonly id: MoxelId;
  readonly name: string;
  readonly skin: MoxelId;
  /** 1 faces right on the page, -1 left. */
  facing: 1 | -1;
  path: Step[];
  /**
   * A success normally leads from work through celebrate, deliver and post back to free; a failure
   * goes through sigh. Work begins when the task is taken, so it covers the walk to the desk as
   * well.
   */
  mode: "free" | "work" | "celebrate" | "sigh" | "deliver" | "post";
  act: string;
  lastAct: string | null;
  /** A change of the working activity that waits until the present one has shown for long enough. */
  nextAct: string | null;
  /** Seconds left of the present free time, cheer, sigh or posting. */
  wait: number;
  /** The clock when the present activity began. */
  stateAt: number;
  spot: string | null;
  task: string | null;
}

export interface SimEvent {
  type: "celebrate" | "mail";
  moxel: MoxelId;
  x: number;
  z: number;
  skin: MoxelId;
  /** Null if the task is gone. */
  task: string | null;
}

export interface SimOptions {
  seed?: number;
  /** The user's local hour, with its fraction. */
  hour?: number;
  reduceMotion?: boolean;
}

export interface Sim {
  step(seconds: number, input?: { hour?: number; reduceMotion?: boolean }): SimEvent[];
  /** A known id updates its task. */
  addTask(task: TaskFields): HqTask;
  updateTask(id: string, patch: TaskPatch): HqTask | null;
  finishTask(id: string, result?: TaskResult): HqTask | null;
  /** Removes a task without an ending. Returns false for an unknown id. */
  dropTask(id: string): boolean;
  moxels(): readonly Readonly<HqMoxel>[];
  task(id: string | null): HqTask | null;
  tasks(): readonly HqTask[];
  progressOf(task: HqTask): number | null;
}

export const TeamWorldSim = Object.freeze({ createSim, spotById, prng });

export function createSim(options: SimOptions = {}): Sim {
  return new Office(options);
}

/**
 * The order matters: each in turn picks a spot with the shared random numbers and sees as busy
 * only those placed before it. It also settles ties in #nearestFree.
 */
const FIVE: readonly (readonly [MoxelId, string])[] = [
  ["turquoise", "Turquoise"],
  ["coral", "Coral"],
  ["yellow", "Yellow"],
  ["purple", "Purple"],
  ["white", "White"],
];

/** A Moxel with what the walk under way needs. */
interface Walker extends HqMoxel {
  arrive: (() => void) | null;
  /** The last hub on the way, or that of the spot. */
  hub: HubId;
}

class Office implements Sim {
  readonly #random: Random;
  readonly #five: Walker[] = [];
  readonly #tasks: HqTask[] = [];
  /** By spot id. */
  readonly #holders = new Map<string, MoxelId>();
  #clock = 0;
  #hour: number;
  #reduceMotion: boolean;
  #taskCount = 0;
  /** Task operations between two steps raise events too. The next step returns them. */
  #events: SimEvent[] = [];

  constructor({ seed = 5, hour = 12, reduceMotion = false }: SimOptions) {
    this.#random = prng(seed);
    this.#hour = wrapHour(hour);
    this.#reduceMotion = reduceMotion;
    for (const [id, name] of FIVE) this.#five.push(this.#arriveAtWork(id, name));
  }

  /**
   * Tasks are handed out before anyone moves, so a Moxel who is given one sets off in the same
   * step. Each then either walks or lives through `dt`, never both; one who arrives starts its
   * wait in the next step.
   */
  step(seconds: number, { hour, reduceMotion }: Parameters<Sim["step"]>[1] = {}): SimEvent[] {
    const dt = clamp(Number.isFinite(seconds) ? seconds : 0, 0, MAX_STEP_S);
    if (hour !== undefined && Number.isFinite(hour)) this.#hour = wrapHour(hour);
    if (reduceMotion !== undefined) this.#reduceMotion = reduceMotion;
    this.#clock += dt;
    this.#assign();
    for (const moxel of this.#five) {
      if (moxel.path.length > 0) this.#walk(moxel, dt);
      else this.#live(moxel, dt);
    }
    const events = this.#events;
    this.#events = [];
    return events;
  }

  /**
   * A new task is offered at once, so it may come back as "assigned", or as "working" if no walk
   * is needed. It stays "waiting" while no Moxel or no place is free.
   */
  addTask(fields: TaskFields): HqTask {
    const known = fields.id === undefined ? null : this.updateTask(fields.id, fields);
    if (known) return known;
    const id = fields.id ?? `task-${++this.#taskCount}`;
    const task = newTask(fields, id, this.#clock);
    this.#tasks.push(task);
    this.#assign();
    return task;
  }

  updateTask(id: string, patch: TaskPatch): HqTask | null {
    const task = this.task(id);
    if (!task) return null;
    applyPatch(task, patch);
    const moxel = this.#workerOf(task);
    // The place goes first: a walk sets the status back to "assigned", and #showAct then leaves
    // the new activity to the arrival.
    if (moxel && patch.at) this.#moveTo(task, moxel);
    if (moxel && patch.act !== undefined) this.#showAct(task, moxel);
    return task;
  }

  finishTask(id: string, { ok = true, note, cheer = true }: TaskResult = {}): HqTask | null {
    const task = this.task(id);
    if (!task || !isOpen(task)) return task;
    const moxel = this.#workerOf(task);
    // Must be read before the status changes, as it tells a Moxel at its desk from one still on
    // the way.
    const wasThere = task.status === "working";
    task.status = ok ? "done" : "failed";
    if (ok) task.cheer = cheer;
    if (ok && task.total !== null) task.done = task.total;
    if (note !== undefined) applyPatch(task, { note });
    task.finishedAt = this.#clock;
    if (moxel && wasThere) this.#finishAtDesk(task, moxel);
    else if (moxel) this.#setFree(moxel);
    this.#forgetFinished();
    return task;
  }

  dropTask(id: string): boolean {
    const task = this.task(id);
    if (!task) return false;
    const moxel = isOpen(task) ? this.#workerOf(task) : null;
    this.#tasks.splice(this.#tasks.indexOf(task), 1);
    if (moxel) this.#setFree(moxel);
    this.#assign();
    return true;
  }

  moxels(): readonly Readonly<HqMoxel>[] {
    return this.#five;
  }

  task(id: string | null): HqTask | null {
    return this.#tasks.find((task) => task.id === id) ?? null;
  }

  tasks(): readonly HqTask[] {
    return this.#tasks;
  }

  progressOf(task: HqTask): number | null {
    return progressOf(task);
  }

  /** The day begins with everyone already somewhere. */
  #arriveAtWork(id: MoxelId, name: string): Walker {
    const moxel: Walker = {
      id,
      name,
      skin: id,
      x: 0,
      z: 0,
      y: 0,
      facing: 1,
      path: [],
      hub: "middle",
      arrive: null,
      mode: "free",
      act: "thinking",
      lastAct: null,
      nextAct: null,
      wait: 0,
      stateAt: 0,
      spot: null,
      task: null,
    };
    const play = this.#choosePlay(moxel);
    const spot = play?.spot ?? SPOTS.find((it) => this.#isFree(it, null));
    if (spot) this.#standAt(moxel, spot);
    if (play) this.#showPlay(moxel, play.act);
    return moxel;
  }

  /** One step of a Moxel who stands. */
  #live(moxel: Walker, dt: number): void {
    if (moxel.mode === "work") {
      const isDue = this.#clock - moxel.stateAt >= MIN_ACT_S;
      if (moxel.nextAct && isDue) this.#show(moxel, moxel.nextAct);
      return;
    }
    moxel.wait -= dt;
    if (moxel.wait > 0) return;
    switch (moxel.mode) {
      case "free":
        return this.#play(moxel);
      case "celebrate":
        return this.#deliver(moxel);
      case "sigh":
      case "post":
      case "deliver":
        return this.#setFree(moxel);
    }
  }

  /**
   * Spends the step's distance along the path and may pass several points of it at once: with
   * 0.425 units to go and a hub 0.3 away, 0.125 are left for the line behind it. Only when the
   * path is empty does `arrive` run.
   */
  #walk(moxel: Walker, dt: number): void {
    const isHeld = this.#five.some((other) => isAhead(moxel, other));
    let left = WALK_SPEED * dt * (isHeld ? HELD_PACE : 1);
    for (let next = moxel.path[0]; next; next = moxel.path[0]) {
      // Right on the page is more x or less z. A difference of 0.02 or less keeps the old facing,
      // so a walk with no clear side does not flip back and forth.
      const across = next.x - moxel.x - (next.z - moxel.z);
      if (Math.abs(across) > 0.02) moxel.facing = across > 0 ? 1 : -1;
      const distance = distanceBetween(moxel, next);
      if (distance > left && distance > 1e-6) {
        const share = left / distance;
        moxel.x += (next.x - moxel.x) * share;
        moxel.z += (next.z - moxel.z) * share;
        moxel.y += (next.y - moxel.y) * share;
        return;
      }
      left -= distance;
      // The last step has no hub, so the Moxel keeps the one before it, which is the spot's own.
      Object.assign(moxel, { x: next.x, z: next.z, y: next.y, hub: next.hub ?? moxel.hub });
      moxel.path.shift();
    }
    this.#arrive(moxel);
  }

  #arrive(moxel: Walker): void {
    const { arrive } = moxel;
    moxel.arrive = null;
    arrive?.();
  }

  /**
   * The spot is held from here on, so nobody else picks it meanwhile. `arrive` can run before this
   * returns, if the Moxel is there already or motion is reduced, so callers set mode and status
   * first.
   */
  #walkTo(moxel: Walker, spot: HqSpot, arrive: () => void): void {
    this.#hold(moxel, spot);
    moxel.arrive = arrive;
    const isThere =
      Math.hypot(moxel.x - spot.x, moxel.z - spot.z) < 0.05 && Math.abs(moxel.y - spot.y) < 0.01;
    if (isThere || this.#reduceMotion) {
      this.#standAt(moxel, spot);
      return this.#arrive(moxel);
    }
    // A walk that changes its mind goes on along its line, which is clear of furniture.
    moxel.path = pathTo(moxel, spot, moxel.path[0]?.hub ?? moxel.hub);
    this.#show(moxel, moxel.mode === "deliver" ? "carry" : "walking");
  }

  #standAt(moxel: Walker, spot: HqSpot): void {
    this.#hold(moxel, spot);
    Object.assign(moxel, { x: spot.x, z: spot.z, y: spot.y, hub: spot.hub, path: [] });
  }

  /**
   * One spot each: the old one is given up before the new one is taken. Callers check #isFree
   * first, as an existing holder would be overwritten.
   */
  #hold(moxel: Walker, spot: HqSpot): void {
    this.#letGo(moxel);
    this.#holders.set(spot.id, moxel.id);
    moxel.spot = spot.id;
  }

  #letGo(moxel: Walker): void {
    if (moxel.spot) this.#holders.delete(moxel.spot);
    moxel.spot = null;
  }

  /**
   * A Moxel's own spot counts as free to it; with null, only a spot that nobody holds does.
   */
  #isFree(spot: HqSpot, moxel: Walker | null): boolean {
    const holder = this.#holders.get(spot.id);
    return holder === undefined || holder === moxel?.id;
  }

  #show(moxel: Walker, act: string): void {
    moxel.act = act;
    moxel.nextAct = null;
    moxel.stateAt = this.#clock;
  }

  #choosePlay(moxel: Walker): { spot: HqSpot; act: ActId } | null {
    return choosePlay({
      spots: SPOTS.filter((spot) => spot.kind === "play" && this.#isFree(spot, moxel)),
      allowed: freeActsFor(this.#hour),
      busy: new Set(this.#five.filter((it) => it !== moxel).map(({ act }) => act)),
      last: moxel.lastAct,
      here: moxel.spot,
      random: this.#random,
    });
  }

  #play(moxel: Walker): void {
    const play = this.#choosePlay(moxel);
    if (play) return this.#walkTo(moxel, play.spot, () => this.#showPlay(moxel, play.act));
    // Nothing suits the hour: the Moxel stays at the spot that it holds.
    const rest = () => this.#showPlay(moxel, "thinking");
    if (moxel.path.length > 0) moxel.arrive = rest;
    else rest();
  }

  #showPlay(moxel: Walker, act: ActId): void {
    this.#show(moxel, act);
    moxel.lastAct = act;
    // From 16 up to 34 seconds: a draw of 0.5 gives 16 + 0.5 * 18 = 25.
    moxel.wait = FREE_S[0] + this.#random() * (FREE_S[1] - FREE_S[0]);
  }

  #setFree(moxel: Walker): void {
    // If `arrive` were kept, the end of a broken-off walk would still set the old task to
    // "working". The path stays, so that #play can lead on from it.
    moxel.task = moxel.arrive = null;
    moxel.mode = "free";
    this.#play(moxel);
  }

  /** Hands the waiting tasks to free Moxels. */
  #assign(): void {
    const waiting = this.#tasks.filter(({ status }) => status === "waiting");
    if (waiting.length === 0) return;
    const wanted = new Set(waiting.map(({ who }) => who));
    // Once a task for anyone finds no place or no Moxel, later ones of that sort wait too, which
    // keeps their order. Tasks that name a Moxel neither set this nor heed it.
    let isBlocked = false;
    for (const task of waiting) {
      if (task.who) {
        const moxel = this.#five.find(({ id }) => id === task.who);
        const spot = moxel?.mode === "free" ? this.#spotFor(task, moxel) : null;
        if (!moxel || !spot) continue;
        this.#take(task, moxel, spot);
        wanted.delete(task.who);
      } else if (!isBlocked) {
        const spot = this.#spotFor(task, null);
        const moxel = spot && this.#nearestFree(spot, wanted);
        if (spot && moxel) this.#take(task, moxel, spot);
        else isBlocked = true;
      }
    }
  }

  /**
   * Measures the straight line with its height, not the way through the hubs. On a tie the earlier
   * of the five stays. Those whom a waiting task names are passed over.
   */
  #nearestFree(spot: HqSpot, wanted: ReadonlySet<MoxelId | null>): Walker | null {
    const free = this.#five.filter(({ mode, id }) => mode === "free" && !wanted.has(id));
    return free.reduce<Walker | null>(
      (best, it) => (best && distanceBetween(best, spot) <= distanceBetween(it, spot) ? best : it),
      null,
    );
  }

  /**
   * Tries the task's own places in their order, then the whiteboard for a lead or a meeting seat
   * for notes, then the first free work spot. Null means that the task has to wait.
   */
  #spotFor(task: HqTask, moxel: Walker | null): HqSpot | null {
    const isFree = (spot: HqSpot | null): spot is HqSpot => !!spot && this.#isFree(spot, moxel);
    const firstOf = (kind: HqSpot["kind"]) =>
      SPOTS.find((spot) => spot.kind === kind && isFree(spot));
    const named = task.at.map(spotById).find(isFree);
    if (named) return named;
    const board = task.kind === "lead" ? spotById("whiteboard") : null;
    if (isFree(board)) return board;
    const seat = task.kind === "notes" ? firstOf("meet") : null;
    return seat ?? firstOf("work") ?? null;
  }

  #take(task: HqTask, moxel: Walker, spot: HqSpot): void {
    moxel.task = task.id;
    moxel.mode = "work";
    task.moxel = moxel.id;
    this.#sendToWork(task, moxel, spot);
  }

  /**
   * Serves the first walk and a later move alike. After a move the status is "assigned" again
   * until the arrival, while `startedAt` keeps its first value. The activity is read on arrival,
   * so a patch on the way counts.
   */
  #sendToWork(task: HqTask, moxel: Walker, spot: HqSpot): void {
    task.status = "assigned";
    task.spot = spot.id;
    this.#walkTo(moxel, spot, () => {
      task.status = "working";
      task.startedAt ??= this.#clock;
      this.#show(moxel, actFor(task));
    });
  }

  /**
   * The mode matters: during the cheer and the posting a Moxel still carries the task's id but no
   * longer works on it.
   */
  #workerOf(task: HqTask): Walker | null {
    return this.#five.find((moxel) => moxel.task === task.id && moxel.mode === "work") ?? null;
  }

  #showAct(task: HqTask, moxel: Walker): void {
    if (task.status !== "working") return;
    const act = actFor(task);
    // Say typing began at 10 and a new activity comes at 12: it waits in `nextAct`, and #live
    // shows it from 14 on. If the task returns to typing at 13, the waiting change is dropped.
    if (act === moxel.act) moxel.nextAct = null;
    else if (this.#clock - moxel.stateAt >= MIN_ACT_S) this.#show(moxel, act);
    else moxel.nextAct = act;
  }

  /** The task's list of places has changed. A place further down than the present one moves nobody. */
  #moveTo(task: HqTask, moxel: Walker): void {
    for (const spot of task.at.map(spotById)) {
      if (!spot) continue;
      // With places a, b, c and the Moxel at b, only a is tried. If the present spot is not
      // listed, the first free one wins, and with none free the Moxel stays.
      if (spot.id === task.spot) return;
      if (this.#isFree(spot, moxel)) return this.#sendToWork(task, moxel, spot);
    }
  }

  #finishAtDesk(task: HqTask, moxel: Walker): void {
    moxel.nextAct = null;
    moxel.mode = task.status === "done" ? "celebrate" : "sigh";
    // A quiet success waits 0 seconds, so the next step sends the Moxel to the outbox without a
    // cheer. A failure shows "thinking" for the full time and is not posted.
    moxel.wait = task.status === "done" && !task.cheer ? 0 : CELEBRATE_S;
    if (task.status === "failed") this.#show(moxel, "thinking");
    if (task.status === "failed" || !task.cheer) return;
    this.#show(moxel, "cheer");
    this.#raise("celebrate", moxel);
  }

  /** Carries the finished task to the outbox. */
  #deliver(moxel: Walker): void {
    const outbox = spotById("outbox");
    // The outbox takes one at a time. If another holds it, the posting is left out and no "mail"
    // is raised.
    if (!outbox || !this.#isFree(outbox, moxel)) return this.#setFree(moxel);
    moxel.mode = "deliver";
    this.#walkTo(moxel, outbox, () => {
      moxel.mode = "post";
      moxel.wait = POST_S;
      this.#show(moxel, "post");
      this.#raise("mail", moxel);
    });
  }

  #raise(type: SimEvent["type"], { id, x, z, skin, task }: Walker): void {
    // Copies the position as it is now. The task is looked up because it may have left the list
    // during the cheer or the walk.
    this.#events.push({ type, moxel: id, x, z, skin, task: this.task(task)?.id ?? null });
  }

  #forgetFinished(): void {
    const finished = this.#tasks.filter((task) => !isOpen(task));
    const [oldest] = finished;
    // Oldest means first on the list, so by when it was added. One removal is enough, since
    // finishTask ends one task per call.
    if (oldest && finished.length > KEEP_FINISHED)
      this.#tasks.splice(this.#tasks.indexOf(oldest), 1);
  }
}

const KEPT_APART = 1.7;
/** Slower, never still: two who hold each other up must not stop for good. */
const HELD_PACE = 0.25;

/** Whether another walks close in front, the same way. */
function isAhead(moxel: Walker, other: Walker): boolean {
  const [next, itsNext] = [moxel.path[0], other.path[0]];
  if (other === moxel || !next || !itsNext) return false;
  if (distanceBetween(moxel, other) > KEPT_APART) return false;
  const way = { x: next.x - moxel.x, z: next.z - moxel.z };
  // Both products are taken along this Moxel's own way. At x 0 bound for 5, with the other at 1
  // bound for 4, they are 5 and 15, so this one slows. Seen from the other, `ahead` is -3, and it
  // keeps its pace.
  const along = (x: number, z: number) => way.x * x + way.z * z;
  const ahead = along(other.x - moxel.x, other.z - moxel.z);
  const goesTheSameWay = along(itsNext.x - other.x, itsNext.z - other.z) > 0;
  return goesTheSameWay && ahead > 0;
}
