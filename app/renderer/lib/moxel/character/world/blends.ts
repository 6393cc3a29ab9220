/**
 * NAME     blends: eases Moxel between the rest pose and a state's motion
 * PURPOSE  A change of state never snaps.
 * SCOPE    Exports Blends.
 * NOTES    Each blend holds its last frame until `cancel`, and reads every style before it writes one.
 */
import { RIG_GROUPS } from "../rig.ts";
import type { Scenery } from "./scenery.ts";
import { BLEND, BLEND_EASE } from "./states.ts";

const ENTER_EASE = "cubic-bezier(.3,0,.2,1)";
const POP_EASE = "cubic-bezier(.2,.8,.3,1.15)";

export class Blends {
  readonly #scenery: Scenery;
  #running: Animation[] = [];

  constructor(scenery: Scenery) {
    this.#scenery = scenery;
  }

  get available(): boolean {
    return typeof this.#scenery.drawing.animate === "function";
  }

  cancel(): void {
    for (const blend of this.#running.splice(0)) blend.cancel();
  }

  /** From rest to the first frame of the mounted state. */
  in(reuse: boolean): void {
    for (const { node, transform } of this.#posed(true))
      this.#play(node, { transform: ["none", transform] }, BLEND.enterMs, ENTER_EASE);
    for (const group of reuse ? [] : this.#scenery.held()) {
      const grow = isInHand(group) && { transform: ["scale(0.4)", "none"] };
      this.#play(group, { opacity: [0, 1], ...grow }, BLEND.enterMs, POP_EASE);
    }
  }

  /** From the end of a loop to rest, between two states of the day. */
  exit(): void {
    this.#scenery.box.classList.add("mw-leaving");
    for (const { node, transform } of this.#posed(true))
      this.#play(node, { transform: [transform, "none"] }, BLEND.exitMs, BLEND_EASE.exit);
    for (const node of [...this.#scenery.held(), ...this.#scenery.floaters()])
      this.#play(node, { opacity: [1, 0] }, BLEND.exitMs, "ease-in");
  }

  /** From whatever is on screen, a blend in flight included, to rest. */
  out(ms: number, easing: string, keepProps: boolean): void {
    const parts = this.#posed(false);
    const held = this.#scenery.held().map(readStyle);
    const floaters = this.#scenery.floaters().map(readStyle);
    this.cancel();
    this.#scenery.box.classList.remove("mw-entering");
    this.#scenery.box.classList.add("mw-leaving");
    for (const { node, transform } of parts)
      this.#play(node, { transform: [transform, "none"] }, ms, easing);
    for (const { node, transform, opacity } of held) {
      if (keepProps) {
        if (opacity < 1 || transform !== "none")
          this.#play(node, { opacity: [opacity, 1], transform: [transform, "none"] }, ms, easing);
      } else if (isInHand(node)) {
        this.#play(
          node,
          { opacity: [opacity, 0], transform: [transform, "scale(0.6)"] },
          0.8 * ms,
          "ease-in",
        );
      } else {
        this.#play(node, { opacity: [opacity, 0] }, 0.6 * ms, "ease-in");
      }
    }
    for (const { node, opacity } of floaters)
      this.#play(node, { opacity: [opacity, 0] }, 0.6 * ms, "ease-in");
  }

  /** The moving parts that have a transform. A blink is left to finish. */
  #posed(withProps: boolean) {
    const groups = Object.values(RIG_GROUPS)
      .flat()
      .filter((name) => !name.startsWith("blink"));
    const selectors = [
      ...groups.map((name) => `.moxel-${name}`),
      ...(withProps ? [".mw-part"] : []),
    ];
    return [...this.#scenery.drawing.querySelectorAll(selectors.join())]
      .map(readStyle)
      .filter(({ transform }) => transform !== "none");
  }

  #play(node: Element, frames: PropertyIndexedKeyframes, duration: number, easing: string): void {
    this.#running.push(node.animate(frames, { duration, easing, fill: "both" }));
  }
}

function readStyle(node: Element) {
  const { transform, opacity } = getComputedStyle(node);
  return { node, transform: transform || "none", opacity: opacity === "" ? 1 : Number(opacity) };
}

function isInHand(group: Element): boolean {
  return /^[lr]:/.test(group.getAttribute("data-mount") ?? "");
}
