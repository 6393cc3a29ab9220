/**
 * NAME     avatar: a flat shape that morphs between five presets
 * PURPOSE  A simple stand-in for Moxel's drawing, small enough to move about a sketch.
 * SCOPE    Exports the class Moxel, for the sketch pane. The page must load avatar.css.
 */
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { sleep } from "#page/lib/dom/sleep.ts";

export interface AvatarOptions {
  size?: number;
  bouncing?: boolean;
  /** "calm", "excited", "thinking" or "confused". Any other text moves like "calm". */
  mood?: string;
}

export const MOXEL_COLOR = "#2a9d8f";

const FILLED = { fill: MOXEL_COLOR };
const STROKED = { fill: "none", stroke: MOXEL_COLOR, "stroke-linejoin": "round" };

const PRESETS = new Map<string, { label: string; shape: Record<string, string> }>([
  ["idle", { label: "Moxel at rest", shape: { ...FILLED, d: circle(15, 1) } }],
  [
    "arrow",
    {
      label: "Moxel pointing",
      shape: { ...FILLED, d: "M -18 -8 L 6 -8 L 6 -14 L 20 0 L 6 14 L 6 8 L -18 8 Z" },
    },
  ],
  [
    "ring",
    {
      label: "Moxel circling",
      shape: { ...FILLED, "fill-rule": "evenodd", d: `${circle(22, 1)} ${circle(15, 0)}` },
    },
  ],
  [
    "check",
    {
      label: "Moxel approving",
      shape: { ...STROKED, "stroke-width": "6", d: "M -14 0 L -4 10 L 14 -10" },
    },
  ],
  [
    "question",
    {
      label: "Moxel asking",
      shape: {
        ...STROKED,
        "stroke-width": "5",
        "stroke-linecap": "round",
        d: "M -6 -12 Q -6 -18 0 -18 Q 8 -18 8 -10 Q 8 -4 0 -2 L 0 6 M 0 12 L 0 14",
      },
    },
  ],
]);

export const MoxelShapes: readonly string[] = [...PRESETS.keys()];

export class Moxel {
  readonly el: HTMLElement;
  readonly #body = makeSvg(document, "path", { class: "moxel-body" });

  constructor({ size, bouncing = true, mood = "calm" }: AvatarOptions = {}) {
    const frame = { class: "moxel-svg", viewBox: "-40 -40 80 80", "aria-hidden": "true" };
    const drawing = makeSvg(document, "svg", frame, this.#body);
    this.el = make(document, "div", { class: "moxel-avatar", role: "img" }, drawing);
    this.el.style.setProperty("--moxel-size", `${size || 72}px`);
    this.setMood(mood);
    if (!bouncing) this.setBouncing(false);
    this.morph("idle");
  }

  /** Without an angle, only "idle" resets the turn. An unknown name does nothing. */
  morph(name: string, { angle = name === "idle" ? 0 : undefined }: { angle?: number } = {}): void {
    const preset = PRESETS.get(name);
    if (!preset) return;
    for (const old of this.#body.getAttributeNames())
      if (old !== "class" && !(old in preset.shape)) this.#body.removeAttribute(old);
    for (const [attribute, value] of Object.entries(preset.shape))
      this.#body.setAttribute(attribute, value);
    if (angle !== undefined) this.el.style.setProperty("--moxel-rotate", `${angle}deg`);
    this.el.dataset["state"] = name;
    this.el.setAttribute("aria-label", preset.label);
  }

  setMood(mood: string): void {
    this.el.dataset["mood"] = mood;
  }

  setBouncing(isOn: boolean): void {
    this.el.dataset["bouncing"] = String(isOn);
  }

  /** For scripting a sequence of morphs. */
  wait(ms: number): Promise<void> {
    return sleep(ms);
  }

  destroy(): void {
    this.el.remove();
  }
}

function circle(r: number, sweep: 0 | 1): string {
  const arc = `A ${r} ${r} 0 1 ${sweep}`;
  return `M ${-r} 0 ${arc} ${r} 0 ${arc} ${-r} 0 Z`;
}
