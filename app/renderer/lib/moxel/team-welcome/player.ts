/**
 * NAME     player: draws the team's welcome on the overlay, in 2D
 * PURPOSE  Five figures play a planned scene with its recorded voices, then hand over to the resident.
 * SCOPE    Exports play, and perform for a player that draws the figures in another way. The page must load moxel.css
 *          and team-welcome.css.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { createLog } from "#page/lib/common/log.ts";
import type { Actor, Thread } from "./builder.ts";
import { createFigure, type Figure } from "./draw-actor.ts";
import { type ActorState, CG, DESIGN_W, K, SIZE, VBX, worldOf } from "./geometry.ts";
import { type Plan, plan, sceneFor } from "./planner.ts";
import { AUDIO, envOf } from "./team-welcome-voice.ts";
import { evalAt } from "./track.ts";
import { createVoiceClock } from "./voice-clock.ts";

export interface PlayOptions {
  reduceMotion: boolean;
  viewW: number;
  viewH: number;
  skin: MoxelSkin;
  /** Where the scene's Moxel ends, in window points: the centre and the width of the drawing. */
  resident: { cx: number; feetY: number; w: number };
  voice: boolean;
  /** Played again from Settings. */
  isReplay: boolean;
  /** The folder of the recordings. */
  audioBase: string;
  onEnd: (why: string) => void;
  /** Scene milliseconds. */
  startAt?: number;
}

export interface Playing {
  stop(why?: string): void;
  /** Settles with the reason of the end. */
  readonly ended: Promise<string>;
}

/** How long the scene's last picture fades while the resident appears. */
export const HANDBACK_MS = 300;

const log = createLog("team-welcome");
const SVG = "http://www.w3.org/2000/svg";

/** What draws the figures of a scene. */
export interface Stage {
  figure(actor: Actor, now: () => number): Figure;
  /** Takes the milliseconds that a frame cost and took since the one before. Returns why to give up. */
  judge?(costMs: number, gapMs: number): string | null;
  /** Called once nothing is seen any more. */
  dispose?(): void;
  /** Continues the scene from its time after a failure. Without it, a failure ends the scene. */
  onFallback?(handOver: { at: number; reason: string }): void;
}

export interface Performance extends Playing {
  /** Gives the scene up, as after a frame that throws. */
  fail(reason: string): void;
}

export function play(options: PlayOptions): Playing {
  return perform(options, planFor(options), {
    figure: (actor, now) => createFigure({ actor, now, isStill: options.reduceMotion }),
  });
}

/** Draws the first frame before it returns, so the scene may already be over. */
export function perform(options: PlayOptions, scene: Plan, stage: Stage): Performance {
  const { startAt = 0 } = options;
  let now = startAt;
  const figures = new Map(scene.actors.map((actor) => [actor.id, stage.figure(actor, () => now)]));
  const threads = scene.threads.map((thread) => ({
    thread,
    line: document.createElementNS(SVG, "line"),
  }));
  const layer = createLayer(scene, options.viewW / scene.W);
  layer.firstElementChild?.append(...threads.map(({ line }) => line));
  layer.append(...[...figures.values()].map(({ host }) => host));

  const mix = options.voice ? AUDIO.get(scene.team.moxel) : undefined;
  const clock = createVoiceClock(mix === undefined ? null : options.audioBase + mix, startAt);
  let settle = (_why: string): void => {};
  const ended = new Promise<string>((resolve) => (settle = resolve));
  let next = 0;
  let frameId = 0;
  let lastFrame: number | null = null;
  let isOver = false;

  function drawFrame(): void {
    now = clamp(clock.read(), 0, scene.dur);
    for (let event = scene.events[next]; event && event.t <= now; event = scene.events[++next]) {
      // A scene that is joined part-way takes over its moods, but replays nothing.
      if (event.t < startAt && event.op !== "mode" && event.op !== "feel") continue;
      const levels = "line" in event && clock.isSounding() ? envOf(event.line) : null;
      figures.get(event.who)?.react(event, levels);
    }
    const states = new Map([...figures].map(([id, figure]) => [id, figure.draw(now)]));
    for (const { thread, line } of threads) drawThread(line, thread, now, states.get(thread.to.id));
  }

  function tick(): void {
    if (isOver) return;
    const started = performance.now();
    try {
      drawFrame();
    } catch (error) {
      log.error("a frame failed:", error);
      return fail("error");
    }
    if (now >= scene.dur) return stop("done");
    const verdict = stage.judge?.(performance.now() - started, started - (lastFrame ?? started));
    lastFrame = started;
    if (verdict) fail(verdict);
    else frameId = requestAnimationFrame(tick);
  }

  function fail(reason: string): void {
    if (isOver) return;
    if (!stage.onFallback) return stop("error");
    close(false);
    attempt(() => stage.onFallback?.({ at: Math.round(now), reason }));
    settle("fallback");
  }

  function stop(why = "stopped"): void {
    if (isOver) return;
    close(why === "done");
    attempt(() => options.onEnd(why));
    settle(why);
  }

  function close(isFading: boolean): void {
    isOver = true;
    cancelAnimationFrame(frameId);
    clock.stop();
    const remove = () => {
      layer.remove();
      attempt(() => stage.dispose?.());
    };
    if (!isFading) return remove();
    layer.style.transition = `opacity ${HANDBACK_MS}ms`;
    layer.style.opacity = "0";
    window.setTimeout(remove, HANDBACK_MS + 40);
  }

  document.body.append(layer);
  tick();
  return { stop, fail, ended };
}

export function planFor({ viewW, viewH, skin, resident, ...wanted }: PlayOptions): Plan {
  const scale = viewW / DESIGN_W;
  const sc = resident.w / (SIZE * scale);
  // The figure does not stand in the middle of its drawing.
  const aside = (CG.x - VBX) * K - SIZE / 2;
  return plan({
    scene: sceneFor(wanted),
    W: DESIGN_W,
    H: viewH / scale,
    skin,
    home: {
      cx: resident.cx / scale + aside * sc,
      feetY: resident.feetY / scale,
      sc,
    },
  });
}

function createLayer({ W, H }: Plan, scale: number): HTMLElement {
  const layer = document.createElement("div");
  layer.className = "moxel-team-welcome";
  layer.style.width = `${W}px`;
  layer.style.height = `${H}px`;
  layer.style.transform = `scale(${scale})`;
  const strings = document.createElementNS(SVG, "svg");
  strings.setAttribute("viewBox", `0 0 ${W} ${H}`);
  layer.append(strings);
  return layer;
}

function drawThread(
  line: SVGLineElement,
  thread: Thread,
  t: number,
  holds: ActorState | undefined,
): void {
  const { x0, y0, endY, op, held, gripX, gripY } = evalAt(thread.track, t);
  const end = held && holds ? worldOf(holds, { x: gripX, y: gripY }) : { x: x0, y: endY };
  const ends = { x1: x0, y1: y0, x2: end.x, y2: end.y };
  for (const [name, value] of Object.entries(ends)) line.setAttribute(name, value.toFixed(2));
  line.style.opacity = String(end.y > y0 + 1 ? op : 0);
}
