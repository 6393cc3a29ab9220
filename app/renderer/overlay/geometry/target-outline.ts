/**
 * NAME     target-outline: the mark on an element of the screen
 * PURPOSE  A mark fits its control closely, and a window-sized element is never ringed.
 * SCOPE    targetOutlineBeat
 */
import type { Box, Size } from "#page/lib/common/geometry.ts";
import { markFor } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { workArea } from "../coordinates.ts";
import type { InkBeat } from "../scene/layer.ts";

/** As a fraction of the screen. Anything larger is a window, not a control. */
const LARGEST_SHARE = 0.35;

export interface Outlined {
  bounds: Box;
  key?: string;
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
  intent?: string;
  /** The mark asked for by name. */
  kind?: string;
}

/** Null for what is not on the screen, or covers too much of it. */
export function targetOutlineBeat(entry: Outlined, options: OutlineOptions): InkBeat | null {
  const { label, token, edge, ...context } = options;
  const { viewBox, k } = context;
  const { bounds, key, role } = entry;
  const x = Math.max(0, bounds.x);
  const y = Math.max(0, bounds.y);
  const w = Math.min(viewBox.w, bounds.x + bounds.w) - x;
  const h = Math.min(viewBox.h, bounds.y + bounds.h) - y;
  if (!(w > 0 && h > 0) || w * h > LARGEST_SHARE * viewBox.w * viewBox.h) return null;
  return markFor(
    {
      box: { x, y, w, h },
      label: label || entry.label || "",
      ...(role ? { role } : {}),
      ...(key ? { key } : {}),
      ...(token ? { token } : {}),
      ...(edge ? { edge } : {}),
    },
    {
      ...context,
      color: "coral",
      clipped: w < bounds.w - 0.5 || h < bounds.h - 0.5,
      menuBar: workArea().top * k,
    },
  );
}
