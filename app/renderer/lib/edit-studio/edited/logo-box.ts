/**
 * NAME     logo-box: where the brand logo stands in the movie
 * PURPOSE  The player and the plan's card place it as the export does.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { isRecord } from "#page/lib/common/records.ts";
import { logoBox } from "#page/lib/render-engine/graphics/layout.ts";
import { isAboveZero } from "./ruler.ts";
import type { Logo, LogoCorner } from "./types.ts";

const LOGO_CORNERS: readonly LogoCorner[] = [
  "top-left",
  "top-right",
  "bottom-left",
  "bottom-right",
];
/** In shares of the frame's width. */
const LOGO_SIZES: ReadonlyMap<unknown, number> = new Map([
  ["small", 0.12],
  ["medium", 0.18],
  ["large", 0.25],
]);

/** Returns the box in per cent of the frame. A picture of unknown size counts as a square. */
export function logoBoxOf(output: unknown, picture: unknown, logo: unknown): Box | null {
  const { width, height } = isRecord(output) ? output : {};
  if (!isAboveZero(width) || !isAboveZero(height) || !isRecord(logo)) return null;
  const corner = LOGO_CORNERS.find((it) => it === logo["corner"]);
  const widthPct = isAboveZero(logo["width_pct"])
    ? logo["width_pct"]
    : ((LOGO_SIZES.get(logo["size"]) ?? 0) * width * 100) / Math.min(width, height);
  if (!corner || !widthPct) return null;

  const { width: w, height: h } = isRecord(picture) ? picture : {};
  const [pictureWidth, pictureHeight] = isAboveZero(w) && isAboveZero(h) ? [w, h] : [1, 1];
  const box = logoBox({ corner, widthPct }, pictureWidth, pictureHeight, width, height);
  return {
    x: percent(box.x / width),
    y: percent(box.y / height),
    w: percent(box.w / width),
    h: percent(box.h / height),
  };
}

/** Returns null for a logo that the export would refuse. */
export function logoOf(spec: Record<string, unknown>, picture: unknown): Logo | null {
  const { logo, output, media } = spec;
  if (!isRecord(logo) || !Array.isArray(media)) return null;
  const { media: id, width_pct, opacity } = logo;
  const isPicture = media.some((it) => isRecord(it) && it["id"] === id && it["kind"] === "image");
  if (typeof id !== "string" || !isPicture) return null;
  if (!isAboveZero(width_pct) || width_pct > 100) return null;
  if (!isAboveZero(opacity) || opacity < 0.2 || opacity > 1) return null;
  const corner = LOGO_CORNERS.find((it) => it === logo["corner"]);
  const box = logoBoxOf(output, picture, { corner, width_pct });
  return corner && box ? { corner, width_pct, opacity, box } : null;
}

const percent = (share: number): number => Math.round(share * 1_000_000) / 10_000;
