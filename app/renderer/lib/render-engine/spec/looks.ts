/**
 * NAME     looks: reads the looks of captions and titles
 * NOTES    The order in which fields are read decides which fault a spec with several reports.
 */
import type { Node } from "./node.ts";
import type { CaptionLook, Colour, Stroke, TitleStyle } from "./types.ts";

export const EDGES = ["bottom", "top", "middle"] as const;
export const ANIMATIONS = ["highlight", "fill", "scale", "fade"] as const;
export const MOTIONS = ["pop", "bounce", "rise", "fade"] as const;
const ALIGNS = ["center", "left"] as const;

/**
 * Counted in characters, not in UTF-16 units.
 */
const MAX_FONT = 64;
/**
 * Stands in when `safe` is absent or null, or has no `side`. A `side` of null is refused.
 */
const SAFE_SIDE = 0.05;
const LINE_HEIGHT = 1.3;

/**
 * Unknown and missing keys are refused first, then the values are read in the order written here.
 * A fault in the keys of `place` or `safe` is thus reported before a bad font. Fields read with
 * `given` refuse null, as `uppercase` does. Those read with `maybe` take null as absent, as
 * `motion` does.
 */
export function readLook(node: Node): CaptionLook {
  const { at, given, maybe } = node.object(
    ["font", "face", "size_pct", "color", "place"],
    [
      "stroke",
      "box",
      "shadow",
      "glow",
      "uppercase",
      "safe",
      "highlight",
      "animate",
      "motion",
      "lines",
      "typed",
      "hot_box",
      "line_height",
    ],
  );
  // A caption hangs from an edge of the frame by a percentage, while a title stands at a point
  // given in fractions.
  const place = at("place").object(["edge", "pct"]);
  const safe = maybe("safe")?.object([], ["side"]);
  return {
    safeSide: safe?.given("side")?.number(0, 0.4) ?? SAFE_SIDE,
    font: at("font").string(MAX_FONT),
    face: at("face").string(MAX_FONT),
    sizePct: at("size_pct").number(1, 30),
    color: at("color").colour(),
    stroke: strokeOf(maybe("stroke")),
    box: colourOf(maybe("box")),
    shadow: colourOf(maybe("shadow")),
    glow: colourOf(maybe("glow")),
    uppercase: given("uppercase")?.bool() ?? false,
    place: { edge: place.at("edge").enumeration(EDGES), pct: place.at("pct").number(0, 100) },
    highlight: colourOf(maybe("highlight")),
    animate: maybe("animate")?.enumeration(ANIMATIONS) ?? null,
    motion: maybe("motion")?.enumeration(MOTIONS) ?? null,
    lines: given("lines")?.int(1, 3) ?? 1,
    typed: given("typed")?.bool() ?? false,
    hotBox: given("hot_box")?.bool() ?? false,
    lineHeight: maybe("line_height")?.number(0.8, 3) ?? LINE_HEIGHT,
  };
}

/**
 * Shares its limits with `readLook`, but keys that belong to captions alone, such as `animate` or
 * `box`, are refused here as unknown.
 */
export function readTitleStyle(node: Node): TitleStyle {
  const { at, given, maybe } = node.object(
    ["font", "face", "size_pct", "color", "place"],
    ["plate", "align", "stroke", "shadow", "motion", "sub_size_pct", "line_height"],
  );
  // `align` falls back to the centre when absent. `subSizePct` has no default and stays null, so
  // whoever uses the style has to handle that.
  return {
    font: at("font").string(MAX_FONT),
    face: at("face").string(MAX_FONT),
    sizePct: at("size_pct").number(1, 30),
    color: at("color").colour(),
    plate: colourOf(maybe("plate")),
    place: at("place").frac(),
    align: given("align")?.enumeration(ALIGNS) ?? "center",
    stroke: strokeOf(maybe("stroke")),
    shadow: colourOf(maybe("shadow")),
    motion: maybe("motion")?.enumeration(MOTIONS) ?? null,
    subSizePct: maybe("sub_size_pct")?.number(1, 30) ?? null,
    lineHeight: maybe("line_height")?.number(0.8, 3) ?? LINE_HEIGHT,
  };
}

/**
 * Null means that no colour was given. A colour without an alpha part comes back opaque.
 */
const colourOf = (node: Node | null): Colour | null => node?.colour() ?? null;

/**
 * The stroke as a whole is optional, but once given it needs both its colour and its width. A
 * width of 0 is accepted.
 */
function strokeOf(node: Node | null): Stroke | null {
  if (!node) return null;
  const { at } = node.object(["color", "pct"]);
  return { color: at("color").colour(), pct: at("pct").number(0, 10) };
}
