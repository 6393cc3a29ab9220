/**
 * NAME     draw-actor: one drawn figure of the team's welcome
 * PURPOSE  Places the drawing on the stage, and gives it a life of its own on the scene's clock.
 * SCOPE    Exports createFigure; createHost and place for a figure that is drawn in another way.
 */
import { envMsg, endMsg, startMsg } from "../audio/voice-envelope/messages.ts";
import { markup, MOXEL_GLYPH_VB } from "../character/index.ts";
import { createApplier } from "../character/life/applier.ts";
import { createCore } from "../character/life/core.ts";
import type { Actor, WelcomeEvent } from "./builder.ts";
import { type ActorState, CG, K, SIZE, VBX } from "./geometry.ts";
import { partsAt } from "./pose.ts";
import { evalAt } from "./track.ts";

export interface Figure {
  readonly host: HTMLElement;
  /** Draws the figure at a scene time, and returns where it stands. */
  draw(t: number): ActorState;
  /** `levels` are those of a line that really sounds. */
  react(event: WelcomeEvent, levels: Uint8Array | null): void;
}

interface Options {
  actor: Actor;
  /** The scene time of the current frame. */
  now: () => number;
  /** A still figure only moves with the stage. */
  isStill: boolean;
}

/** Voice messages are stamped with the wall clock, which a scene does not have. */
export const EPOCH = 1_000_000_000_000;
/** Keeps the five from blinking and glancing together. */
const SEEDS: ReadonlyMap<string, number> = new Map(
  ["moxel", "notes", "pen", "typing", "tasks", "left", "right", "bottom", "top"].map((id, i) => [
    id,
    i * 7919 + 11,
  ]),
);

export function createFigure({ actor, now, isStill }: Options): Figure {
  const host = createHost();
  host.innerHTML = markup({ size: SIZE, uid: `tw-${actor.id}`, skin: actor.skin, title: "" });
  const shadow = host.querySelector<SVGElement>(".moxel-shadow");
  const applier = createApplier(host, host);
  const life = isStill
    ? null
    : createCore({ seed: SEEDS.get(actor.id) ?? 1, now, wall: () => EPOCH + now() });
  life?.own({ arms: true, blinks: true, body: true, head: true });

  function draw(t: number): ActorState {
    const state = evalAt(actor.track, t);
    place(host, state);
    const output = life?.step(t) ?? null;
    const lids = output?.lids ?? { l: null, r: null };
    applier.write({ parts: partsAt(state, output), lids, ownBlinks: true });
    shadow?.style.setProperty("opacity", String(Math.min(1, Math.max(0, state.shadow))));
    return state;
  }

  function react(event: WelcomeEvent, levels: Uint8Array | null): void {
    if (!life) return;
    const at = EPOCH + event.t;
    switch (event.op) {
      case "gesture":
        return void life.gesture(event.name, { ...event.options, at: event.t });
      case "clip":
        if (event.gesture) life.gesture(event.gesture, { at: event.t });
        return;
      case "feel":
        return void life.expr(event.feeling);
      case "look":
        return life.look(event.at?.x ?? null, event.at?.y, { holdMs: event.holdMs });
      case "mode":
        return void life.mode(event.mode);
      case "voice-start":
        if (!levels) return;
        life.mode("speak");
        life.voice(startMsg({ gen: event.gen, lane: "blob", at }));
        return void life.voice(envMsg({ gen: event.gen, lane: "blob", at, env: levels }));
      case "voice-end":
        if (!levels) return;
        life.voice(endMsg({ gen: event.gen, at }));
        return void life.mode("linger");
    }
  }

  return { host, draw, react };
}

export function createHost(): HTMLElement {
  const host = document.createElement("div");
  host.className = "moxel-team-welcome-actor";
  host.style.width = `${SIZE}px`;
  host.style.height = `${MOXEL_GLYPH_VB.h * K}px`;
  host.style.transformOrigin = `${(CG.x - VBX) * K}px ${CG.y * K}px`;
  return host;
}

export function place({ style }: HTMLElement, { cx, cy, rot, sc, op, z }: ActorState): void {
  const [x, y] = [cx - (CG.x - VBX) * K, cy - CG.y * K];
  style.transform = `translate(${x.toFixed(2)}px, ${y.toFixed(2)}px) rotate(${rot.toFixed(2)}deg) scale(${sc.toFixed(4)})`;
  style.opacity = String(Math.min(1, Math.max(0, op)));
  style.zIndex = String(z);
}
