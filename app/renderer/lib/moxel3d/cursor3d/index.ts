/**
 * NAME     cursor3d: draws the flying pen cursor in 3D
 * PURPOSE  Moxel looks the same while writing, drawing and pointing as at home.
 * SCOPE    Exports MoxelCursor3D. It adds no motion: the overlay moves the 2D cursor, and the 3D figure
 *          covers it. After any failure the 2D cursor shows again, in the middle of its scene.
 */
import { attempt } from "../../common/attempt.ts";
import { type Box, boxOf, growBox, type Point } from "../../common/geometry.ts";
import { createLog } from "../../common/log.ts";
import type { Library } from "../library.ts";
import type { BudgetVerdict } from "../look.ts";
import type { Drawn } from "../props/layer.ts";
import { restPose } from "../rig/channels.ts";
import { clamp } from "../rig/maths.ts";
import { DIM } from "../rig/measures.ts";
import { GLYPH } from "../resident3d/placing.ts";
import { type Affine, apply, mul } from "./affine.ts";
import { BodyKeeper, type PenBody } from "./body-keeper.ts";
import {
  type Parts,
  partsOf,
  poseFrom,
  readNode,
  type Reading,
  signatureOf,
} from "./node-reading.ts";
import { PEN_CLIP, type Pencil } from "./pencils.ts";

const log = createLog("moxel-3d");

const PAD = 12;
/** How long the GPU context is kept after the last node. */
const IDLE_MS = 60_000;
/** A node that has left the page for this long is released. */
const GONE_MS = 1000;
/** The longest that the 2D cursor stays hidden while the body is being made. */
const WARM_HOLD_MS = 600;
/** The cursor's size on screen may change by this share before the body is resized. */
const SIZE_SLACK = 0.02;
const SEEN = 0.02;
const WATCHED = {
  subtree: true,
  childList: true,
  attributes: true,
  attributeFilter: ["transform", "style", "class"],
};
/** In place of a live character. */
const PEN_B: Drawn = { clip: PEN_CLIP, tau: 0, fx: [] };

export interface CursorOptions {
  /** Loads the 3D library. */
  load: () => Promise<Library>;
  /** True while the overlay draws Moxel in 3D. */
  want: () => boolean;
  skin: () => string;
}

type AttachOptions = Partial<Pick<CursorOptions, "want" | "skin">>;

interface Attachment extends Pick<CursorOptions, "want" | "skin"> {
  parts: Parts;
  at: number;
  /** When the node was first seen off the page; 0 while it is on it. */
  goneAt: number;
  /** The node's context was lost, so it stays in 2D. */
  no3d: boolean;
  observer: MutationObserver;
}

/** Created by `create`. */
export class Cursor3d {
  readonly #options: CursorOptions;
  readonly #keeper: BodyKeeper;
  readonly #pose = restPose();
  #attachment: Attachment | null = null;
  #isDisabled = false;
  /** True while the 3D figure stands for the 2D one. */
  #isShown = false;
  #signature = "";
  #canvasMap: Affine | null = null;
  #tick = 0;
  #idle: ReturnType<typeof setTimeout> | undefined;
  #lastDraw = 0;

  constructor(options: CursorOptions) {
    this.#options = options;
    this.#keeper = new BodyKeeper({
      load: options.load,
      onReady: () => this.#frame(),
      onFail: (reason, isFinal) => this.#fail(reason, isFinal),
    });
  }

  /** Returns true if the node is drawn in 3D from now on, until it leaves the page. */
  attach(node: SVGGElement, options: AttachOptions = {}): boolean {
    const { want, skin } = { ...this.#options, ...options };
    if (this.#isDisabled || !attempt(want)) return false;
    if (this.holder() === node) return true;
    const parts = partsOf(node);
    if (!parts) return false;
    this.#release();
    clearTimeout(this.#idle);
    const observer = new MutationObserver(() => this.#frame());
    observer.observe(node.ownerSVGElement ?? node, WATCHED);
    const at = performance.now();
    this.#attachment = { parts, want, skin, at, goneAt: 0, no3d: false, observer };
    this.#frame();
    this.#tick = requestAnimationFrame(this.#onTick);
    return true;
  }

  detach(node: SVGGElement): void {
    if (this.holder() === node) this.#release();
  }

  /** Makes the body ahead of use. Returns false if Moxel is drawn in 2D. */
  warm(): boolean {
    if (this.#isDisabled || !attempt(this.#options.want)) return false;
    this.#keeper.make(this.#options.skin());
    if (!this.#attachment) this.#dropWhenIdle();
    return true;
  }

  holder(): SVGGElement | null {
    return this.#attachment?.parts.node ?? null;
  }

  /** The padded box of the 3D figure in window points, or null while the 2D cursor shows. */
  paintedRect(): Box | null {
    const bounds = this.#isShown ? this.#keeper.ready?.body.bounds() : null;
    const map = this.#canvasMap;
    if (!bounds || !map) return null;
    const { x, y, w, h } = bounds;
    const corners = [x, x + w].flatMap((cx) =>
      [y, y + h].map((cy) => apply(map, { x: cx, y: cy })),
    );
    const box = boxOf(corners.map((corner) => [corner.x, corner.y]));
    return box && growBox(box, PAD);
  }

  /** The window point of a pencil's tip while it shows in 3D. */
  tipOf(which: Pencil): Point | null {
    const pen = this.#keeper.ready;
    const tip = pen?.tips.get(which);
    const isOut = this.#pose[which === "w" ? "propL.show" : "propR.show"] > SEEN;
    if (!pen || !tip || !this.#canvasMap || !this.#isShown || !isOut) return null;
    const feet = pen.body.feet();
    const { ppu } = pen.body.size();
    const { elements } = tip.matrixWorld;
    const at = { x: feet.x + ppu * (elements[12] ?? 0), y: feet.y - ppu * (elements[13] ?? 0) };
    return apply(this.#canvasMap, at);
  }

  readonly #onTick = (): void => {
    this.#frame();
    if (this.#attachment) this.#tick = requestAnimationFrame(this.#onTick);
  };

  /** Runs on every display frame and on every change of the node. */
  #frame(): void {
    const held = this.#attachment;
    if (!held) return;
    const now = performance.now();
    if (!held.parts.node.isConnected) {
      this.#hideCanvas();
      held.goneAt ||= now;
      if (now - held.goneAt > GONE_MS) this.#release();
      return;
    }
    held.goneAt = 0;
    if (this.#isDisabled || held.no3d || !attempt(held.want)) return this.#show2d();
    const pen = this.#keeper.ready;
    if (!pen) {
      this.#keeper.make(held.skin());
      if (now - held.at < WARM_HOLD_MS) showGlyph(held.parts, false);
      else this.#show2d();
      return;
    }
    try {
      this.#draw(pen, held, now);
    } catch (error) {
      log.warn("cursor frame failed:", error instanceof Error ? error.name : typeof error);
      this.#show2d();
      this.#judge(pen.budget.error());
    }
  }

  #draw(pen: PenBody, { parts, skin }: Attachment, now: number): void {
    const reading = readNode(parts);
    if (!reading) return this.#hideCanvas();
    const wanted = skin();
    const signature = signatureOf(reading, wanted);
    if (signature === this.#signature && this.#isShown) {
      // Nothing moved for a whole frame, so a pause begins, which never counts as a slow frame.
      if (now - this.#lastDraw > 1000 / 30) this.#lastDraw = 0;
      return;
    }
    if (!placeCanvas(pen.canvas, parts.node)) return this.#show2d();
    pen.body.setSkin(wanted);
    const gapMs = this.#lastDraw > 0 ? now - this.#lastDraw : 0;
    // Reading the node may lay out the page, which a 2D cursor would cost as well.
    const startedAt = performance.now();
    this.#render(pen, reading, gapMs);
    const costMs = performance.now() - startedAt;
    this.#lastDraw = now;
    this.#signature = signature;
    this.#isShown = true;
    pen.canvas.style.visibility = "visible";
    showGlyph(parts, false);
    this.#judge(pen.budget.note(costMs, gapMs));
  }

  #render({ body, canvas }: PenBody, reading: Reading, gapMs: number): void {
    const wanted = 100 * Math.hypot(reading.rig.a, reading.rig.b);
    const { ppu } = body.size();
    if (Math.abs(wanted - ppu) > SIZE_SLACK * ppu) body.setSize(wanted);
    body.draw(poseFrom(reading, this.#pose), [], [], 0, PEN_B);
    body.render(gapMs > 0 ? Math.min(0.05, gapMs / 1000) : 1 / 60);
    const map = canvasMatrix(reading.rig, body.feet(), body.size().ppu);
    this.#canvasMap = map;
    canvas.style.transform = `matrix(${map.a}, ${map.b}, ${map.c}, ${map.d}, ${map.e}, ${map.f})`;
    canvas.style.opacity = String(clamp(reading.opacity, 0, 1));
  }

  #judge(verdict: BudgetVerdict | null): void {
    if (verdict) this.#fail(verdict, true);
  }

  #fail(reason: string, isFinal: boolean): void {
    log.info("cursor in 2D:", reason);
    if (isFinal) this.#isDisabled = true;
    if (this.#attachment) this.#attachment.no3d = true;
    this.#show2d();
    this.#keeper.drop();
  }

  #release(): void {
    if (!this.#attachment) return;
    this.#show2d();
    this.#attachment.observer.disconnect();
    this.#attachment = null;
    cancelAnimationFrame(this.#tick);
    this.#dropWhenIdle();
  }

  #dropWhenIdle(): void {
    clearTimeout(this.#idle);
    this.#idle = setTimeout(() => this.#keeper.drop(), IDLE_MS);
  }

  #show2d(): void {
    if (this.#attachment) showGlyph(this.#attachment.parts, true);
    this.#hideCanvas();
  }

  #hideCanvas(): void {
    this.#isShown = false;
    this.#signature = "";
    this.#lastDraw = 0;
    const canvas = this.#keeper.ready?.canvas;
    if (canvas) canvas.style.visibility = "hidden";
  }
}

/** The map that lays the canvas over the 2D drawing. The legs are longer in 3D, so the feet stand lower. */
export function canvasMatrix(
  rig: Affine,
  feet: Point,
  ppu: number,
  legExtra: number = DIM.legExtra,
): Affine {
  const s = 100 / ppu;
  const [e, f] = [GLYPH.cx - s * feet.x, GLYPH.feetY + 100 * legExtra - s * feet.y];
  return mul(rig, { a: s, b: 0, c: 0, d: s, e, f });
}

/** Hidden, the drawing still has its layout, which is read at every frame. */
function showGlyph({ glyph }: Parts, isVisible: boolean): void {
  const visibility = isVisible ? "" : "hidden";
  if (glyph.style.visibility !== visibility) glyph.style.visibility = visibility;
}

/** Puts the canvas above earlier ink and below whatever the pen lifts over the cursor. */
function placeCanvas(canvas: HTMLCanvasElement, node: SVGGElement): boolean {
  const svg = node.ownerSVGElement;
  if (!svg?.parentNode) return false;
  if (canvas.nextSibling !== svg) svg.parentNode.insertBefore(canvas, svg);
  const { zIndex } = getComputedStyle(svg);
  canvas.style.zIndex = zIndex === "auto" ? "" : zIndex;
  return true;
}

export const MoxelCursor3D = Object.freeze({
  create: (options: CursorOptions) => new Cursor3d(options),
});
