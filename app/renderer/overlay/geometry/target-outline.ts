/**
 * NAME     target-outline: the mark on an element of the screen
 * PURPOSE  a mark hugs the control it is about, and nothing the size of a window is ever ringed
 * SCOPE    targetOutlineBeat
 * NOTES    every kind asked for is drawn as its simplest form: a soft loop, a line beneath, or an arrow
 */
import type { Box } from "#bridge/types/overlay.ts";
import type { Size } from "../coordinates.ts";
import type { InkBeat } from "../scene/layer.ts";

/** Of the screen: a larger thing is a window, not a control. */
const LARGEST_SHARE = 0.35;

export interface Outlined {
  bounds: Box;
  role?: string;
  label?: string;
}
export interface OutlineOptions {
  label: string;
  viewBox: Size;
  k: number;
  token?: string;
  edge?: string;
  step?: number;
  /** The mark asked for by name. */
  kind?: string;
}

export function targetOutlineBeat(entry: Outlined, options: OutlineOptions): InkBeat | null {
  const { viewBox, k, kind, token, edge, step } = options;
  const x = Math.max(0, entry.bounds.x);
  const y = Math.max(0, entry.bounds.y);
  const w = Math.min(viewBox.w, entry.bounds.x + entry.bounds.w) - x;
  const h = Math.min(viewBox.h, entry.bounds.y + entry.bounds.h) - y;
  if (!(w > 0 && h > 0) || w * h > LARGEST_SHARE * viewBox.w * viewBox.h) return null;
  return {
    kind: "shape",
    ...formOf({ x, y, w, h }, k, kind),
    label: options.label || entry.label || "",
    color: "coral",
    crisp: true,
    box: { x, y, w, h },
    center: { x: x + w / 2, y: y + h / 2 },
    __grounded: true,
    ...(token ? { __token: token } : {}),
    ...(edge ? { __edge: edge } : {}),
    ...(step === undefined ? {} : { __step: step }),
  };
}

function formOf(
  { x, y, w, h }: Box,
  k: number,
  kind: string | undefined,
): Pick<InkBeat, "shape" | "coords" | "rx" | "mark"> {
  if (kind === "underline") {
    const below = y + h + 3 * k;
    return {
      shape: "path",
      mark: kind,
      coords: [
        [x, below],
        [x + w, below],
      ],
    };
  }
  if (kind === "arrow") {
    const [tail, tip] = [y + h + 52 * k, y + h + 6 * k];
    return {
      shape: "arrow",
      mark: kind,
      coords: [
        [x + w / 2 - 12 * k, tail],
        [x + w / 2, tip],
      ],
    };
  }
  const air = (Math.min(w, h) < 16 * k ? 5 : 7) * k;
  const isRing = kind === "ring" && Math.max(w, h) < 1.6 * Math.min(w, h);
  return {
    shape: "rect",
    mark: kind ?? "box",
    rx: isRing ? Math.max(w, h) : (w > 1.6 * h ? 22 : 12) * k,
    coords: [
      [x - air, y - air],
      [x + w + air, y + h + air],
    ],
  };
}
