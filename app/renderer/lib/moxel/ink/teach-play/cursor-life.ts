/**
 * NAME     cursor-life: Moxel's idle animation while teaching
 * PURPOSE  The face stays animated, and the body holds still while the pencil draws.
 * SCOPE    cursorLife, gazeAt, holdFor; Life is the animation handle that the life library attaches
 *          to a drawing
 */
import { type Box, clamp, scaleOf } from "#page/lib/common/geometry.ts";
import { MOXEL_RIG } from "../../character/index.ts";
import type { Place } from "../motion.ts";
import { ARC, GLYPH_VB, type PointPose } from "../teach-style.ts";

export interface LifeParts {
  arms?: boolean;
  blinks?: boolean;
  body?: boolean;
  head?: boolean;
}

/** The part of a drawing's animation handle that teaching uses. */
export interface Life {
  readonly inert?: boolean;
  own: (parts: LifeParts) => unknown;
  hold: (pose: Record<string, number>) => unknown;
  look: (x: number | null, y?: number, options?: { holdMs?: number }) => unknown;
  gesture: (id: string) => unknown;
  voice: (message: unknown) => unknown;
  stop: () => unknown;
}
export interface LifeApi<Host = Element> {
  attach: (
    host: Host,
    drawing: Host,
    options: { reduceMotion?: boolean; onFail?: (reason: string) => void },
  ) => Life | null;
}

/** The point between Moxel's eyes. */
const EYES = MOXEL_RIG.eyes;
/** The eyes' full turn, and how far away a thing is, in points, when they are fully turned. */
export const LOOK = Object.freeze({ x: 2.2, y: 1.9, reach: 240 });

/** Returns the eye offset for looking at a point. `body` is the frame of the drawing. */
export function gazeAt(body: Box | null, aim: Place | null, k?: number): Place | null {
  if (!body || !(body.w > 0) || !aim) return null;
  if (!Number.isFinite(aim.x) || !Number.isFinite(aim.y)) return null;
  const scale = body.w / GLYPH_VB.w;
  const { x, y } = EYES;
  const share = (offset: number) => clamp(offset / scaleOf(k) / LOOK.reach, -1, 1);
  return {
    x: share(aim.x - (body.x + (x - GLYPH_VB.x) * scale)) * LOOK.x,
    y: share(aim.y - (body.y + (y - GLYPH_VB.y) * scale)) * LOOK.y,
  };
}

/** The stance for pointing with that arm, with the head leaning slightly along. */
export function holdFor({ side, shoulderDeg }: PointPose): Record<string, number> {
  const lean = clamp(shoulderDeg / 30, -3, 3);
  return { [`arm-${side}.r`]: shoulderDeg, "head.r": lean };
}

export interface CursorLife {
  voice: (message: unknown) => unknown;
  look: (x: number, y: number, ms?: number) => void;
  gesture: (id: string) => unknown;
  /** The pencil is out, or away. */
  drawing: (isOn: boolean) => void;
  point: (pose: PointPose | null, gaze?: Place | null) => boolean;
  unpoint: () => void;
  state: () => { drawing: boolean; pointing: boolean; stopped: boolean };
  stop: () => void;
}

export interface CursorLifeOptions<Host> {
  reduceMotion?: boolean;
  onFail?: (reason: string) => void;
  /** Without it there is no idle animation, and the caller uses its own fallback. */
  lifeApi?: LifeApi<Host> | undefined;
}

export function cursorLife<Host>(
  node: Host | null,
  { lifeApi, reduceMotion = false, onFail }: CursorLifeOptions<Host>,
): CursorLife | null {
  const life = node && !reduceMotion ? attached(node, lifeApi, onFail) : null;
  if (!life || life.inert) return null;
  const state = { drawing: false, pointing: false, stopped: false };
  life.own({ body: true, arms: false, blinks: false });

  function unpoint(): void {
    if (state.stopped || !state.pointing) return;
    state.pointing = false;
    life?.hold({});
    life?.own({ arms: false });
    life?.look(null);
  }

  return {
    unpoint,
    state: () => ({ ...state }),
    voice: (message) => (state.stopped ? false : life.voice(message)),
    gesture: (id) => (state.stopped ? null : life.gesture(id)),
    look(x, y, ms = 0) {
      if (!state.stopped) life.look(x, y, ms > 0 ? { holdMs: ms } : {});
    },
    drawing(isOn) {
      if (state.stopped) return;
      if (isOn) {
        unpoint();
        life.hold({});
        life.own({ arms: false, body: false, head: false });
      } else if (state.drawing) life.own({ body: true, head: true });
      state.drawing = isOn;
    },
    point(pose, gaze) {
      if (state.stopped || state.drawing || !pose) return false;
      const [least, most] = ARC[pose.side];
      if (!(pose.shoulderDeg >= least && pose.shoulderDeg <= most)) return false;
      state.pointing = true;
      life.own({ arms: true });
      life.hold(holdFor(pose));
      if (gaze && Number.isFinite(gaze.x) && Number.isFinite(gaze.y)) life.look(gaze.x, gaze.y);
      return true;
    },
    stop() {
      if (state.stopped) return;
      state.stopped = true;
      state.drawing = state.pointing = false;
      life.stop();
    },
  };
}

function attached<Host>(
  node: Host,
  lifeApi: LifeApi<Host> | undefined,
  onFail: ((reason: string) => void) | undefined,
): Life | null {
  try {
    return lifeApi?.attach(node, node, onFail ? { onFail } : {}) ?? null;
  } catch {
    return null;
  }
}
