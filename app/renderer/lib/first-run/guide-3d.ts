/**
 * NAME     guide-3d: the setup guide's character in 3D
 * PURPOSE  Moxel waves hello, points at the control that matters, and hops when something worked.
 * SCOPE    Exports FirstRunGuide3D. The guide moves the figure about, and draws it in 2D after any failure.
 */
import { attempt } from "../common/attempt.ts";
import { createLog } from "../common/log.ts";
import type { Size } from "../common/geometry.ts";
import { loadMoxel3d, type Moxel3d } from "../moxel3d/load.ts";
import { MoxelLook, releaseContext } from "../moxel3d/look.ts";
import { feetIn, unitPx } from "../moxel3d/resident3d/placing.ts";
import { Moxel3DStills, type Stills } from "../moxel3d-stills/index.ts";
import type { Beat, Body3d, Body3dRequest } from "./guide/figure.ts";
import { FIG } from "./guide/place.ts";

const log = createLog("first-run-guide");
const WARM_MS = 1500;
/** Into the pointing clip, when the arm is fully out. */
const POINTING_MS = 1500;

interface Queued {
  gesture: "wave" | "point-l";
  at: number;
  /** Dropped if Moxel Life is off by then. */
  needsLife?: boolean;
  /** Starts only once no other gesture is playing. */
  waits?: boolean;
}

/**
 * Resolves to null, and doesn't reject, when 3D isn't wanted, can't be loaded or fails while
 * warming up. An error is also noted in the stills, which then refuse later requests.
 */
async function attach(
  request: Body3dRequest,
  {
    stills = Moxel3DStills,
    load = loadMoxel3d,
  }: { stills?: Stills; load?: typeof loadMoxel3d } = {},
): Promise<Body3d | null> {
  if (!stills.wants3d(request.look())) return null;
  let guide: Guide3d | null = null;
  try {
    const library = await load();
    // 3D can have failed elsewhere on the page while the library was loading.
    if (stills.failed() !== null) return null;
    guide = new Guide3d(library, request, stills);
    await guide.warm();
    // The context can be lost during the warm-up. The guide has then ended itself and mustn't be
    // handed out.
    return guide.hasEnded() ? null : guide;
  } catch (error) {
    guide?.stop();
    stills.fail(error instanceof Error ? error.message : "load");
    return null;
  }
}

/**
 * A beat fills the queue and asks for a frame. Each frame starts the gesture that is due, steps
 * the mind and draws, and asks for the next one while something moves or waits. At rest no frame
 * is pending. Reduced motion replaces all this with one still picture.
 */
class Guide3d implements Body3d {
  readonly #library: Moxel3d;
  readonly #request: Body3dRequest;
  readonly #stills: Stills;
  readonly #canvas = document.createElement("canvas");
  readonly #body: ReturnType<Moxel3d["Moxel3DBody"]["create"]>;
  readonly #mind: ReturnType<Moxel3d["Moxel3DMind"]["create"]>;
  readonly #budget = MoxelLook.createBudget();
  /**
   * Both the mark that the guide has ended and the signal that takes its listener off the canvas.
   */
  readonly #ended = new AbortController();
  #queue: Queued[] = [];
  #frame: number | null = null;
  /**
   * 0 while the loop rests, so that the pause before the next beat isn't measured as one very slow
   * frame.
   */
  #lastFrame = 0;
  /** The picture for reduced motion is shown. A resized window asks for it again and again. */
  #isStill = false;

  constructor(library: Moxel3d, request: Body3dRequest, stills: Stills) {
    this.#library = library;
    this.#request = request;
    this.#stills = stills;
    const { T, Moxel3DBody } = library;
    const dims: Size = FIG;
    this.#body = Moxel3DBody.create(T, this.#canvas, {
      ppu: unitPx(dims.w),
      skin: request.skin,
      reduce: request.reduceMotion,
    });
    this.#mind = this.#createMind(() => performance.now(), false);
    // Shifts the canvas so that its feet fall on the box's feet. With feet at 80 on the canvas and
    // at 50 in the box, left is -30px.
    const [inBox, onCanvas] = [feetIn(dims), this.#body.feet()];
    Object.assign(this.#canvas.style, {
      position: "absolute",
      left: `${inBox.x - onCanvas.x}px`,
      top: `${inBox.y - onCanvas.y}px`,
      pointerEvents: "none",
    });
    this.#canvas.ariaHidden = "true";
    const { signal } = this.#ended;
    this.#canvas.addEventListener("webglcontextlost", () => this.#fail("context lost"), { signal });
  }

  async warm(): Promise<void> {
    // A slow warm-up is waited for no longer than this, and the guide is then used as it is. A
    // failure within that time reaches the catch in attach.
    await Promise.race([this.#body.warm(), new Promise((done) => setTimeout(done, WARM_MS))]);
  }

  hasEnded(): boolean {
    return this.#ended.signal.aborted;
  }

  setSkin(skin: string): void {
    this.#body.setSkin(skin);
    if (this.#request.reduceMotion()) this.#drawPointing();
    else this.#draw();
  }

  mount(element: HTMLElement): void {
    element.replaceChildren(this.#canvas);
    this.#draw();
  }

  /**
   * Called for a new step and also for a mere resize or scroll, which mustn't start the gestures
   * again.
   */
  beat({ shown, firstTime, walked, fresh, cheer }: Beat): void {
    if (!shown || this.hasEnded()) return;
    if (this.#request.reduceMotion()) {
      if (!this.#isStill) this.#standStill();
      return;
    }
    // Otherwise only the window was resized or scrolled.
    if (!firstTime && !fresh) return;
    // Gestures of the step before that haven't begun are dropped. One that is playing goes on.
    this.#queue = [];
    const now = performance.now();
    const greets = firstTime && this.#request.life();
    if (greets) {
      const at = now + (walked ? this.#request.walkMs : 0);
      this.#queue.push({ gesture: "wave", at, needsLife: true });
    } else if (cheer) this.#mind.life.gesture("hop", { noFeel: true });
    // Due at once, but it stands behind the wave and only the head of the queue is looked at.
    // After a wave or a hop it also waits until that has played out.
    this.#queue.push({ gesture: "point-l", at: now, waits: greets || cheer });
    this.#askFrame();
  }

  stop(): void {
    if (this.hasEnded()) return;
    // Comes first: it makes a second call harmless, and the listener is gone before the context is
    // released, so that a loss caused here isn't taken for a failure.
    this.#ended.abort();
    if (this.#frame !== null) cancelAnimationFrame(this.#frame);
    this.#mind.stop();
    const { context } = this.#body;
    attempt(() => this.#body.dispose());
    releaseContext(context);
    this.#canvas.remove();
  }

  #createMind(now: () => number, reduce: boolean) {
    const { Moxel3DMind, Moxel3DClips, Moxel3DPersonalities } = this.#library;
    return Moxel3DMind.create({
      clips: [...Moxel3DClips.move, ...Moxel3DClips.talk, ...Moxel3DClips.feel],
      personality: Moxel3DPersonalities.personalityFor("turquoise"),
      now,
      reduce,
    });
  }

  #askFrame(): void {
    // One frame at most is pending, however many beats ask for it.
    this.#frame ??= requestAnimationFrame(() => this.#onFrame());
  }

  #onFrame(): void {
    this.#frame = null;
    if (this.#request.reduceMotion()) return this.#standStill();
    const started = performance.now();
    const gapMs = this.#lastFrame > 0 ? started - this.#lastFrame : 0;
    let isMoving = true;
    let verdict = null;
    try {
      this.#startDue(started);
      isMoving = this.#mind.step(started);
      this.#draw();
      verdict = this.#budget.note(performance.now() - started, gapMs);
    } catch {
      // One failed frame needn't end the guide. Without a verdict the loop goes on and tries
      // again.
      verdict = this.#budget.error();
    }
    if (verdict) return this.#fail(verdict);
    const goesOn = isMoving || this.#queue.length > 0;
    this.#lastFrame = goesOn ? started : 0;
    if (goesOn) this.#askFrame();
  }

  /** Under reduced motion. It can be reduced while Moxel moves. */
  #standStill(): void {
    this.#queue = [];
    this.#lastFrame = 0;
    try {
      this.#drawPointing();
    } catch (error) {
      this.#fail(error instanceof Error ? error.message : "errors");
    }
  }

  /**
   * Starts one gesture at most in a frame. A wave whose time has come is taken off the queue even
   * if Moxel Life is off by then, so it can't hold up the pointing behind it.
   */
  #startDue(now: number): void {
    const [next] = this.#queue;
    if (!next || now < next.at) return;
    if (next.waits && this.#mind.life.state().gestures.length > 0) return;
    this.#queue.shift();
    const isWanted = !next.needsLife || (this.#request.life() && this.#request.isOn());
    if (isWanted) this.#mind.life.gesture(next.gesture);
  }

  #draw(): void {
    const { pose, symbols } = this.#mind.rig;
    // The pose's own shift is set to zero after the spread, so a clip can't carry the figure away
    // from its place in the box.
    this.#body.draw({ ...pose, "root.x": 0, "root.z": 0 }, symbols, []);
    this.#body.render();
    this.#isStill = false;
  }

  /** Under reduced motion Moxel simply points. */
  #drawPointing(): void {
    // A mind of its own, on a clock that starts at 0, is stepped through 0, 100 and so on to 1500
    // ms within this call. The pose is ready at once, and the guide's own mind isn't touched.
    let now = 0;
    const mind = this.#createMind(() => now, false);
    mind.life.gesture("point-l");
    for (; now <= POINTING_MS; now += 100) mind.step(now);
    this.#body.draw(mind.rig.pose, [], []);
    this.#body.render(0);
    this.#isStill = true;
  }

  #fail(reason: string): void {
    if (this.hasEnded()) return;
    log.info("in 2D:", reason);
    // Noted before onFail is called, so a caller that asks for 3D again from there is already
    // refused. Stopping marks the end, and a second failure returns above.
    this.#stills.fail(reason);
    this.stop();
    this.#request.onFail();
  }
}

export const FirstRunGuide3D = Object.freeze({ attach });
