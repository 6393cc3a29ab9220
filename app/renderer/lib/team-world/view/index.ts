/**
 * NAME     view: the Moxels' office on a page
 * PURPOSE  Draws the office, stands the five on its floor and says what each is doing.
 * SCOPE    TeamWorldView. The page must load `team-world.css`, `moxel.css` and `world.css`.
 * NOTES    Titles, notes and names reach the page as text. Only the character's own drawing is markup.
 */
import type { Box, Size } from "../../common/geometry.ts";
import { make } from "../../dom/make.ts";
import { MoxelPerform } from "../../moxel/character/perform/index.ts";
import { MoxelWorld } from "../../moxel/character/world/index.ts";
import { cameraMatrices, type CameraMatrices, MOXEL_H } from "../math.ts";
import { TeamWorldMoves } from "../moves.ts";
import { dayLight } from "../scene/day-light.ts";
import { type Frame, type Scene, TeamWorldScene } from "../scene/index.ts";
import {
  createSim,
  type HqMoxel,
  type HqTask,
  type MoxelId,
  type Sim,
  type SimEvent,
} from "../sim/index.ts";
import type { DeskCard, TaskSink } from "../sink.ts";
import { type Figures3d, TeamWorld3D } from "../view3d/index.ts";
import { Balloon, layoutSays, type Say } from "./balloons.ts";
import { CameraControls } from "./camera.ts";
import { type Card, tasksCard, type TeamCard, teamCard } from "./cards.ts";
import { type EditsCard, editsCard, type OnAction } from "./edits-card.ts";
import { Figure, type Standing, TURN_DEG } from "./figures.ts";
import { Pace } from "./pace.ts";
import { runSampleScan } from "./sample-scan.ts";
import { ACT_WORDS, partOfDay, progressWords, SAY_FILL } from "./words.ts";

/**
 * What a page holds after mounting: tasks come in through TaskSink, edits through the run methods.
 * Nothing is drawn until `setActive(true)`.
 */
export interface Hq extends TaskSink {
  /** Shows an edit's card, or refreshes it. */
  setRun(runId: string, card: DeskCard): void;
  dropRun(runId: string): void;
  /** Nothing animates while the page is not shown. */
  setActive(on: boolean): void;
  destroy(): void;
}

export interface HqOptions {
  /** An edit's button was pressed. For `changes`, `text` holds the user's words. */
  onAction?: OnAction;
  /** Offers a sample task. Only for development builds. */
  onSample?: (api: TaskSink) => void;
  /** The setting that decides between 3D and 2D figures. Read whenever the page is shown. */
  look?: () => unknown;
  now?: () => Date;
  /**
   * Left out, it is the time of mounting in milliseconds.
   */
  seed?: number;
}

export const TeamWorldView = Object.freeze({
  mount,
  editsCard,
  runSampleScan,
  progressWords,
  partOfDay,
  ACT_WORDS,
  SAY_FILL,
  MOXEL_H,
  TURN_DEG,
});

function mount(host: HTMLElement, options: HqOptions = {}): Hq {
  return new Headquarters(host, options);
}

/**
 * The longest step, in seconds, that the sim or the scene takes at once. After a stall of 3 s,
 * things move on by 0.1 s instead of leaping.
 */
const MAX_STEP_S = 0.1;
const FIRST_STEP_S = 0.016;
/**
 * The cards are repainted about four times a second, not on every frame.
 */
const CARDS_MS = 250;
/** A GPU that was reset takes a moment. One that keeps failing is left alone. */
const SCENE_WAIT_MS = 1000;
const MAX_SCENES_LOST = 3;
const HINT =
  "Moxel HQ. Left and right arrow turn the view, plus and minus zoom, W, A, S and D move it, 0 resets it.";

/**
 * Ties the sim, the camera, the scene and the page together. `#follow` starts and stops the loop,
 * and `#frame` steps the sim, draws the office and then stands figures and balloons on it. `#view`
 * is the link between them: figures are placed with the camera of the last drawn office, so they
 * stay on its floor even when a drawing is skipped.
 */
class Headquarters implements Hq {
  readonly sim: Sim;
  readonly #host: HTMLElement;
  readonly #now: () => Date;
  readonly #look: () => unknown;
  readonly #stage: HTMLElement;
  readonly #title: HTMLElement;
  readonly #live: HTMLElement;
  readonly #tasks: Card;
  readonly #team: TeamCard;
  readonly #edits: EditsCard;
  readonly #camera: CameraControls;
  readonly #figures3d: Figures3d;
  readonly #figures = new Map<MoxelId, { figure: Figure; balloon: Balloon }>();
  readonly #stillness = matchMedia("(prefers-reduced-motion: reduce)");
  readonly #darkness = matchMedia("(prefers-color-scheme: dark)");
  readonly #resizing: ResizeObserver;
  readonly #cardSizes: ResizeObserver;
  readonly #listeners = new AbortController();
  /**
   * After a lost scene the old canvas stays here, and in the page, until a new scene is ready.
   */
  #canvas: HTMLCanvasElement | null = null;
  #scene: Scene | null = null;
  /** Since the page was last shown. */
  #scenesLost = 0;
  /**
   * Not zero, because the camera divides the width by the height.
   */
  #size: Size = { w: 1, h: 1 };
  /** The display's pixels to a page pixel. */
  #ratio = 1;
  /** The title and the card that lie over the office. */
  #taken: Box[] = [];
  #isActive = false;
  #request = 0;
  #firstFrame: number | null = null;
  /**
   * Null from the moment the page is shown until its first frame. `#refit` takes that as a sign
   * that there is nothing to redraw yet.
   */
  #lastFrame: number | null = null;
  readonly #pace = new Pace();
  /** As the office was last drawn, and when, in seconds since the first frame. */
  #view: CameraMatrices = cameraMatrices(0, 1, 1, [0, 0]);
  #drawnAt = 0;
  /**
   * Lets the very first frame paint the cards, whatever its time.
   */
  #cardsPainted = -Infinity;

  constructor(
    host: HTMLElement,
    {
      onAction,
      onSample,
      look = () => "2d",
      now = () => new Date(),
      seed = now().getTime(),
    }: HqOptions,
  ) {
    TeamWorldMoves.install();
    MoxelPerform.install(MoxelWorld);
    const page = host.ownerDocument;
    const isStill = () => this.#stillness.matches;
    this.#host = host;
    this.#now = now;
    this.#look = look;
    this.sim = createSim({ seed, hour: hourOf(now()), reduceMotion: isStill() });
    this.#title = make(page, "h2", { class: "tw-title" });
    this.#live = make(page, "p", { class: "tw-live", "aria-live": "polite" });
    this.#tasks = tasksCard(page, onSample && (() => onSample(this)));
    this.#team = teamCard(page, this.sim.moxels());
    // With no handler, the action counts as accepted, so the words typed into the form are not put
    // back.
    this.#edits = editsCard(page, async (...action) => (await onAction?.(...action)) ?? true);
    const figures = this.sim.moxels().map((moxel) => {
      const parts = {
        figure: new Figure(page, moxel, isStill),
        balloon: new Balloon(page, moxel.skin),
      };
      this.#figures.set(moxel.id, parts);
      return [parts.figure.element, parts.balloon.element];
    });
    this.#stage = make(
      page,
      "div",
      { class: "tw-stage", tabindex: 0, role: "group", "aria-label": HINT },
      ...figures.flat(),
    );
    const side = make(page, "div", { class: "tw-side" }, this.#tasks.element, this.#edits.element);
    host.classList.add("tw");
    host.replaceChildren(this.#stage, this.#title, side, this.#team.element, this.#live);
    // The size is handed over as a function, since `#fit` replaces the object each time.
    this.#camera = new CameraControls(this.#stage, () => this.#size);
    this.#figures3d = TeamWorld3D.attach({
      layer: this.#stage,
      sim: this.sim,
      look,
      reduce: isStill,
    });
    // An observer also reports once right after it starts, so the stage and the cards are measured
    // without a further call.
    this.#resizing = new ResizeObserver(() => this.#refit());
    this.#resizing.observe(this.#stage);
    this.#cardSizes = new ResizeObserver(() => this.#measureCards());
    for (const element of [this.#title, this.#tasks.element]) this.#cardSizes.observe(element);
    const { signal } = this.#listeners;
    this.#stillness.addEventListener("change", () => this.#scene?.setReduceMotion(isStill()), {
      signal,
    });
    page.addEventListener("visibilitychange", () => this.#follow(), { signal });
  }

  addTask(...task: Parameters<Sim["addTask"]>): HqTask {
    return this.sim.addTask(...task);
  }
  updateTask(...change: Parameters<Sim["updateTask"]>): HqTask | null {
    return this.sim.updateTask(...change);
  }
  finishTask(...end: Parameters<Sim["finishTask"]>): HqTask | null {
    return this.sim.finishTask(...end);
  }
  dropTask(id: string): boolean {
    return this.sim.dropTask(id);
  }
  setRun(runId: string, card: DeskCard): void {
    this.#edits.set(runId, card);
  }
  dropRun(runId: string): void {
    this.#edits.drop(runId);
  }

  setActive(on: boolean): void {
    // Repeated calls must not pass, or they would reset the timing and the count of lost scenes.
    if (on === this.#isActive) return;
    this.#isActive = on;
    this.#follow();
  }

  destroy(): void {
    // Stopping comes first: it cancels the next frame and pauses the figures while their parts
    // still exist. A timer for a new scene that is still running then finds the page not shown and
    // gives up.
    this.setActive(false);
    this.#resizing.disconnect();
    this.#cardSizes.disconnect();
    this.#figures3d.destroy();
    this.#listeners.abort();
    this.#scene?.dispose();
    this.#host.replaceChildren();
    this.#host.classList.remove("tw", "is-night");
  }

  /** Frames run only while the page is shown in a window that is not hidden. */
  #follow(): void {
    // Both `setActive` and a change of visibility lead here. Cancelling the pending frame first
    // keeps a second loop from starting beside it.
    cancelAnimationFrame(this.#request);
    if (!this.#isShown()) {
      for (const { figure } of this.#figures.values()) figure.pause();
      this.#figures3d.sleep();
      return;
    }
    this.#scenesLost = 0;
    if (!this.#scene) this.#createScene();
    this.#fit();
    // The time spent hidden does not count: the next frame takes the fixed first step.
    this.#lastFrame = null;
    this.#pace.restart();
    this.#figures3d.wake();
    void this.#paintFaces();
    this.#paintCards(this.#now());
    this.#request = requestAnimationFrame(this.#frame);
  }

  /** A look that can't be read counts as 2D. */
  async #paintFaces(): Promise<void> {
    // The async wrapper turns an error thrown directly by `look` into a rejection, so one catch
    // covers both kinds.
    const read = async () => this.#look();
    this.#team.paintFaces(await read().catch(() => "2d"));
  }

  /** Also after the GPU has dropped an earlier one. */
  #createScene(): void {
    const canvas = make(this.#host.ownerDocument, "canvas", {
      class: "tw-office",
      "aria-hidden": "true",
    });
    const scene = TeamWorldScene.create(canvas, { reduceMotion: this.#stillness.matches });
    // Without a scene the loop still runs. The camera is then worked out in `#drawOffice`, and
    // figures, balloons and cards appear without the office behind them.
    if (!scene) return;
    this.#canvas?.remove();
    this.#canvas = canvas;
    this.#scene = scene;
    this.#stage.prepend(canvas);
    canvas.addEventListener("webglcontextlost", () => {
      // A canvas that has already been replaced may still report its loss. That must not throw
      // away the current scene.
      if (this.#scene !== scene) return;
      this.#scene = null;
      this.#createLater();
    });
  }

  /** Waking the computer can reset the GPU while the office is on screen. */
  #createLater(): void {
    setTimeout(() => {
      // Checked when the timer fires, since the page may have been hidden or got a scene
      // meanwhile. Each try counts, whether or not it succeeds, so there are at most three until
      // the page is next shown.
      if (this.#scene || !this.#isShown() || this.#scenesLost >= MAX_SCENES_LOST) return;
      this.#scenesLost += 1;
      this.#createScene();
      // A new scene has not been given the stage's size yet.
      if (this.#scene) this.#fit();
      else this.#createLater();
    }, SCENE_WAIT_MS);
  }

  #isShown(): boolean {
    return this.#isActive && !this.#host.ownerDocument.hidden;
  }

  #fit(): void {
    const { clientWidth: w, clientHeight: h } = this.#stage;
    // A stage that is not laid out measures zero. The last good size is kept, because a height of
    // zero would spoil the camera's proportions.
    if (w === 0 || h === 0) return;
    this.#size = { w, h };
    this.#ratio = devicePixelRatio;
    this.#scene?.resize(w, h, this.#ratio);
    this.#measureCards();
  }

  /** The browser reports a new size after the frame's callbacks. Until it is drawn again, the office is black. */
  #refit(): void {
    const { w, h } = this.#size;
    this.#fit();
    const isSame = this.#size.w === w && this.#size.h === h;
    // Uses the time of the last frame, so the extra drawing does not run ahead of the loop's
    // clock.
    if (!isSame && this.#lastFrame !== null) this.#drawOffice(this.#lastFrame, hourOf(this.#now()));
  }

  /** Only when one of them has changed its size: a measurement forces a layout. */
  #measureCards(): void {
    // Balloons are placed from the stage's corner, so the boxes must be too. A card at x 900 in a
    // window where the stage starts at 300 is noted at 600.
    const { x, y } = this.#stage.getBoundingClientRect();
    this.#taken = [this.#title, this.#tasks.element].map((element) => {
      const box = element.getBoundingClientRect();
      return { x: box.x - x, y: box.y - y, w: box.width, h: box.height };
    });
  }

  readonly #frame = (at: number): void => {
    // Frame times are in milliseconds and steps in seconds: frames 16 ms apart give 0.016.
    const dt =
      this.#lastFrame === null ? FIRST_STEP_S : Math.min(MAX_STEP_S, (at - this.#lastFrame) / 1000);
    this.#firstFrame ??= at;
    this.#lastFrame = at;
    const now = this.#now();
    const hour = hourOf(now);
    const reduceMotion = this.#stillness.matches;
    // The order matters: the camera and the sim move first, then the office is drawn, and what
    // stands on it follows with the view that this drawing left behind.
    this.#camera.stepGlide(reduceMotion);
    for (const event of this.sim.step(dt, { hour, reduceMotion })) this.#celebrate(event);
    this.#host.classList.toggle("is-night", dayLight(hour).night > 0.5);
    if (devicePixelRatio !== this.#ratio) this.#fit(); // the window was moved to another display
    this.#drawOffice(at, hour);
    const isIn3d = this.#figures3d.frame({
      viewProj: this.#view.viewProj,
      width: this.#size.w,
      height: this.#size.h,
      yaw: this.#camera.yaw,
      dt,
    });
    this.#host.classList.toggle("is-3d", isIn3d);
    this.#standFigures(isIn3d);
    if (at - this.#cardsPainted >= CARDS_MS) {
      this.#cardsPainted = at;
      this.#paintCards(now);
    }
    this.#request = requestAnimationFrame(this.#frame);
  };

  #drawOffice(at: number, hour: number): void {
    const { yaw, zoom, pan } = this.#camera;
    const { w, h } = this.#size;
    const dark = this.#darkness.matches;
    // The text joins everything outside the sim that changes the picture, such as camera, size and
    // theme. If no drawing is due, `#view` and `#drawnAt` stay those of the picture on screen.
    if (!this.#pace.isDue(at, [yaw, zoom, ...pan, w, h, this.#ratio, dark].join())) return;
    const time = (at - (this.#firstFrame ?? at)) / 1000;
    // Counted from the last drawing, not the last frame. Drawings at 2.00 s and 2.05 s give 0.05,
    // even if frames between them were skipped.
    const dt = Math.min(MAX_STEP_S, time - this.#drawnAt);
    this.#drawnAt = time;
    const frame = { time, dt, hour, yaw, zoom, pan, dark, ...this.#screens() };
    this.#view = this.#scene?.render(frame) ?? cameraMatrices(yaw, zoom, w / h, pan);
  }

  #celebrate({ type, moxel: id, x, z, skin, task }: SimEvent): void {
    const moxel = this.sim.moxels().find((it) => it.id === id);
    const [kind, height] =
      type === "mail" ? (["mail", 1.25] as const) : (["confetti", 1.3] as const);
    // The burst starts above the Moxel's own floor height, or above zero if the Moxel is not
    // found.
    if (!this.#pace.isResting) this.#scene?.burst(kind, x, (moxel?.y ?? 0) + height, z, skin);
    const title = this.sim.task(task)?.title;
    // Mail is not announced. The live region passes a finished task on to screen readers, which
    // can't tell it from the confetti.
    if (type === "celebrate" && moxel && title)
      this.#live.textContent = `${moxel.name} finished “${title}”.`;
  }

  /** What the desks' monitors and the games show. */
  #screens(): Pick<Frame, "desks" | "playing"> {
    const desks = new Map<string, { progress: number | null; skin: MoxelId }>();
    const players = new Set<string>();
    for (const moxel of this.sim.moxels()) {
      // A Moxel on its way has not reached its spot, so that spot's screen stays as it is without
      // a player.
      if (moxel.spot === null || moxel.path.length > 0) continue;
      if (moxel.act === "gaming" || moxel.act === "arcade") players.add(moxel.spot);
      const said = this.#saidBy(moxel);
      if (said) desks.set(moxel.spot, { progress: said.progress, skin: moxel.skin });
    }
    // Both gaming places share one television, so a single player is enough to turn it on.
    const tv = players.has("gaming-1") || players.has("gaming-2");
    return { desks, playing: { tv, arcade: players.has("arcade") } };
  }

  #saidBy(moxel: HqMoxel): { title: string; meta: string; progress: number | null } | null {
    const task = this.sim.task(moxel.task);
    if (!task) return null;
    // Asked before the status, because a Moxel that celebrates is no longer in work mode and would
    // be turned away below.
    if (moxel.mode === "celebrate" && task.cheer)
      return { title: "Done!", meta: task.title, progress: 1 };
    if (moxel.mode !== "work" || task.status !== "working") return null;
    const progress = this.sim.progressOf(task);
    return { title: task.title, meta: progressWords(task, progress), progress };
  }

  /** In 3D, the 2D figures only keep the places of the balloons. */
  #standFigures(isIn3d: boolean): void {
    const { viewProj } = this.#view;
    const { w: width, h: height } = this.#size;
    // layoutSays returns its places by the very Say objects it was given, so these are kept and
    // used again for the lookup below.
    const says = new Map<Balloon, Say>();
    for (const moxel of this.sim.moxels()) {
      const parts = this.#figures.get(moxel.id);
      if (!parts) continue;
      const { figure, balloon } = parts;
      // Needed in 3D as well: it returns the feet and the crown from which the balloon's tail is
      // worked out.
      const standing = figure.place(moxel, { viewProj, width, height }, this.sim.moxels());
      if (isIn3d) figure.pause();
      else figure.show(moxel.act);
      const words = this.#saidBy(moxel);
      // `say` shows the balloon before measuring it, and the layout needs the sizes of all that
      // speak. That is why placing waits for a second loop.
      if (words) says.set(balloon, { size: balloon.say(words), ...tailOf(standing) });
      else balloon.hide();
    }
    if (says.size === 0) return;
    const places = layoutSays([...says.values()], this.#size, this.#taken);
    for (const [balloon, say] of says) {
      const place = places.get(say);
      if (place) balloon.place(place, say.feetY);
    }
  }

  #paintCards(now: Date): void {
    // The empty list stands for the reader's own locale, which decides between 12 and 24 hours.
    const time = now.toLocaleTimeString([], { hour: "numeric", minute: "2-digit" });
    this.#title.textContent = `${partOfDay(hourOf(now))} at HQ · ${time}`;
    this.#tasks.paint(this.sim);
    this.#team.paint(this.sim);
  }
}

/** Places a balloon's tail beside the Moxel's head. */
function tailOf({ feet, crown, width }: Standing): Omit<Say, "size"> {
  // With feet at x 400 and a width of 162, the tail points to about x 429, 8 pixels above the
  // crown.
  return { tail: { x: feet.x + 0.18 * width, y: crown.y - 8 }, feetY: feet.y };
}

/**
 * Local time as a fraction of hours: 18:30:00 gives 18.5. The result is at least 0 and below 24.
 */
function hourOf(time: Date): number {
  return time.getHours() + time.getMinutes() / 60 + time.getSeconds() / 3600;
}
