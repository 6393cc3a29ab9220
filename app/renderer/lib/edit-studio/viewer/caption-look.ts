/**
 * NAME     caption-look: a made edit's caption look, by the numbers of the exported movie
 */
import { isRecord } from "#page/lib/common/records.ts";
import { WEIGHTS } from "#page/lib/render-engine/graphics/fonts.ts";
import { safeAreaOf } from "#page/lib/render-engine/graphics/layout.ts";
import type { EditLayout } from "../edited/index.ts";
import type { DrawnCaption } from "./caption-node.ts";

const REGULAR = 400;
const LINE_HEIGHT = 1.3;

/** Null for a spec without captions. */
export function captionLook(
  spec: object,
  { shape }: Pick<EditLayout, "shape">,
  standIns: Readonly<Record<string, string>> = {},
): Omit<DrawnCaption, "words"> | null {
  const captions: unknown = Reflect.get(spec, "captions");
  const look = isRecord(captions) ? captions["look"] : null;
  if (!isRecord(look)) return null;
  // A look without a place sits 8 percent from the bottom, while a place without a pct gets 0
  // further down.
  const place = isRecord(look["place"]) ? look["place"] : { pct: 8 };
  const { edge } = place;
  const stroke = isRecord(look["stroke"]) ? look["stroke"] : {};
  const safe = isRecord(look["safe"]) ? look["safe"]["side"] : null;
  const side = numberOr(safe, safeAreaOf(shape.w, shape.h).side);
  const named = textOr(look["font"], "");
  // hasOwn keeps a font named like an inherited property, such as "constructor", from finding
  // something that isn't a font.
  const font = (Object.hasOwn(standIns, named) && standIns[named]) || named;
  const highlight = textOr(look["highlight"], "");
  const glow = textOr(look["glow"], "");
  const shadow = textOr(look["shadow"], "");
  // With hot_box the highlight is drawn as a box behind the lit word, and the box behind the whole
  // line is left out.
  const isBoxed = look["hot_box"] === true;
  // Quotes and backslashes are taken out of the font's name because it goes into a quoted CSS
  // string. The side is a share of the frame and becomes a percentage with one decimal, so 0.056
  // gives 5.6. A glow takes the place of a shadow.
  return {
    look: "made",
    label: "Caption",
    edge: edge === "top" || edge === "middle" ? edge : "bottom",
    pct: numberOr(place["pct"], 0),
    side: Math.round(side * 1000) / 10,
    font: {
      family: font ? `'${font.replaceAll(/['\\]/g, "")}', system-ui, sans-serif` : null,
      weight: WEIGHTS.get(textOr(look["face"], "").toLowerCase()) ?? REGULAR,
      sizePct: numberOr(look["size_pct"], 5),
      color: textOr(look["color"], "#FFFFFF"),
    },
    outline: stroke["color"]
      ? { color: textOr(stroke["color"], ""), em: numberOr(stroke["pct"], 0) / 10 }
      : null,
    box: isBoxed ? null : textOr(look["box"], "") || null,
    shadow: glow ? `0 0 0.35em ${glow}` : shadow && `0.04em 0.04em 0.12em ${shadow}`,
    hot: highlight ? (isBoxed ? { box: highlight } : { color: highlight }) : null,
    motion: null,
    wordAnimation: null,
    lineHeight: numberOr(look["line_height"], LINE_HEIGHT),
    upper: look["uppercase"] === true,
  };
}

/**
 * Zero passes, but NaN and infinity give way to the other value.
 */
const numberOr = (value: unknown, other: number): number =>
  typeof value === "number" && Number.isFinite(value) ? value : other;
/**
 * An empty text counts as missing.
 */
const textOr = (value: unknown, other: string): string =>
  typeof value === "string" && value ? value : other;
