/**
 * NAME     frame-loop: asks for display frames, one at a time
 * PURPOSE  A page can swallow a frame, and the character would then stand frozen.
 * SCOPE    Exports FrameLoop, for the resident.
 */
import { createLog } from "../../common/log.ts";

const log = createLog("moxel-3d");

/** A frame that has not come by then is asked for again. */
const STUCK_MS = 2000;
const STUCK_TRIES = 3;

export class FrameLoop {
  readonly #onFrame: () => void;
  readonly #onStuck: () => void;
  #handle: number | null = null;
  #watch: ReturnType<typeof setTimeout> | undefined;
  #tries = 0;

  /** `onStuck` is called when a frame never came, before it is asked for again. */
  constructor(onFrame: () => void, onStuck: () => void) {
    this.#onFrame = onFrame;
    this.#onStuck = onStuck;
  }

  get isPending(): boolean {
    return this.#handle !== null;
  }

  ask(): void {
    if (this.isPending) return;
    this.#handle = requestAnimationFrame(() => {
      this.cancel();
      this.#tries = 0;
      this.#onFrame();
    });
    this.#watch = setTimeout(() => this.#askAgain(), STUCK_MS);
  }

  cancel(): void {
    if (this.#handle !== null) cancelAnimationFrame(this.#handle);
    clearTimeout(this.#watch);
    this.#handle = null;
  }

  #askAgain(): void {
    this.cancel();
    this.#onStuck();
    const isLast = ++this.#tries > STUCK_TRIES;
    log.info("a frame never came:", isLast ? "left for the next kick" : "asked again");
    if (!isLast) this.ask();
  }
}
