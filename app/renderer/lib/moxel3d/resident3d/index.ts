/**
 * NAME     resident3d: the resident Moxel in 3D
 * PURPOSE  Draws the character in its box on the overlay, and only while something moves.
 * SCOPE    Exports MoxelResident3D. The overlay decides between 2D and 3D, and draws 2D on any failure.
 */
import { attempt } from "../../common/attempt.ts";
import {
  type Box,
  clamp,
  containsBox,
  containsPoint,
  growBox,
  rectToBox,
  type Size,
} from "../../common/geometry.ts";
import { createLog } from "../../common/log.ts";
import { markup } from "../../moxel/character/index.ts";
import { type Body, Moxel3DBody } from "../body/index.ts";
import { Moxel3DClips } from "../clips/index.ts";
import type { Library } from "../library.ts";
import { type FrameBudget, MoxelLook, releaseContext } from "../look.ts";
import { type Mind, Moxel3DMind } from "../mind/index.ts";
import { personalityFor } from "../personalities.ts";
import type { Clip, Effect } from "../rig/index.ts";
import { FrameLoop } from "./frame-loop.ts";
import { feetIn, needsWide, PROP_VIEW, unitPx } from "./placing.ts";

const log = createLog("moxel-3d");

/** The resident has the lead's personality in any skin. */
const LEAD = "turquoise";
const PAD = 12;
/** How long a lost GPU context may take to come back. */
const CONTEXT_WAIT_MS = 5000;
/** From standing still to building the next moment's props. */
const PREPARE_MS = 1500;
/** Frames are asked for again after this time when several in a row never came. */
const STUCK_RETRY_MS = 5000;
const MAX_TIMER_MS = 2 ** 31 - 1;
/** The height of the hand that holds Moxel, in rig units above the floor. */
const HAND_Y = 1.45;

export interface Resident3dOptions {
  lib: Library;
  /** The resident's box. The canvas is its child, and larger. */
  host: HTMLElement;
  dims: Size;
  skin: string;
  reduce: () => boolean;
  /** Called with whether the day shows no state. */
  onIdle: (isIdle: boolean) => void;
  /** Called once, when Moxel can no longer be drawn in 3D. */
  onFail: (reason: string) => void;
  /** Called with the distance in pixels from the box to the place of a landing. */
  onLanded: (dx: number) => void;
  /** Called when the box that `painted` returned last no longer fits what is painted. */
  onPainted: () => void;
}

type Timer = ReturnType<typeof setTimeout> | undefined;

export class Resident3d {
  readonly mind: Mind;
  readonly #options: Resident3dOptions;
  readonly #loop: FrameLoop;
  readonly #ended = new AbortController();
  readonly #mountedAt = performance.now();
  #body: Body;
  #canvas: HTMLCanvasElement;
  /** Ends the listeners of the current canvas. */
  #canvasEnded = new AbortController();
  #budget: FrameBudget;
  #dims: Size;
  #failure: string | null = null;
  #isAway = false;
  #isLost = false;
  /** The 2D drawing, while the GPU context is lost. */
  #standIn: HTMLElement | null = null;
  #isWide = false;
  #hasDrawn = false;
  /** When the last frame of the current run was drawn. */
  #lastFrame: number | null = null;
  /** How far the box has been dragged since the figure last stood in it, in rig units. */
  #dragOrigin = 0;
  /** `#dragOrigin` at the press. Not 0 for a figure that is caught in its fall. */
  #pressOrigin = 0;
  /** The middle between the feet when the figure last stood in its box, in window pixels. */
  #grabbedAt = 0;
  #pressedAt = 0;
  /** How far the canvas is ahead of the box, in rig units, while the figure hangs or falls beside it. */
  #lead = 0;
  #sent: Box | null = null;
  #wake: Timer;
  #prepare: Timer;
  #lost: Timer;

  constructor(options: Resident3dOptions) {
    this.#options = options;
    this.#dims = options.dims;
    this.#loop = new FrameLoop(
      () => this.#frame(),
      (isLast) => {
        this.#lastFrame = null;
        if (isLast) this.#waitForNext();
      },
    );
    [this.#canvas, this.#body] = this.#makeBody(options.skin);
    this.#budget = MoxelLook.createBudget();
    this.mind = Moxel3DMind.create({
      clips: Object.values(Moxel3DClips).flat(),
      personality: personalityFor(LEAD),
      now: Date.now,
      reduce: options.reduce,
      onMove: () => this.#kick(),
      onIdle: options.onIdle,
      onUpcoming: (clip) => this.#prepareLater(clip),
      onLanded: (x) => this.#land(x),
    });
    this.#mount();
    const { signal } = this.#ended;
    document.addEventListener("visibilitychange", () => this.#kick(), { signal });
    this.#kick();
  }

  get canvas(): HTMLCanvasElement {
    return this.#canvas;
  }

  get life(): Mind["life"] {
    return this.mind.life;
  }

  get world(): Mind["world"] {
    return this.mind.world;
  }

  setSkin(skin: string): void {
    this.#body.setSkin(skin);
    this.#kick();
  }

  setSize(dims: Size): void {
    this.#dims = dims;
    this.#place();
    this.#kick();
  }

  /** True while a scene stands for Moxel. No frame is drawn then. */
  setAway(on: boolean): void {
    this.#isAway = on;
    if (on) this.#rest();
    else this.#kick();
  }

  /** Lifts Moxel by the point `x` of the window. */
  grab(x: number): void {
    this.#pressedAt = x;
    this.#pressOrigin = this.#dragOrigin;
    const { ppu } = this.#body.size();
    this.#grabbedAt = this.#feetX() - (this.#lead + this.#dragOrigin) * ppu;
    this.mind.lift(this.#hand(0));
  }

  /** The box has moved `dx` pixels since the press. */
  drag(dx: number): void {
    this.#dragOrigin = this.#pressOrigin + dx / this.#body.size().ppu;
    this.mind.moveHand(this.#hand(dx));
    this.#kick();
  }

  /** Moxel lands where there is room for the box, between the window's left edge and `farthest`. */
  drop(farthest: number): void {
    const { left, right } = this.#options.host.getBoundingClientRect();
    const { ppu } = this.#body.size();
    const [least, most] = [-left, farthest - right];
    this.mind.letGo(this.#dragOrigin + least / ppu, this.#dragOrigin + most / ppu);
  }

  /** True if the window point lies on the painted figure. */
  hit(x: number, y: number): boolean {
    const at = this.#canvasBox();
    return containsPoint(at, { x, y }) && this.#body.hit(x - at.x, y - at.y);
  }

  /** The figure's padded box in window pixels. */
  painted(): Box | null {
    this.#sent = this.#paintedNow();
    return this.#sent && growBox(this.#sent, PAD);
  }

  stop(): void {
    this.#failure ??= "stopped";
    this.#rest();
    this.#ended.abort();
    clearTimeout(this.#lost);
    attempt(() => this.mind.stop());
    this.#standIn?.remove();
    this.#releaseBody();
  }

  // ---- frames ----

  #kick(): void {
    if (!this.#mayDraw()) return;
    clearTimeout(this.#wake);
    this.#loop.ask();
  }

  #mayDraw(): boolean {
    return this.#failure === null && !this.#isAway && !this.#isLost && !document.hidden;
  }

  #frame(): void {
    if (!this.#mayDraw()) {
      this.#lastFrame = null;
      return;
    }
    const started = performance.now();
    let isMoving = true;
    try {
      isMoving = this.#draw();
    } catch (error) {
      log.warn("a frame failed:", error instanceof Error ? error.name : typeof error);
      const verdict = this.#budget.error();
      if (verdict) return this.#fail(verdict);
    }
    const gapMs = this.#lastFrame === null ? 0 : started - this.#lastFrame;
    this.#lastFrame = started;
    const verdict = this.#budget.note(performance.now() - started, gapMs);
    if (verdict) return this.#fail(verdict);
    if (isMoving) this.#loop.ask();
    else if (!this.#loop.isPending) this.#waitForNext();
  }

  /** Returns true while anything still moves. */
  #draw(): boolean {
    const isActive = this.mind.step();
    if (this.#wantsWide()) this.#setWide(true);
    const { flying } = this.#render(this.mind.rig.fx, 1 / 60);
    if (this.#isWide && !this.#wantsWide()) {
      this.#setWide(false);
      this.#render([], 0);
    }
    if (!this.#hasDrawn) {
      this.#hasDrawn = true;
      const took = Math.round(performance.now() - this.#mountedAt);
      log.info(`first frame ${took} ms after mount`);
    }
    const isMoving = isActive || flying || this.mind.rig.symbols.length > 0;
    this.#checkReported(isMoving);
    return isMoving;
  }

  /** A box that has become too large is only reported at rest, after the things beside Moxel have gone. */
  #checkReported(isMoving: boolean): void {
    const painted = this.#sent && this.#paintedNow();
    if (!painted || !this.#sent) return;
    const hasLeft = !containsBox(growBox(this.#sent, PAD), painted);
    const hasShrunk = !isMoving && !containsBox(growBox(painted, PAD), this.#sent);
    if (hasLeft || hasShrunk) this.#options.onPainted();
  }

  #render(effects: readonly Effect[], dt: number) {
    const { rig } = this.mind;
    this.#setLead(rig.phys ? rig.pose["root.x"] - this.#dragOrigin : 0);
    this.#body.draw(rig.pose, rig.symbols, effects, this.#dragOrigin + this.#lead, rig);
    return this.#body.render(dt);
  }

  #waitForNext(): void {
    this.#lastFrame = null;
    clearTimeout(this.#wake);
    // A frame that never came is still owed, or Moxel would stay frozen in mid-motion, or never appear.
    const wait = this.#loop.isStuck ? STUCK_RETRY_MS : this.mind.wakeAt() - Date.now();
    if (wait === Infinity) return;
    this.#wake = setTimeout(() => this.#kick(), clamp(wait, 0, MAX_TIMER_MS));
  }

  /** Ends the frames and what is due. */
  #rest(): void {
    this.#loop.cancel();
    this.#lastFrame = null;
    clearTimeout(this.#wake);
    clearTimeout(this.#prepare);
  }

  #fail(reason: string): void {
    if (this.#failure !== null) return;
    this.#failure = reason;
    this.#rest();
    this.#options.onFail(reason);
  }

  #prepareLater(clip: Clip): void {
    clearTimeout(this.#prepare);
    if (!this.#mayDraw()) return;
    this.#prepare = setTimeout(() => {
      if (this.#loop.isPending) this.#prepareLater(clip);
      else if (this.#mayDraw()) void this.#body.prepare(clip);
    }, PREPARE_MS);
  }

  // ---- place ----

  /** Items still show for a while after their clip, and a carried figure swings far to the side. */
  #wantsWide(): boolean {
    const { clip, phys } = this.mind.rig;
    if (phys || (clip && needsWide(clip))) return true;
    return this.#body.props()?.standing() === true;
  }

  #setWide(isWide: boolean): void {
    if (isWide === this.#isWide) return;
    this.#isWide = isWide;
    this.#body.setView(isWide ? PROP_VIEW : undefined);
    this.#place();
  }

  /** Moves the canvas with a figure that a quick drag or a throw carries out of its box. */
  #setLead(lead: number): void {
    if (lead === this.#lead) return;
    this.#lead = lead;
    this.#place();
  }

  /** Puts the feet where the 2D drawing has its soles. */
  #place(): void {
    const ppu = unitPx(this.#dims.w);
    if (Math.abs(ppu - this.#body.size().ppu) > 0.001) this.#body.setSize(ppu);
    const [inBox, onCanvas] = [feetIn(this.#dims), this.#body.feet()];
    this.#canvas.style.left = `${inBox.x - onCanvas.x + this.#lead * ppu}px`;
    this.#canvas.style.top = `${inBox.y - onCanvas.y}px`;
  }

  #canvasBox(): Box {
    return rectToBox(this.#canvas.getBoundingClientRect());
  }

  #paintedNow(): Box | null {
    const bounds = this.#isLost ? null : this.#body.bounds();
    const { x, y } = this.#canvasBox();
    return bounds && { ...bounds, x: x + bounds.x, y: y + bounds.y };
  }

  #feetX(): number {
    return this.#canvasBox().x + this.#body.feet().x;
  }

  /** The pointer in the figure's world, which stays where the press began. */
  #hand(dx: number) {
    return { x: (this.#pressedAt + dx - this.#grabbedAt) / this.#body.size().ppu, y: HAND_Y, z: 0 };
  }

  #land(x: number): void {
    const dx = (x - this.#dragOrigin) * this.#body.size().ppu;
    this.#dragOrigin = 0;
    this.#setLead(0);
    this.#options.onLanded(dx);
  }

  // ---- the body and its GPU context ----

  #makeBody(skin: string): [HTMLCanvasElement, Body] {
    const { lib, reduce } = this.#options;
    const canvas = document.createElement("canvas");
    canvas.className = "moxel-3d-canvas";
    canvas.ariaHidden = "true";
    canvas.style.position = "absolute";
    return [canvas, Moxel3DBody.create(lib, canvas, { ppu: unitPx(this.#dims.w), skin, reduce })];
  }

  #mount(): void {
    this.#canvasEnded = new AbortController();
    const { signal } = this.#canvasEnded;
    this.#canvas.addEventListener("webglcontextlost", (event) => this.#lose(event), { signal });
    this.#canvas.addEventListener("webglcontextrestored", () => this.#rebuild(), { signal });
    this.#place();
    this.#options.host.append(this.#canvas);
  }

  #lose(event: Event): void {
    event.preventDefault(); // asks for the context back
    if (this.#failure !== null || this.#isLost) return;
    this.#isLost = true;
    this.#rest();
    this.#drawStandIn();
    log.info("context lost");
    this.#lost = setTimeout(() => {
      log.info("context not given back");
      this.#fail("context-lost");
    }, CONTEXT_WAIT_MS);
  }

  /** It stays after a failure, until the overlay has drawn Moxel in 2D. */
  #drawStandIn(): void {
    // Chromium draws a broken picture on a white ground in place of a lost one.
    this.#canvas.style.visibility = "hidden";
    const { w: size } = this.#dims;
    const standIn = document.createElement("div");
    standIn.style.cssText = "position: absolute; inset: 0";
    standIn.innerHTML = markup({ uid: "lost", size, skin: this.#body.skin(), title: "" });
    this.#options.host.append(standIn);
    this.#standIn = standIn;
  }

  /** Draws at once, also while Moxel is asleep, since the old picture is gone. */
  #rebuild(): void {
    if (!this.#isLost || this.#failure !== null) return;
    clearTimeout(this.#lost);
    const made = attempt(() => this.#makeBody(this.#body.skin()));
    if (!made) return this.#fail("context");
    const [canvas, body] = made;
    const { look, reason } = MoxelLook.choose({ gpu: body.gpu() });
    if (look !== "3d") {
      body.dispose();
      return this.#fail(reason);
    }
    this.#releaseBody();
    [this.#canvas, this.#body, this.#isWide, this.#isLost] = [canvas, body, false, false];
    this.#budget = MoxelLook.createBudget();
    this.#mount();
    this.#frame();
    this.#standIn?.remove();
    log.info("context restored: redrawn");
  }

  #releaseBody(): void {
    this.#canvasEnded.abort();
    const { context } = this.#body;
    attempt(() => this.#body.dispose());
    releaseContext(context);
    this.#canvas.remove();
  }
}

export const MoxelResident3D = Object.freeze({
  create: (options: Resident3dOptions) => new Resident3d(options),
});
