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
  readonly #onStuck: (isLast: boolean) => void;
  #handle: number | null = null;
  #watch: ReturnType<typeof setTimeout> | undefined;
  #tries = 0;

  /** `onStuck` is called when a frame never came. After the last try, asking again is left to the caller. */
  constructor(onFrame: () => void, onStuck: (isLast: boolean) => void) {
    this.#onFrame = onFrame;
    this.#onStuck = onStuck;
  }

  get isPending(): boolean {
    return this.#handle !== null;
  }

  /** True once frames have failed to come so often that they are no longer asked for again here. */
  get isStuck(): boolean {
    return this.#tries > STUCK_TRIES;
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
    const isRepeated = this.isStuck;
    this.#tries++;
    if (!isRepeated)
      log.info("a frame never came:", this.isStuck ? "left for the next kick" : "asked again");
    this.#onStuck(this.isStuck);
    if (!this.isStuck) this.ask();
  }
}
