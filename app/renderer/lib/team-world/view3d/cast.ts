/**
 * NAME     cast: the five as 3D figures, drawn one after the other with one body
 * PURPOSE  Five GPU contexts would cost too much. Each Moxel keeps its own mind, personality and props.
 * SCOPE    Cast
 */
import { clamp } from "../../common/geometry.ts";
import { make } from "../../dom/make.ts";
import type { Body } from "../../moxel3d/body/index.ts";
import type { Moxel3d } from "../../moxel3d/load.ts";
import { releaseContext } from "../../moxel3d/look.ts";
import type { Mind } from "../../moxel3d/mind/index.ts";
import { PLATFORM_Z, STAIRS, STAIRS_END, stepHeight } from "../floor-plan.ts";
import { CAMERA, FEET_UP, type Matrix, MOXEL_H, project } from "../math.ts";
import type { HqMoxel, Sim } from "../sim/index.ts";
import { sidestep } from "../view/sidestep.ts";
import { actOf, type MoveClip, moveOf, type NamedClip } from "./move-clips.ts";

/**
 * What one frame needs to know of the camera. `width` and `height` are in CSS pixels, `yaw` is in
 * radians on top of `CAMERA.yaw0`, and `dt` is in seconds.
 */
export interface View3d {
  viewProj: Matrix;
  width: number;
  height: number;
  yaw: number;
  dt: number;
}

/**
 * What is remembered of one Moxel from frame to frame. Where it is and what it does come from the
 * simulation each time.
 */
interface Actor {
  readonly id: string;
  readonly mind: Mind;
  /**
   * The act chosen last, not the clip. Null at first, so that the first act starts its clip.
   */
  move: string | null;
  /** When an activity that repeats starts over. */
  againAt: number;
  isStill: boolean;
  /**
   * Null until the first frame, which puts the figure straight on its ground instead of easing it
   * there.
   */
  height: number | null;
  /** Relative to the camera. 0 faces the user. */
  turn: number;
  /**
   * The direction of the last real step in the room, in radians. It is kept when a walking Moxel
   * has not moved since the last frame.
   */
  aim: number;
  x: number;
  z: number;
  /**
   * The key of the last picture, compared in `draw` to tell whether anything visible changed.
   */
  drawn: string;
}

interface Placed {
  actor: Actor;
  moxel: HqMoxel;
  /** In CSS pixels. */
  box: { x: number; y: number; w: number; h: number };
  feetY: number;
}

/** Leaves room for what a clip brings along. */
const VIEW = Object.freeze({ x0: -1.5, x1: 1.5, y0: -0.25, y1: 2.3 });
const LEAST_TALL = 8;
/** Steps that settle a still pose. */
const SETTLE_STEPS = 40;
/** How fast a walking Moxel turns to its way and finds a stair's height, each second. */
const TURN_K = 7;
const STEP_K = 14;

/**
 * Each `draw` fits the sizes, moves every mind on, works out where the figures stand, and repaints
 * only if something changed. The one body then takes each Moxel's skin and pose in turn, and its
 * canvas is copied onto `canvas`.
 */
export class Cast {
  readonly canvas: HTMLCanvasElement;
  readonly #code: Moxel3d;
  readonly #body: Body;
  readonly #bodyCanvas: HTMLCanvasElement;
  readonly #pen: CanvasRenderingContext2D | null;
  readonly #actors: readonly Actor[];
  readonly #clips: ReadonlyMap<string, NamedClip>;
  readonly #reduce: () => boolean;
  /** The pixel ratio that the body was last sized for. */
  #ratio = 0;

  /** Throws if there is no GPU context, or only a slow one. */
  constructor(page: Document, code: Moxel3d, sim: Sim, reduce: () => boolean) {
    this.#code = code;
    this.#reduce = reduce;
    this.#bodyCanvas = make(page, "canvas");
    this.#body = code.Moxel3DBody.create(code.T, this.#bodyCanvas, { reduce });
    this.#body.setView(VIEW);
    this.canvas = make(page, "canvas", {
      class: "tw-moxels-3d",
      "aria-hidden": "true",
      hidden: true,
    });
    this.#pen = this.canvas.getContext("2d");
    const clips = Object.values(code.Moxel3DClips).flat();
    this.#clips = new Map(clips.map((clip) => [clip.id, clip]));
    const now = () => performance.now();
    // The actors are fixed here. A Moxel that joins the simulation later gets no figure.
    this.#actors = sim.moxels().map(({ id, skin, x, z }) => {
      const personality = code.Moxel3DPersonalities.personalityFor(skin);
      const mind = code.Moxel3DMind.create({ clips, personality, now, reduce, next: null });
      return {
        id,
        mind,
        move: null,
        againAt: Infinity,
        isStill: false,
        height: null,
        turn: 0,
        aim: 0,
        x,
        z,
        drawn: "",
      };
    });
  }

  /** The body's own canvas, which can lose its GPU context. */
  onLost(listener: () => void): void {
    this.#bodyCanvas.addEventListener("webglcontextlost", listener, { once: true });
  }

  warm(): Promise<void> {
    return this.#body.warm();
  }

  /** Returns false if the last picture still stands. */
  draw(view: View3d, five: readonly HqMoxel[]): boolean {
    // Comes first, because `#place` reads the body's size and feet.
    let isDirty = this.#resize(view);
    const placed: Placed[] = [];
    for (const actor of this.#actors) {
      const moxel = five.find(({ id }) => id === actor.id);
      if (!moxel) continue;
      // `#live` sets the height that `#place` needs and the turn that goes into the key.
      const isMoving = this.#live(actor, moxel, view);
      const place = this.#place(actor, moxel, view, five);
      const { x, y, w } = place.box;
      // Rounding hides changes too small to see: half a pixel for the box, 1/200 radian for the
      // turn. An x of 10.2 gives 20, and 10.3 gives 21.
      const drawn = [actor.mind.playing(), actor.turn * 200, x * 2, y * 2, w * 2]
        .map((part) => (typeof part === "number" ? Math.round(part) : part))
        .join();
      // The loop goes on after the first change, since the others' minds must advance too and a
      // repaint needs all the places.
      isDirty ||= isMoving || drawn !== actor.drawn;
      actor.drawn = drawn;
      placed.push(place);
    }
    if (!isDirty || !this.#pen) return false;
    this.#pen.clearRect(0, 0, this.canvas.width, this.canvas.height);
    // Feet lower on the screen are nearer, so those figures are painted last and cover the ones
    // behind.
    for (const place of placed.toSorted((a, b) => a.feetY - b.feetY)) this.#paint(place, view);
    return true;
  }

  dispose(): void {
    const { context } = this.#body;
    for (const { mind } of this.#actors) mind.stop();
    this.#body.dispose();
    releaseContext(context);
    this.canvas.remove();
  }

  #resize({ viewProj, width, height }: View3d): boolean {
    const ratio = clamp(devicePixelRatio, 1, 2);
    const [w, h] = [Math.floor(width * ratio), Math.floor(height * ratio)];
    // Measured for a Moxel at the room's origin. All figures share this size, wherever they stand.
    const feet = project(viewProj, [0, 0, 0], width, height);
    const crown = project(viewProj, [0, MOXEL_H, 0], width, height);
    const tall = Math.max(LEAST_TALL, feet.y - crown.y);
    const unitPx = tall / this.#code.MoxelRig3D.DIM.carrier.hangY;
    const { ppu } = this.#body.size();
    const isResized = this.canvas.width !== w || this.canvas.height !== h;
    // Setting a canvas's size empties it even if the numbers stay the same, so it is done only on
    // a change, and the result then forces a repaint.
    if (isResized) Object.assign(this.canvas, { width: w, height: h });
    // Small zoom steps leave the body as it is. With a `ppu` of 50, a wish for 50.8 is 1.6% off
    // and ignored, while 51.5 is 3% off and resizes it. `#ratio` starts at 0, so the first frame
    // sets the size.
    const isOff = Math.abs(unitPx / ppu - 1) > 0.02 || ratio !== this.#ratio;
    if (isOff) this.#body.setSize(unitPx);
    this.#ratio = ratio;
    return isResized || isOff;
  }

  /** Returns whether the Moxel's pose changed. */
  #live(actor: Actor, moxel: HqMoxel, { yaw, dt }: View3d): boolean {
    const isReduced = this.#reduce();
    const isWalking = moxel.path.length > 0;
    const now = performance.now();
    this.#choose(actor, actOf(moxel), now, isReduced);
    const ground = groundY(moxel, isWalking);
    // The share of the remaining way to go in this frame, where 1 is a jump. The exponent makes it
    // independent of the frame rate: at rate 7, one frame of 0.1 s covers about 50%, and so do two
    // of 0.05 s.
    const ease = (rate: number) =>
      isReduced || actor.height === null ? 1 : 1 - Math.exp(-rate * dt);
    if (isWalking) {
      const [dx, dz] = [moxel.x - actor.x, moxel.z - actor.z];
      if (Math.hypot(dx, dz) > 0.0001) actor.aim = Math.atan2(dx, dz);
    }
    const aim = isWalking ? actor.aim - CAMERA.yaw0 - yaw : 0;
    // The inner `wrap` picks the shorter way round. From 3 to -3 the difference of -6 becomes
    // about 0.28.
    actor.turn = wrap(actor.turn + wrap(aim - actor.turn) * ease(TURN_K));
    const height = actor.height ?? ground;
    actor.height = height + (ground - height) * ease(STEP_K);
    // Must follow the use of the old position above, which gives the walking direction.
    Object.assign(actor, { x: moxel.x, z: moxel.z });
    return actor.mind.step(now);
  }

  #choose(actor: Actor, act: string, now: number, isReduced: boolean): void {
    const { mind } = actor;
    // With reduced motion the pose is settled once and then left alone, whatever the act.
    // `isStill` makes the current act start afresh when motion is allowed again.
    if (isReduced) {
      if (!actor.isStill) {
        mind.world.pause();
        for (let i = 0; i < SETTLE_STEPS; i++) mind.step(now);
      }
      actor.isStill = true;
      actor.move = act;
      return;
    }
    const row = moveOf(act, this.#clips);
    if (act !== actor.move || actor.isStill) {
      actor.isStill = false;
      actor.move = act;
      actor.againAt = Infinity;
      return this.#play(mind, row);
    }
    if (row.how === "loop") return;
    // A clip that has played out gives way to idling. For "again" it returns after `againMs`:
    // ended at 10000 with 4000, it starts at 14000. Otherwise it waits for a new act.
    if (mind.playing() === row.clip && mind.rig.ended) {
      actor.againAt = row.how === "again" ? now + (row.againMs ?? 0) : Infinity;
      mind.world.play("idle");
    } else if (now >= actor.againAt) {
      actor.againAt = Infinity;
      this.#play(mind, row);
    }
  }

  #play(mind: Mind, { clip, how }: MoveClip): void {
    if (!mind.world.play(clip, { once: how !== "loop" })) mind.world.play("idle");
  }

  #place(
    actor: Actor,
    moxel: HqMoxel,
    { viewProj, width, height }: View3d,
    five: readonly HqMoxel[],
  ): Placed {
    // Only the picture steps aside. The simulation's own position stays untouched.
    const { x, z } = sidestep(moxel, five);
    const at = [x, FEET_UP + (actor.height ?? moxel.y), z] as const;
    const feet = project(viewProj, at, width, height);
    const inBody = this.#body.feet();
    const { w, h } = this.#body.size();
    // Shifts the box so that the feet inside the body's canvas land on the projected point: feet
    // at 300 and 60 within the body put the left edge at 240.
    const box = { x: feet.x - inBody.x, y: feet.y - inBody.y, w, h };
    return { actor, moxel, box, feetY: feet.y };
  }

  #paint({ actor, moxel, box }: Placed, { width }: View3d): void {
    const { rig } = actor.mind;
    const isWalking = moxel.path.length > 0;
    // A copy, so that the changes below do not reach the rig's own pose.
    const pose = { ...rig.pose };
    // The office moves a walking Moxel itself.
    pose["root.x"] = isWalking ? 0 : pose["root.x"] - rig.base.x;
    pose["root.z"] = isWalking ? 0 : pose["root.z"] - rig.base.z;
    // `turn` is in radians and the pose in degrees, so a quarter turn adds 90.
    pose["root.yaw"] += (actor.turn * 180) / Math.PI - rig.base.yaw;
    this.#body.setSkin(moxel.skin);
    this.#body.draw(pose, rig.symbols, rig.fx, 0, rig, actor.id);
    this.#body.render();
    const ratio = this.canvas.width / width;
    const [x, y, w, h] = [box.x, box.y, box.w, box.h].map((part) => part * ratio);
    // Copied right after `render`, before the next Moxel is drawn on the same canvas. The box is
    // in CSS pixels and `ratio` turns it into canvas pixels.
    this.#pen?.drawImage(this.#bodyCanvas, x ?? 0, y ?? 0, w ?? 0, h ?? 0);
  }
}

/** On the stairs a walking Moxel stands on each tread. */
function groundY({ x, y, z }: HqMoxel, isWalking: boolean): number {
  // The zone begins 0.4 before the platform's edge. Outside it, or when standing, the simulation's
  // own height counts.
  const isOnStairs = x > STAIRS.x0 && x < STAIRS.x1 && z > PLATFORM_Z - 0.4 && z < STAIRS_END;
  return isWalking && isOnStairs ? stepHeight(z) : y;
}

/** Returns the angle from -π to π. */
function wrap(angle: number): number {
  // Three quarters of a turn, 3π/2, comes back as -π/2.
  return Math.atan2(Math.sin(angle), Math.cos(angle));
}
