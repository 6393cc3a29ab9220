/**
 * NAME     figure: one 3D figure of the team's welcome
 * PURPOSE  The stage places the figure, and a mind with its colour's manner moves it.
 * SCOPE    Exports createFigure3d. A walk goes before a clip, and a clip before the figure's mode.
 */
import type { Body } from "#page/lib/moxel3d/body/index.ts";
import type { Moxel3d } from "#page/lib/moxel3d/load.ts";
import { endMsg, envMsg, startMsg } from "../../audio/voice-envelope/messages.ts";
import type { Mode } from "../../character/life/index.ts";
import type { Actor, WelcomeEvent } from "../builder.ts";
import { createHost, EPOCH, type Figure, place } from "../draw-actor.ts";
import { type ActorState, FEET, K, VBX } from "../geometry.ts";
import { evalAt } from "../track.ts";

export interface Figure3d extends Figure {
  stop(): void;
}

interface Options {
  actor: Actor;
  /** The scene time of the current frame. */
  now: () => number;
  /** A still figure only moves with the stage. */
  isStill: boolean;
  moxel3d: Moxel3d;
  /** Draws every figure in turn, on `canvas`. */
  body: Body;
  canvas: HTMLCanvasElement;
  /** Page pixels to a pixel of the stage. */
  scale: number;
}

export const WALK = "walk";
const RUN = "run";
/** From this speed on, in stage pixels a second, a figure runs. */
const RUN_V = 220;
/** The pace is read this long after the first step. */
const AHEAD_MS = 250;
/** How far a full three-quarter turn turns the figure. */
export const TURN_DEG = 90;
const UNSEEN = 0.001;

export function createFigure3d(options: Options): Figure3d {
  const { actor, now, isStill, moxel3d, body, canvas, scale } = options;
  const clips = new Map(
    Object.values(moxel3d.Moxel3DClips)
      .flat()
      .map((clip) => [clip.id, clip]),
  );
  const personality = moxel3d.Moxel3DPersonalities.personalityFor(actor.skin);
  const mind = moxel3d.Moxel3DMind.create({
    clips: [...clips.values()],
    personality,
    now: () => EPOCH + now(),
    reduce: isStill,
    next: null,
  });
  const { life, world, rig } = mind;
  const host = createHost();
  const picture = mountPicture();

  let mode: Mode = "linger";
  let isWalking = false;
  let gesture: number | null = null;
  /** The scene time at which the clip ends. 0 without a clip. */
  let clipUntil = 0;
  life.mode(mode);

  function setMode(next: Mode): void {
    mode = next;
    if (!isWalking && clipUntil === 0) life.mode(mode);
  }

  function playClip(id: string, t: number): boolean {
    const clip = clips.get(id);
    if (!clip) return false;
    if (isWalking) return true;
    life.cancel(gesture);
    gesture = null;
    const tempo = clip.drive ? 1 : personality.tempo;
    clipUntil = t + (clip.duration * 1000) / tempo;
    life.mode("rest");
    world.play(id, { once: true });
    return true;
  }

  function follow(t: number, { walkW, cx }: ActorState): void {
    const walks = !isStill && walkW > UNSEEN;
    if (walks && !isWalking) {
      clipUntil = 0;
      life.cancel(gesture);
      gesture = null;
      life.mode("rest");
      const travelled = Math.abs(evalAt(actor.track, t + AHEAD_MS).cx - cx);
      world.play((travelled / AHEAD_MS) * 1000 > RUN_V * 0.7 ? RUN : WALK);
    } else if (!walks && (isWalking || (clipUntil > 0 && t >= clipUntil))) {
      clipUntil = 0;
      world.pause();
      life.mode(mode);
    }
    isWalking = walks;
  }

  function draw(t: number): ActorState {
    const state = evalAt(actor.track, t);
    place(host, state);
    follow(t, state);
    mind.step(EPOCH + t);
    if (state.op > UNSEEN) paint(state);
    return state;
  }

  function paint({ turn, blink, shadow }: ActorState): void {
    const pose = { ...rig.pose, "root.x": 0, "root.z": 0 };
    pose["root.yaw"] += turn * TURN_DEG;
    pose["eyes.sy"] *= 1 - 0.92 * blink;
    // The run's determined look would read as angry here.
    if (isWalking) pose["eyes.lidT"] = pose["eyes.lidA"] = 0;
    body.setSkin(actor.skin);
    body.setShadow(shadow);
    body.draw(pose, rig.symbols, [], 0, rig, actor.id);
    body.render(1 / 60);
    const { width, height } = picture.canvas;
    picture.clearRect(0, 0, width, height);
    picture.drawImage(canvas, 0, 0, width, height);
  }

  function react(event: WelcomeEvent, levels: Uint8Array | null): void {
    if (isStill) return;
    const at = EPOCH + event.t;
    switch (event.op) {
      case "gesture":
        gesture = life.gesture(event.name, { ...event.options, at });
        return;
      case "clip":
        if (!playClip(event.clip, event.t) && event.gesture)
          gesture = life.gesture(event.gesture, { at });
        return;
      case "feel":
        return void life.expr(event.feeling);
      case "look":
        return life.look(event.at?.x ?? null, event.at?.y, { holdMs: event.holdMs });
      case "mode":
        return setMode(event.mode);
      case "voice-start":
        if (!levels) return;
        setMode("speak");
        life.voice(startMsg({ gen: event.gen, lane: "blob", at }));
        return void life.voice(envMsg({ gen: event.gen, lane: "blob", at, env: levels }));
      case "voice-end":
        if (!levels) return;
        life.voice(endMsg({ gen: event.gen, at }));
        return setMode("linger");
    }
  }

  /** Puts the 3D feet where the 2D drawing has its soles. */
  function mountPicture(): CanvasRenderingContext2D {
    const copy = document.createElement("canvas");
    copy.className = "moxel-3d-canvas";
    copy.ariaHidden = "true";
    copy.width = Math.max(1, canvas.width);
    copy.height = Math.max(1, canvas.height);
    const [size, feet] = [body.size(), body.feet()];
    Object.assign(copy.style, {
      position: "absolute",
      width: `${size.w / scale}px`,
      height: `${size.h / scale}px`,
      left: `${(FEET.x - VBX) * K - feet.x / scale}px`,
      top: `${FEET.y * K - feet.y / scale}px`,
    });
    host.append(copy);
    const context = copy.getContext("2d");
    if (!context) throw new Error("no 2D canvas");
    return context;
  }

  return { host, draw, react, stop: () => mind.stop() };
}
