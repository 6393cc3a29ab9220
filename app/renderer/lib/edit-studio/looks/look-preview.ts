/**
 * NAME     look-preview: a caption look as the preview card and the gallery's tiles draw it
 * PURPOSE  The user sees a look, with their own changes to it, as the file will carry it.
 * SCOPE    EditStudioLookPreview
 */
import { WEIGHTS } from "#page/lib/render-engine/graphics/fonts.ts";
import { safeAreaOf } from "#page/lib/render-engine/graphics/layout.ts";
import {
  type MotionKeys,
  MOTIONS as MOTION_KEYS,
} from "#page/lib/render-engine/graphics/timing.ts";
import { type CaptionStyle, resolveStyle } from "./caption-styles.ts";

const REGULAR = 400;

/** In shares of the frame's height, from the safe area's edge to the block. */
export const INSET = { top: 0.03, lower: 0.08, bottom: 0.03 } as const;

export interface Place {
  edge: "top" | "middle" | "bottom";
  /** How far the block's edge is from that edge of the frame, in per cent of its height. */
  pct: number;
}

export interface LookKeyframe {
  offset: number;
  transform?: string;
  opacity?: number;
}

export interface LookPreview {
  label: "Preview";
  name: string;
  /** The user's changes that the look doesn't take. */
  ignored: string[];
  text: {
    family: string;
    weight: number;
    /** Per cent of the frame's height. */
    sizePct: number;
    color: string | null;
    uppercase: boolean;
    align: "center";
  };
  /** `em`: its width in type sizes. */
  outline: { color: string; em: number } | null;
  box: string | null;
  /** As CSS writes a text's shadow. */
  shadow: string | null;
  place: Place;
  /** The word being said. */
  hot: { color?: string | null; box?: string } | null;
  /** `out`: it also leaves that way. */
  motion: { name: string; ms: number; out: boolean; keys: LookKeyframe[] } | null;
  wordAnimation: CaptionStyle["animate"];
}

export interface PreviewOptions {
  /** The frame that the edit is made in. */
  frame?: { width?: number | null; height?: number | null } | undefined;
  reduceMotion?: boolean | undefined;
  /** The fonts that this computer lacks, each with the one drawn instead. */
  fontStandIns?: Readonly<Record<string, string>> | undefined;
}

function previewOf(
  name: string,
  overrides: object = {},
  options: PreviewOptions = {},
): LookPreview {
  const { style, ignored } = resolveStyle(name, overrides);
  const { frame, reduceMotion = false, fontStandIns = {} } = options;
  const standIn = Object.hasOwn(fontStandIns, style.font) ? fontStandIns[style.font] : null;
  const family = (standIn || style.font).replaceAll(/["\\]/g, "");
  const motion = style.motion && !reduceMotion ? MOTION_KEYS[style.motion] : null;
  return {
    label: "Preview",
    name: style.name,
    ignored,
    text: {
      family: `"${family}", system-ui, sans-serif`,
      weight: WEIGHTS.get(style.face.toLowerCase()) ?? REGULAR,
      sizePct: style.sizePct,
      color: style.color,
      uppercase: style.uppercase,
      align: "center",
    },
    outline:
      style.stroke && style.strokePct > 0
        ? { color: style.stroke, em: rounded(style.strokePct / 10) }
        : null,
    box: style.background,
    shadow: shadowOf(style),
    place: placeOf(style.position, frame?.width || 1920, frame?.height || 1080),
    hot: hotOf(style),
    motion: motion && {
      name: style.motion ?? "",
      ms: Math.round(motion.seconds * 1000),
      out: motion.leaves ?? false,
      keys: cssKeyframes(motion),
    },
    wordAnimation: reduceMotion ? null : style.animate,
  };
}

function shadowOf({ glow, shadow }: CaptionStyle): string | null {
  if (glow) return `0 0 0.35em ${glow}`;
  return shadow && `0.04em 0.04em 0.12em ${shadow}`;
}

function hotOf({ highlight, hotBox, color }: CaptionStyle): LookPreview["hot"] {
  if (!highlight) return null;
  return hotBox ? { box: highlight, color } : { color: highlight };
}

export function placeOf(position: CaptionStyle["position"], width: number, height: number): Place {
  if (position === "middle") return { edge: "middle", pct: 50 };
  const edge = position === "top" ? "top" : "bottom";
  const margin = safeAreaOf(width, height)[edge];
  return { edge, pct: rounded((margin + INSET[position]) * 100) };
}

/** Keys at the same share become one keyframe. */
function cssKeyframes({ scale = [], rise = 0, opacity = [] }: MotionKeys): LookKeyframe[] {
  const frames = new Map<number, LookKeyframe>();
  const add = (offset: number, styles: Omit<LookKeyframe, "offset">) =>
    frames.set(offset, { ...frames.get(offset), ...styles, offset });
  for (const [share, value] of scale) add(share, { transform: `scale(${value})` });
  if (rise > 0) {
    add(0, { transform: `translateY(${rise}%)` });
    add(1, { transform: "translateY(0%)" });
  }
  for (const [share, value] of opacity) add(share, { opacity: value });
  return [...frames.values()].toSorted((a, b) => a.offset - b.offset);
}

const rounded = (value: number): number => Math.round(value * 1000) / 1000;

export const EditStudioLookPreview = Object.freeze({ previewOf, cssKeyframes, WEIGHTS });
