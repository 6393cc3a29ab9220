/**
 * NAME     figures: stands the five Moxels on the office's floor
 * PURPOSE  Each is the character's own drawing, placed with the camera that the office is drawn with.
 * SCOPE    Figure, TURN_DEG
 */
import type { Point } from "../../common/geometry.ts";
import { make } from "../../dom/make.ts";
import { markup, MOXEL_RESIDENT_BASE } from "../../moxel/character/index.ts";
import { MoxelWorld, type World } from "../../moxel/character/world/index.ts";
import { FEET_UP, type Matrix, MOXEL_H, type Point3, project } from "../math.ts";
import { type HqMoxel, spotById } from "../sim/index.ts";
import { sidestep } from "./sidestep.ts";

/** How far a Moxel turns, at most, towards what it is doing. */
export const TURN_DEG = 38;

/** The character's drawing, in its own units. */
const GLYPH = Object.freeze({ w: 162, h: 164, centre: 76, feet: 138, tall: 110 });
/**
 * In pixels. It keeps a figure from shrinking to nothing, or to a negative width, when feet and
 * crown fall close together.
 */
const LEAST_TALL = 8;
/**
 * The share of the full turn while walking: 0.55 of 38 degrees, rounded to 21.
 */
const WALKING_TURN = 0.55;

export interface View {
  viewProj: Matrix;
  width: number;
  height: number;
}

/**
 * In pixels of the view. The balloons take their tail and their depth from it.
 */
export interface Standing {
  feet: Point;
  crown: Point;
  /** The drawing's width. */
  width: number;
}

/**
 * Three nested elements share the work: the outer one is moved, the middle one turned and the
 * inner one sized. Moving and turning both use `transform`, so on one element they would overwrite
 * each other.
 */
export class Figure {
  readonly element: HTMLElement;
  readonly #flip: HTMLElement;
  readonly #box: HTMLElement;
  readonly #world: World;
  #width = 0;
  #turn = "";
  #act = "";

  constructor(page: Document, { id, skin }: HqMoxel, reduceMotion: () => boolean) {
    this.#box = make(page, "div", { class: "tw-figure" });
    this.#box.innerHTML = markup({ uid: `hq-${id}`, skin });
    this.#flip = make(page, "div", { class: "tw-flip" }, this.#box);
    this.element = make(page, "div", { class: "tw-moxel", "aria-hidden": "true" }, this.#flip);
    const drawing = this.#box.firstElementChild ?? this.#box;
    this.#world = MoxelWorld.createWorld(this.#box, drawing, { skin, reduceMotion });
  }

  place(moxel: HqMoxel, view: View, others: readonly HqMoxel[]): Standing {
    const { x, y, z } = sidestep(moxel, others);
    const at = (point: Point3) => project(view.viewProj, point, view.width, view.height);
    // Feet and crown are projected apart, and the distance between them sets the scale. At 110
    // pixels the drawing is 162 wide, and its corner lies 76 left of the feet and 138 above them.
    const feet = at([x, y + FEET_UP, z]);
    const crown = at([x, y + FEET_UP + MOXEL_H, z]);
    const width = (Math.max(LEAST_TALL, feet.y - crown.y) * GLYPH.w) / GLYPH.tall;
    this.#resize(width);
    const left = feet.x - (width * GLYPH.centre) / GLYPH.w;
    const top = feet.y - (width * GLYPH.feet) / GLYPH.w;
    const { style } = this.element;
    style.transform = `translate(${left.toFixed(1)}px, ${top.toFixed(1)}px)`;
    // Whoever stands lower on the page stands in front.
    style.zIndex = String(1000 + Math.round(feet.y));
    // This comes after the resize, because the turn is reckoned from the current width.
    this.#turnTo(moxel, feet.x, at);
    return { feet, crown, width };
  }

  pause(): void {
    // Forgetting the act makes the next `show` play it again, even if it is the same one. A second
    // pause in a row does nothing.
    if (this.#act) this.#world.pause();
    this.#act = "";
  }

  #resize(width: number): void {
    // Measured against the last width written, so tiny changes are skipped but a slow zoom still
    // adds up to a new size.
    if (Math.abs(width - this.#width) <= 0.5) return;
    this.#width = width;
    this.element.style.width = `${width.toFixed(1)}px`;
    this.element.style.height = `${((width * GLYPH.h) / GLYPH.w).toFixed(1)}px`;
    this.#box.style.setProperty("--mw-k", (width / MOXEL_RESIDENT_BASE).toFixed(4));
  }

  /** Like a paper figure that turns on the spot. */
  #turnTo(moxel: HqMoxel, x: number, at: (point: Point3) => Point): void {
    const isWalking = moxel.path.length > 0;
    // A celebrating Moxel ignores what its spot looks at and, standing still, is not turned at
    // all.
    const look = moxel.mode === "celebrate" ? null : spotById(moxel.spot)?.look;
    let [side, share] = [moxel.facing, isWalking ? WALKING_TURN : 0];
    if (look && !isWalking) {
      const aside = at(look).x - x;
      side = aside < 0 ? -1 : 1;
      // The full turn is reached once the target is half a figure's width aside. With a width of
      // 162 and a target 30 pixels to the left, the share is 30 / 81, which gives 14 degrees,
      // mirrored.
      share = Math.min(1, Math.abs(aside) / (this.#width / 2));
    }
    const turn =
      `perspective(${Math.round(5 * this.#width)}px) ` +
      `scaleX(${side}) rotateY(${Math.round(share * TURN_DEG)}deg)`;
    if (turn !== this.#turn) this.#flip.style.transform = this.#turn = turn;
  }

  show(act: string): void {
    if (act === this.#act) return;
    this.#act = act;
    // An act that can't be played falls back to thinking. `#act` keeps the name asked for, so the
    // failed one is not tried again every frame.
    if (!this.#world.play(act)) this.#world.play("thinking");
  }
}
