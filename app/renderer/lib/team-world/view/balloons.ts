/**
 * NAME     balloons: what the Moxels at work say, and where it fits
 * PURPOSE  Up to five balloons hang over the office without covering each other or the cards.
 * SCOPE    Balloon, layoutSays
 */
import {
  type Box,
  boxesIntersect,
  clamp,
  growBox,
  type Point,
  type Size,
} from "../../common/geometry.ts";
import { make } from "../../dom/make.ts";
import type { MoxelId } from "../sim/index.ts";
import { SAY_FILL } from "./words.ts";

const MARGIN = 6;
const GAP = 8;
const MAX_MOVES = 8;
const UNMEASURED: Size = { w: 160, h: 48 };

export interface Say {
  size: Size;
  /** Where its tail points. */
  tail: Point;
  /** Its Moxel's feet on the page. The lowest stands nearest. */
  feetY: number;
}

export interface Placed extends Point {
  /** Moved from where it would naturally hang. */
  lifted: boolean;
}

/** `taken` are the title and the card that lie over the office. */
export function layoutSays(
  says: readonly Say[],
  stage: Size,
  taken: readonly Box[],
): Map<Say, Placed> {
  const boxes = new Map<Say, Box>();
  for (const say of says.toSorted((a, b) => b.feetY - a.feetY)) {
    const { w, h } = say.size;
    const natural = {
      x: clamp(say.tail.x, GAP, Math.max(GAP, stage.w - w - GAP)),
      y: say.tail.y - h,
    };
    const box: Box = { ...natural, w, h };
    for (let move = 0; move < MAX_MOVES; move++) {
      const hit = [...boxes.values()].find((other) => boxesIntersect(growBox(other, MARGIN), box));
      if (!hit) break;
      box.y = hit.y - GAP - h;
    }
    box.y = Math.max(MARGIN, box.y);
    for (const card of taken)
      if (boxesIntersect(growBox(card, MARGIN), box)) stepAside(box, card, say.tail.x, stage);
    const others = [...boxes.values(), ...taken];
    boxes.set(say, isFree(box, others) ? box : (nearestFree(box, natural, others, stage) ?? box));
  }
  return new Map(
    [...boxes].map(([say, { x, y }]) => {
      const lifted = Math.abs(y - (say.tail.y - say.size.h)) > 2;
      return [say, { x, y, lifted }];
    }),
  );
}

function isFree(box: Box, others: readonly Box[]): boolean {
  return !others.some((other) => boxesIntersect(other, box));
}

/** Searches beside and above the others, never lower than `natural`: there is the Moxel's own face. */
function nearestFree(
  { x, w, h }: Box,
  natural: Point,
  others: readonly Box[],
  stage: Size,
): Box | null {
  const xs = [natural.x, x, ...others.flatMap((it) => [it.x - GAP - w, it.x + it.w + GAP])];
  const ys = [natural.y, ...others.flatMap((it) => [it.y - GAP - h, it.y + it.h + GAP])];
  const far = (at: Point) => Math.hypot(at.x - natural.x, at.y - natural.y);
  return (
    xs
      .filter((it) => it >= GAP && it + w <= stage.w - GAP)
      .flatMap((left) =>
        ys
          .filter((it) => it >= MARGIN && it <= natural.y)
          .map((top): Box => ({ x: left, y: top, w, h })),
      )
      .filter((box) => isFree(box, others))
      .toSorted((a, b) => far(a) - far(b))[0] ?? null
  );
}

function stepAside(box: Box, card: Box, tailX: number, stage: Size): void {
  const right = card.x + card.w + GAP;
  const left = card.x - GAP - box.w;
  const rightFits = right + box.w <= stage.w - GAP;
  if (rightFits && Math.abs(right - tailX) <= Math.abs(left - tailX)) box.x = right;
  else if (left >= GAP) box.x = left;
  else box.y = card.y + card.h + GAP;
}

export interface Words {
  title: string;
  meta: string;
  /** Null while the end is unknown. */
  progress: number | null;
}

export class Balloon {
  readonly element: HTMLElement;
  readonly #title: HTMLElement;
  readonly #meta: HTMLElement;
  readonly #bar: HTMLElement;
  readonly #fill: HTMLElement;
  #said = "";
  #size = UNMEASURED;

  constructor(page: Document, skin: MoxelId) {
    this.#title = make(page, "b");
    this.#meta = make(page, "span");
    this.#fill = make(page, "i");
    this.#bar = make(page, "span", { class: "tw-say-bar" }, this.#fill);
    const attributes = {
      class: "tw-say",
      "data-fill": SAY_FILL[skin],
      "aria-hidden": "true",
      hidden: true,
    };
    this.element = make(page, "div", attributes, this.#title, this.#meta, this.#bar);
  }

  /** Returns the balloon's size. It is measured again only after its words have changed. */
  say({ title, meta, progress }: Words): Size {
    const said = `${title}\n${meta}`;
    const isNew = said !== this.#said || this.element.hidden;
    if (isNew) {
      this.#said = said;
      this.element.hidden = false;
      this.#title.textContent = title;
      this.#meta.textContent = meta;
    }
    this.#bar.classList.toggle("is-endless", progress === null);
    this.#fill.style.transform = progress === null ? "" : `scaleX(${progress.toFixed(3)})`;
    if (isNew) {
      const { offsetWidth: w, offsetHeight: h } = this.element;
      this.#size = w > 0 && h > 0 ? { w, h } : UNMEASURED;
    }
    return this.#size;
  }

  place({ x, y, lifted }: Placed, feetY: number): void {
    const { style, classList } = this.element;
    style.transform = `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px)`;
    style.zIndex = String(3000 + Math.round(feetY));
    classList.toggle("is-lifted", lifted);
  }

  hide(): void {
    this.element.hidden = true;
  }
}
