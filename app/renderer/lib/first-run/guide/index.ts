/**
 * NAME     guide: Moxel stands beside the control that matters and says what to do there
 * PURPOSE  First run calls `show` whenever its step or state changes. The guide blocks no input.
 * SCOPE    Exports FirstRunGuide. Controls are found by `data-guide`. Styled by guide.css.
 */
import { attempt } from "../../common/attempt.ts";
import type { Point, Rect } from "../../common/geometry.ts";
import { make } from "../../dom/make.ts";
import { Figure, WALK_MS, type FigureOptions } from "./figure.ts";
import { CHORDS, LINES, linesFor, PERMS } from "./lines.ts";
import { EYES, FIG, GAZE, gazeAt, MIN_LANE, place, sayWidth, speechSkin } from "./place.ts";
import { guideFor, type GuideContext, type Pointing } from "./pointing.ts";

/**
 * Turns a step and its context into a visible guide. Each show picks a pointing through guideFor,
 * measures the page, asks place for positions, then moves the elements and passes gaze and beat to
 * the Figure. A missing control or too narrow a lane sends the guide away until a later call
 * succeeds. The last request is remembered so that reflow, and the end of a rest, can repeat it.
 * Named timers drive the walk, hop, rest and wave, and skipping ends the guide for good.
 */
const HOP_MS = 900;
/**
 * A short gap between placing the figure at its start and moving it, so the jump to the start and
 * the walk are separate style changes.
 */
const WALK_START_MS = 30;

export interface GuideOptions extends FigureOptions {
  host: HTMLElement;
  paper: () => Element | null;
  column: () => Element | null;
  /** Where to walk in from, in viewport pixels. */
  from?: () => Rect | null;
  timers?: { setTimeout(task: () => void, ms: number): number; clearTimeout(timer: number): void };
  onSkip?: () => void;
}
type Shown =
  | { shown: false }
  | ({ shown: true; placement: NonNullable<ReturnType<typeof place>> } & Pointing);
/**
 * Each name is one slot: starting a timer replaces the pending one of the same name.
 */
type Timer = "walk" | "hop" | "rest" | "wave";

class Guide {
  readonly el: HTMLElement;
  readonly fig: HTMLElement;
  readonly say: HTMLElement;
  readonly line: HTMLElement;
  readonly skipBtn: HTMLButtonElement;
  readonly #options: GuideOptions;
  readonly #figure: Figure;
  readonly #timers = new Map<Timer, number>();
  #last: { step: string; ctx: GuideContext } | null = null;
  /**
   * Null until the guide is first placed, and kept when it leaves, so the entrance and the hello
   * belong to the first appearance only.
   */
  #pointing: Pointing | null = null;
  /**
   * The newest standing place. A walk reads it when its timer fires, so a reflow in between
   * changes where the walk ends.
   */
  #spot: Point = { x: 0, y: 0 };
  #skipped = false;

  constructor(options: GuideOptions) {
    const { doc } = options;
    this.#options = options;
    this.fig = make(doc, "div", { class: "fr-guide-fig moxel-resident", "aria-hidden": "true" });
    this.#figure = new Figure(this.fig, options);
    this.line = make(doc, "p", { class: "fr-guide-line" });
    this.say = make(
      doc,
      "div",
      {
        class: "fr-guide-say",
        role: "status",
        "aria-live": "polite",
        "data-skin": speechSkin(this.#figure.skin),
      },
      this.line,
    );
    this.skipBtn = make(doc, "button", { class: "fr-guide-skip", type: "button" }, "Hide tips");
    this.skipBtn.addEventListener("click", () => this.skip());
    this.el = make(
      doc,
      "div",
      { class: "fr-guide", "data-state": "away" },
      this.fig,
      this.say,
      this.skipBtn,
    );
    options.host.append(this.el);
    // Started after el exists because the callback reads its data-state. The mood is null whenever
    // the guide is not on.
    void this.#figure.load3d(() => (this.#isOn() ? (this.#pointing?.mood ?? null) : null));
  }

  show(step: string, ctx: GuideContext = {}): Shown {
    // Saved before the early returns, so a show made during a rest is the one repeated when the
    // rest ends.
    this.#last = { step, ctx };
    if (this.#skipped) return this.#leave("off");
    if (this.#timers.has("rest")) return this.#leave("resting");
    const pointing = guideFor(step, ctx);
    // Measuring also writes the balloon's text and width, since its height depends on both.
    const layout = pointing && this.#measure(pointing);
    if (!pointing || !layout) return this.#leave("away");
    const { placement, target } = layout;
    const { mood } = pointing;
    // Has to be read, like fresh below, before #pointing is replaced.
    const firstTime = this.#pointing === null;
    // A reflow with the same line is not fresh, so a cheer does not hop again each time the layout
    // changes.
    const fresh = pointing.say !== this.#pointing?.say;
    const cheer = mood === "cheer";
    const moves = !this.#figure.reduceMotion();
    this.#pointing = pointing;
    this.#spot = placement.fig;

    this.el.classList.toggle("is-still", !moves);
    if (firstTime && moves) this.el.classList.add("is-entering");
    const walked = firstTime && moves && this.#walkIn();
    // While a walk is waiting to start, the figure must stay at its starting point; the walk timer
    // moves it to #spot.
    if (!this.#timers.has("walk")) moveTo(this.fig, placement.fig);
    moveTo(this.say, placement.say);
    this.say.classList.toggle("is-below", placement.say.below);
    this.fig.classList.toggle("is-waiting", mood === "wait");
    if (cheer && fresh && moves) this.#hop();
    this.el.setAttribute("data-state", "on");
    this.el.setAttribute("data-target", pointing.key);
    // Comes before the life check below because lookAt is what attaches the 2D life.
    this.#figure.lookAt(gazeAt(placement.fig, target));
    // With a 3D body there is no life, so the hello travels in the beat instead. After a walk, the
    // wave waits until the figure has had time to arrive.
    if (firstTime && this.#figure.life)
      this.#after("wave", walked ? WALK_MS : 0, () => this.#wave());
    this.#figure.beat({ shown: true, firstTime, walked, fresh, cheer, mood });
    return { shown: true, ...pointing, placement };
  }

  reflow(): Shown {
    return this.#last ? this.show(this.#last.step, this.#last.ctx) : { shown: false };
  }

  /**
   * Hides the guide for a while, then shows the latest request again. A second rest replaces the
   * first, and a length that is not positive becomes 0.
   */
  rest(ms: number): void {
    if (this.#skipped) return;
    this.#leave("resting");
    this.#after("rest", ms > 0 ? ms : 0, () => this.reflow());
  }

  setSkin(skin: string): void {
    this.#figure.setSkin(skin);
    // Reads the skin back from the figure, which ignores an empty one, so the balloon is matched
    // to the skin in use.
    this.say.setAttribute("data-skin", speechSkin(this.#figure.skin));
  }

  /**
   * The flag is set first and makes later calls do nothing, so onSkip is called once at most. It
   * comes last, when the guide is already hidden and its figure released.
   */
  skip(): void {
    if (this.#skipped) return;
    this.#skipped = true;
    // Each cancel deletes the entry being visited, which a Map's iterator allows.
    for (const name of this.#timers.keys()) this.#cancel(name);
    this.#figure.release();
    this.#leave("off");
    this.el.hidden = true;
    attempt(() => this.#options.onSkip?.());
  }

  /**
   * Stops the timers and the figure without counting as a skip: onSkip is not called and the
   * element stays in the host.
   */
  release(): void {
    for (const name of this.#timers.keys()) this.#cancel(name);
    this.#figure.release();
  }

  skipped(): boolean {
    return this.#skipped;
  }

  look(): "2d" | "3d" {
    return this.#figure.body ? "3d" : "2d";
  }

  life() {
    return this.#figure.life;
  }

  /**
   * Returns null when the control, paper or column is absent, the control is hidden, or place
   * finds no room.
   */
  #measure({ key, say }: Pointing) {
    const control = this.#options.host.querySelector<HTMLElement>(`[data-guide="${key}"]`);
    const panel = this.#options.paper();
    const column = this.#options.column();
    if (!control || control.hidden || !panel || !column) return null;
    const target = this.#inHost(control.getBoundingClientRect());
    const paper = this.#inHost(panel.getBoundingClientRect());
    const content = this.#inHost(column.getBoundingClientRect());
    const contentRight = content.x + content.width;
    // Set before the height is read, because the width decides how the line wraps.
    this.say.style.setProperty("--w", `${sayWidth(paper.x + paper.width - contentRight)}px`);
    // The balloon is a live region, so unchanged text is left alone; replacing it could make a
    // screen reader announce it again.
    if (this.line.textContent !== say) this.line.textContent = say;
    const placement = place({
      target,
      paper,
      contentRight,
      sayH: this.say.offsetHeight || this.say.getBoundingClientRect().height,
    });
    return placement && { placement, target };
  }

  /**
   * Converts viewport pixels to the host's own: with the host at 100, 50, a rect at 120, 80
   * becomes 20, 30.
   */
  #inHost({ x, y, width, height }: Rect): Rect {
    const origin = this.#options.host.getBoundingClientRect();
    return { x: x - origin.x, y: y - origin.y, width, height };
  }

  #walkIn(): boolean {
    const from = this.#options.from?.();
    if (!from || !(from.width > 0 && from.height > 0)) return false;
    const start = this.#inHost(from);
    this.fig.style.transition = "none";
    // Lines up the bottom edges: a start 100 high at y 200 puts the 65-high figure at 235.
    // Transitions are off, so it appears there at once.
    moveTo(this.fig, { x: start.x, y: start.y + start.height - FIG.h });
    this.#after("walk", WALK_START_MS, () => {
      this.fig.getBoundingClientRect(); // commits the start, even if no frame has been drawn yet
      this.fig.style.transition = "";
      moveTo(this.fig, this.#spot);
    });
    return true;
  }

  #hop(): void {
    this.fig.classList.remove("is-hopping");
    this.fig.getBoundingClientRect(); // restarts the animation
    this.fig.classList.add("is-hopping");
    this.#after("hop", HOP_MS, () => this.fig.classList.remove("is-hopping"));
  }

  /**
   * The wave slot is used twice, first for the delay before the gesture and then for the gesture's
   * length.
   */
  #wave(): void {
    if (this.#isOn()) this.#figure.wave((ms, task) => this.#after("wave", ms, task));
  }

  #isOn(): boolean {
    return this.el.getAttribute("data-state") === "on";
  }

  #leave(state: "away" | "resting" | "off"): Shown {
    this.el.setAttribute("data-state", state);
    this.el.removeAttribute("data-target");
    return { shown: false };
  }

  #after(name: Timer, ms: number, task: () => void): void {
    this.#cancel(name);
    const timers: NonNullable<GuideOptions["timers"]> = this.#options.timers ?? window;
    const timer = timers.setTimeout(() => {
      // Removed before the task runs. Otherwise the reflow that ends a rest would still find
      // "rest" pending and leave again.
      this.#timers.delete(name);
      task();
    }, ms);
    this.#timers.set(name, timer);
  }

  #cancel(name: Timer): void {
    const timer = this.#timers.get(name);
    if (timer !== undefined) (this.#options.timers ?? window).clearTimeout(timer);
    this.#timers.delete(name);
  }
}

export function createGuide(options: GuideOptions): Guide {
  return new Guide(options);
}

function moveTo(element: HTMLElement, { x, y }: Point): void {
  element.style.setProperty("--x", `${x}px`);
  element.style.setProperty("--y", `${y}px`);
}

export const FirstRunGuide = {
  createGuide,
  guideFor,
  linesFor,
  place,
  gazeAt,
  speechSkin,
  LINES,
  PERMS,
  CHORDS,
  FIG,
  MIN_LANE,
  EYES,
  GAZE,
  WALK_MS,
};
