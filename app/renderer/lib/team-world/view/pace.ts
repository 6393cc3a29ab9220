/**
 * NAME     pace: how often the office behind the Moxels is drawn
 * PURPOSE  Without a GPU one picture takes a good part of a second. The Moxels move over the last one meanwhile.
 * SCOPE    Pace
 */
/** A frame that took longer than this was slow. Two in a row are no accident. */
const SLOW_MS = 60;
/** How long the next picture waits, in lengths of the slow frame. */
const REST = 6;
const MAX_REST_MS = 3000;

export class Pace {
  #last: number | null = null;
  #wasSlow = false;
  #restUntil = 0;
  #view = "";

  /** True while some frames are left out. What flies would hang in the air. */
  get isResting(): boolean {
    return this.#restUntil > (this.#last ?? 0);
  }

  /** `view` names what the camera shows. A new one is drawn at once. */
  isDue(at: number, view: string): boolean {
    const took = this.#last === null ? 0 : at - this.#last;
    const isSlow = took > SLOW_MS;
    if (isSlow && this.#wasSlow) this.#restUntil = at + Math.min(MAX_REST_MS, took * REST);
    this.#last = at;
    this.#wasSlow = isSlow;
    const isDue = at >= this.#restUntil || view !== this.#view;
    this.#view = view;
    return isDue;
  }

  /** The next frame follows a break, and is drawn. */
  restart(): void {
    this.#last = null;
    this.#wasSlow = false;
    this.#restUntil = 0;
  }
}
