/**
 * NAME     sketchpane: a small surface of its own that plays a drawing script
 * PURPOSE  Draws a scene beat by beat, fitted to the pane, with a small avatar moving from shape to
 *          shape.
 * SCOPE    SketchPane; a page places `el`, styles its classes and loads avatar.css.
 * NOTES    No caller yet.
 */
import { make, makeSvg } from "../../dom/make.ts";
import { type Cue, MoxelSounds } from "../audio/sounds.ts";
import { type AvatarOptions, Moxel } from "../character/avatar.ts";
import type { Beat, Point, ShapeBeat } from "../script/beats/beat.ts";

/** The part of the simple avatar's interface that the pane uses. */
export interface PaneAvatar {
  readonly el: Element;
  morph(shape: "idle" | "arrow" | "ring", how?: { angle?: number; r?: number }): void;
  setMood(mood: "calm" | "excited" | "thinking"): void;
  setBouncing(on: boolean): void;
  destroy(): void;
}
export interface SketchPaneOptions {
  /** 1: a beat every 1.4 s. */
  speed?: number;
  avatar?: (look: { size: number; mood: "thinking" }) => PaneAvatar;
  playCue?: (cue: "sketch-start" | "sketch-done") => void;
}

const DEFAULT_VIEW = [0, 0, 720, 420] as const;
export const PANE_PADDING = 24;
const MIN_SIDE = 120;
const BEAT_MS = 1_400;
const CAPTION_MS = 3_500;
const SLOT = 96;
const RING = 22;
const MIN_RADIUS = 6;
const BARB = 14;
const INK = {
  fill: "none",
  stroke: "#2a9d8f",
  "stroke-width": 3,
  "stroke-linecap": "round",
  "stroke-linejoin": "round",
};
const LABEL = { fill: "#3A3D45", "font-family": "'Caveat', 'Bradley Hand', cursive" };

export class SketchPane {
  readonly el = make(document, "div", { class: "moxel-sketchpane", role: "img" });
  readonly #svg = makeSvg(document, "svg", {
    class: "moxel-sketchpane-svg",
    preserveAspectRatio: "xMidYMid meet",
  });
  readonly #slot = makeSvg(document, "foreignObject", {
    class: "moxel-sketchpane-avatar-slot",
    x: 0,
    y: 0,
    width: SLOT,
    height: SLOT,
  });
  readonly #msg = make(document, "div", { class: "moxel-sketchpane-msg", hidden: true });
  readonly #options: SketchPaneOptions;
  #avatar: PaneAvatar | undefined;
  #shapes = makeSvg(document, "g");
  #beats: readonly Beat[] = [];
  #next: ReturnType<typeof setTimeout> | undefined;
  readonly #captionEnds = new Set<ReturnType<typeof setTimeout>>();
  #isDestroyed = false;

  constructor(options: SketchPaneOptions = {}) {
    this.#options = options;
    this.#avatar = quietly(() => (options.avatar ?? plainAvatar)({ size: 56, mood: "thinking" }));
    const middle = make(document, "div");
    Object.assign(middle.style, { display: "grid", placeItems: "center", height: "100%" });
    if (this.#avatar) middle.append(this.#avatar.el);
    this.#slot.append(middle);
    this.#svg.append(this.#slot);
    this.#fit([]);
    this.el.append(this.#svg, this.#msg);
  }

  getSvg(): SVGSVGElement {
    return this.#svg;
  }

  render(beats: readonly Beat[]): void {
    if (this.#isDestroyed) return;
    clearTimeout(this.#next);
    this.#beats = beats;
    this.#fit(beats.flatMap((beat) => (beat.kind === "shape" ? beat.coords : [])));
    this.#shapes.remove();
    this.#shapes = makeSvg(document, "g", { class: "moxel-sketchpane-shapes" });
    this.#slot.before(this.#shapes); // keeps the avatar on top
    this.#say("");
    if (beats.length === 0) return;
    quietly(() => (this.#options.playCue ?? playCue)("sketch-start"));
    this.#play(0);
  }

  replay(): void {
    if (this.#beats.length > 0) this.render(this.#beats);
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    clearTimeout(this.#next); // before the avatar is removed, because the next step would use it
    this.#captionEnds.forEach(clearTimeout);
    this.#avatar?.destroy();
    this.#avatar = undefined;
    this.el.remove();
  }

  // ---- the sequence --------------------------------------------------------------------------------------------------

  #play(index: number): void {
    const beat = this.#beats[index];
    if (!beat) {
      this.#avatar?.morph("idle");
      this.#avatar?.setMood("calm");
      quietly(() => (this.#options.playCue ?? playCue)("sketch-done"));
      return;
    }
    if (beat.kind === "shape") {
      this.#shapes.append(paintShape(beat));
      this.#goTo(beat);
    } else if (beat.kind === "msg") this.#say(beat.text);
    else if (beat.kind === "narrate") this.#caption(beat.text);
    const step = Math.round(BEAT_MS / (this.#options.speed || 1));
    this.#next = setTimeout(() => this.#play(index + 1), step);
  }

  #say(text: string): void {
    this.#msg.textContent = text;
    this.#msg.hidden = !text;
  }

  #caption(text: string): void {
    const caption = make(document, "div", { class: "moxel-sketchpane-narrate" }, text);
    this.el.append(caption);
    const end = setTimeout(() => {
      this.#captionEnds.delete(end);
      caption.remove();
    }, CAPTION_MS);
    this.#captionEnds.add(end);
  }

  #goTo({ shape, coords: [at, to] }: ShapeBeat): void {
    const avatar = this.#avatar;
    if (!avatar || !at) return;
    this.#slot.setAttribute("x", String(at[0] - SLOT / 2));
    this.#slot.setAttribute("y", String(at[1] - SLOT / 2));
    const isKnown = shape === "circle" || shape === "arrow" || shape === "polygon";
    avatar.setBouncing(!isKnown);
    avatar.setMood(isKnown ? (shape === "polygon" ? "thinking" : "excited") : "calm");
    if (shape === "arrow") avatar.morph("arrow", { angle: (slope(at, to ?? at) * 180) / Math.PI });
    else if (isKnown) avatar.morph("ring", { r: RING });
    else avatar.morph("idle");
  }

  #fit(points: readonly Point[]): void {
    const drawn = points.filter((point) => point.every(Number.isFinite));
    const [xs, ys] = [drawn.map(([x]) => x), drawn.map(([, y]) => y)];
    const [left, top] = [Math.min(...xs), Math.min(...ys)];
    const side = (from: number, to: number) => Math.max(MIN_SIDE, to - from + 2 * PANE_PADDING);
    const view =
      drawn.length === 0
        ? DEFAULT_VIEW
        : [
            left - PANE_PADDING,
            top - PANE_PADDING,
            side(left, Math.max(...xs)),
            side(top, Math.max(...ys)),
          ];
    this.#svg.setAttribute("viewBox", view.join(" "));
  }
}

// ---- its shapes -----------------------------------------------------------------------------------------------------

function paintShape(beat: ShapeBeat): SVGGElement {
  const group = makeSvg(document, "g", { class: "moxel-shape", "data-shape": beat.shape });
  const drawn = drawShape(beat);
  if (!drawn) return group;
  const [x, y] = drawn.labelAt;
  group.append(drawn.ink);
  if (beat.label)
    group.append(makeSvg(document, "text", { x, y, ...LABEL, "font-size": 22 }, beat.label));
  return group;
}

/** Only these three shapes are drawn. */
function drawShape({ shape, coords }: ShapeBeat): { ink: SVGElement; labelAt: Point } | null {
  const [at, to = at] = coords;
  if (!at || !to) return null;
  if (shape === "circle") {
    const r = Math.max(MIN_RADIUS, Math.hypot(to[0] - at[0], to[1] - at[1]));
    const ink = makeSvg(document, "circle", { cx: at[0], cy: at[1], r, ...INK });
    return { ink, labelAt: [at[0] + r + 8, at[1]] };
  }
  if (shape === "arrow") {
    const barb = (turn: number) => {
      const back = slope(at, to) + Math.PI + turn;
      return `M${to.join(" ")}l${BARB * Math.cos(back)} ${BARB * Math.sin(back)}`;
    };
    const d = `M${at.join(" ")}L${to.join(" ")}${barb(Math.PI / 6)}${barb(-Math.PI / 6)}`;
    return { ink: makeSvg(document, "path", { d, ...INK }), labelAt: [to[0] + 8, to[1] - 12] };
  }
  if (shape !== "polygon") return null;
  const points = coords.map((point) => point.join(",")).join(" ");
  return { ink: makeSvg(document, "polygon", { points, ...INK }), labelAt: [at[0], at[1] - 8] };
}

function slope(from: Point, to: Point): number {
  return Math.atan2(to[1] - from[1], to[0] - from[0]);
}

function plainAvatar(look: AvatarOptions): PaneAvatar {
  return new Moxel(look);
}

function playCue(cue: Cue): void {
  MoxelSounds.play(cue);
}

/** The pane still plays if its avatar or its sounds fail. */
function quietly<T>(call: () => T): T | undefined {
  try {
    return call();
  } catch {
    return undefined;
  }
}
