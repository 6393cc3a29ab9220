/**
 * NAME     preview-card: what the edit's choices do to a still of the recording
 * PURPOSE  Before an edit is made, one card shows its shape, zoom, colour and captions, and says them in words.
 * SCOPE    EditStudioPreview, for the view model. The viewer draws and moves the card.
 */
import type { Size } from "#page/lib/common/geometry.ts";
import { isRecord, valueAt } from "#page/lib/common/records.ts";
import { capitalised, listed } from "#page/lib/common/wording.ts";
import { safeAreaOf } from "#page/lib/render-engine/graphics/layout.ts";
import { isColour } from "./looks/caption-styles.ts";
import type { LookKeyframe, Place } from "./looks/look-preview.ts";
import type { CaptionLayer, PreviewLayer, TintLayer, ZoomLayer } from "./preview-layers.ts";
import type { StudioContext } from "./sections/contract.ts";
import { clock } from "./text.ts";

/**
 * Six words shown in place of real speech. `LIT` is an index into this list, counted from 0, so 3
 * lights "your"; reordering the words moves the light.
 */
const SAMPLE = ["Here", "is", "how", "your", "words", "look"] as const;
/** The sample word that is lit. */
const LIT = 3;
/**
 * The keys are typed `unknown` so that whatever the spec holds can be looked up as it is. "source"
 * is left out on purpose of the lookup: it finds nothing and lets the shape come from the
 * recording.
 */
const SHAPES: ReadonlyMap<unknown, Size> = new Map([
  ["16:9", { w: 16, h: 9 }],
  ["9:16", { w: 9, h: 16 }],
  ["1:1", { w: 1, h: 1 }],
  ["4:5", { w: 4, h: 5 }],
]);
/**
 * The largest scale the card draws. A stronger zoom is shown at this size, though the layer may
 * ask for more.
 */
const ZOOM_MAX = 1.5;
const ZOOM_MS = 600;
const APPROX = "Colours here are close, not exact";
const READING = "Reading a still from your recording…";
const LAYOUT_ONLY = "No still could be read, so the preview shows the layout only";

/** Each grade and film look as CSS filters. The editor's own LUT is the truth. */
const TINTS: ReadonlyMap<string, string> = new Map([
  ["warm", "sepia(0.22) saturate(1.12) brightness(1.02)"],
  ["cool", "sepia(0.18) hue-rotate(170deg) saturate(1.08)"],
  ["soft-print", "contrast(0.9) saturate(0.88) brightness(1.04)"],
  ["warm-sun", "sepia(0.3) saturate(1.2) brightness(1.04)"],
  ["cool-dusk", "sepia(0.25) hue-rotate(180deg) saturate(1.1) brightness(0.96)"],
  ["faded-matte", "contrast(0.82) brightness(1.08) saturate(0.8)"],
  ["teal-amber", "sepia(0.2) hue-rotate(-12deg) saturate(1.35) contrast(1.06)"],
  ["steel", "grayscale(0.45) contrast(1.1) brightness(0.98)"],
]);

export interface Still {
  /** A JPEG as a data URL. */
  url: string;
  /** Its second of the recording. */
  at_s: number;
  width: number;
  height: number;
}

/**
 * A caption and a zoom are drawn once each, the first of its kind in `layers`; tints are all
 * drawn, in their order.
 */
export interface CardInput {
  layers: readonly PreviewLayer[];
  spec: object;
  ctx: StudioContext;
  /** Null until they are read, false when none could be. */
  stills?: readonly Still[] | false | null;
  /** Which still to show. A negative number counts from the end. */
  moment?: number;
  /**
   * Either this or `ctx.reduceMotion` is enough to stop the motion.
   */
  reduceMotion?: boolean;
}

export interface CardCaption {
  look: string;
  label: string;
  words: { text: string; lit: boolean }[];
  edge: Place["edge"];
  pct: number;
  /** The margin on either side, in per cent of the frame's width. */
  side: number;
  font: { family: string | null; weight: number; sizePct: number; color: string };
  outline: { color: string; em: number } | null;
  box: string | null;
  shadow: string | null;
  /** The word being said. */
  hot: { color?: string; box?: string } | null;
  /**
   * Null when the look has no motion, when reduced motion is on, or when the caption layer is
   * marked still.
   */
  motion: { name: string; ms: number; keys: LookKeyframe[] } | null;
  /**
   * The layer's "highlight" becomes null here, so the card only animates words for the other
   * three.
   */
  wordAnimation: "fill" | "scale" | "fade" | null;
}

export interface PreviewCard {
  key: "preview";
  tag: "Preview";
  state: "loading" | "ready" | "none";
  /** Nothing moves. */
  still: boolean;
  /** What a screen reader says. */
  description: string;
  title: string;
  source: string;
  /**
   * Set only while no still is shown: it tells reading apart from having found none.
   */
  status: string | null;
  at: string | null;
  image: string | null;
  shape: Size;
  zoom: { scale: number; eased: boolean; moves: { ms: number } | null } | null;
  tints: { name: string; label: string | null; filter: string }[];
  approx: string | null;
  caption: CardCaption | null;
  controls: { key: string; id: string; label: string; name: string }[];
  /** What moves, as text: a change of it plays the motion again. */
  signature: string;
}

/**
 * Picks the still first, because the frame's shape may depend on it, and the caption's margin then
 * depends on the shape. The drawn parts are gathered once, and the title, description and controls
 * are derived from them, so the words can't name a layer that was dropped.
 */
function card({ layers, spec, ctx, stills, moment, reduceMotion }: CardInput): PreviewCard {
  const isStill = reduceMotion === true || ctx.reduceMotion === true;
  // A missing value counts as still being read, just as null does. False and a list without usable
  // pictures both mean that reading is over.
  const isLoading = stills === null || stills === undefined;
  // Filtering comes before the choice of a moment, so moments count usable stills only and a
  // refused URL leaves no gap.
  const usable = (stills || []).filter(({ url }) => JPEG.test(url));
  // The remainder keeps its sign, so `at` can count from the end: of three stills, 4 gives index 1
  // and -4 gives -1, the last. With no stills the remainder is NaN, which `at` reads as 0, and an
  // empty list then yields undefined.
  const shown = usable.at((Number.isSafeInteger(moment) ? Number(moment) : 0) % usable.length);
  const shape = shapeOf(spec, ctx, shown);

  const captionLayer = layers.find((layer) => layer.kind === "caption");
  const zoom = zoomOf(
    layers.find((layer) => layer.kind === "zoom"),
    isStill,
  );
  // A tint without a known filter yields an empty list and so disappears from the picture, the
  // words and the colour notice alike.
  const tints = layers.flatMap((layer) => (layer.kind === "tint" ? tintOf(layer) : []));
  // The `still` flag on the caption layer stops the caption alone; the zoom looks at its own flag.
  const caption = captionOf(captionLayer, shape, isStill || captionLayer?.still === true);

  // Null labels are dropped before joining. If none is left the string is empty, and the list
  // below says "the colour" instead.
  const labels = tints.flatMap(({ label }) => label ?? []).join(", ");
  // The order matters: the first entry becomes the title, so a caption goes before a zoom and a
  // zoom before a colour. The filter removes the null and false of parts that aren't drawn.
  const drawn = [
    caption && `${caption.label} captions`,
    zoom && (zoom.eased ? "a smooth zoom" : "a quick punch-in"),
    tints.length > 0 && (labels || "the colour"),
  ].filter((words) => typeof words === "string");
  const said = listed(drawn);
  const at = shown ? clock(shown.at_s) : null;
  const where = at ? `a still from your recording at ${at}` : "a plain frame";

  const canMove = Boolean(caption?.motion || caption?.wordAnimation || zoom?.moves);
  // The description lowers its first letter because it runs on after "Preview of", as in "Bold pop
  // captions" becoming "bold pop captions". The signature leaves out the still, the shape and the
  // tints, so asking for another moment doesn't change it; a different look, motion, word
  // animation, zoom scale or zoom time does.
  return {
    key: "preview",
    tag: "Preview",
    state: shown ? "ready" : isLoading ? "loading" : "none",
    still: isStill || layers.some(({ still }) => still),
    description: said
      ? `Preview of ${said.charAt(0).toLowerCase()}${said.slice(1)} on ${where}`
      : `Preview of ${where}, with nothing added`,
    title: capitalised(drawn[0] ?? "nothing added"),
    source: `On ${where}`,
    status: shown ? null : isLoading ? READING : LAYOUT_ONLY,
    at: at && `At ${at}`,
    image: shown?.url ?? null,
    shape,
    zoom,
    tints,
    approx: tints.length > 0 ? APPROX : null,
    caption,
    controls: [...(usable.length > 1 ? [ANOTHER_MOMENT] : []), ...(canMove ? [PLAY_AGAIN] : [])],
    signature: JSON.stringify([
      caption?.look ?? null,
      caption?.motion?.name ?? null,
      caption?.wordAnimation ?? null,
      zoom?.scale ?? null,
      zoom?.moves?.ms ?? null,
    ]),
  };
}

/**
 * Anchored at both ends, so the whole URL must be a base64 JPEG with a non-empty payload. A web
 * address or another image type fails, and its still is treated as absent.
 */
const JPEG = /^data:image\/jpeg;base64,[\w+/]+={0,2}$/;
/**
 * Offered only with two or more usable stills, as one alone has nothing to change to.
 */
const ANOTHER_MOMENT = {
  key: "preview.moment",
  id: "moment",
  label: "Another moment",
  name: "Show another moment from your recording",
};
/**
 * Offered only when the caption or the zoom really moves, so reduced motion takes it away.
 */
const PLAY_AGAIN = {
  key: "preview.play",
  id: "play",
  label: "Play again",
  name: "Play the preview again",
};

/**
 * Tries the shape chosen in the spec, then the recording's size, then the still's own, and ends at
 * 16:9. The order makes a chosen 9:16 win over a 3840 by 2160 recording.
 */
function shapeOf(spec: object, { source }: StudioContext, still: Still | undefined): Size {
  const fixed = SHAPES.get(valueAt(spec, "shape.aspect"));
  if (fixed) return fixed;
  // Both sides must be present and not zero; half a size would give a frame without a usable
  // ratio.
  if (source?.width && source.height) return { w: source.width, h: source.height };
  if (still?.width && still.height) return { w: still.width, h: still.height };
  return { w: 16, h: 9 };
}

function zoomOf(layer: (ZoomLayer & { still?: boolean }) | undefined, isStill: boolean) {
  if (!layer) return null;
  const { scale, eased } = layer;
  // Only an eased zoom moves. A quick punch-in is drawn at its scale at once, so it has no `moves`
  // even when motion is allowed.
  const moves = eased && !isStill && !layer.still ? { ms: ZOOM_MS } : null;
  // `scale || 1` turns 0 and NaN into 1 before the limits apply. So 0.5 gives 1, 1.1 stays, and 2
  // gives 1.5.
  return { scale: Math.min(Math.max(1, scale || 1), ZOOM_MAX), eased, moves };
}

/**
 * Returns a list of one or none, so `card` can flatten the results. A film look wins over a grade
 * when the layer has both.
 */
function tintOf({ look, tone, label }: TintLayer): PreviewCard["tints"] {
  const name = look ?? tone ?? "";
  const filter = TINTS.get(name);
  // An empty label becomes null, which keeps the tint drawn but leaves it out of the spoken
  // labels.
  return filter ? [{ name, label: label || null, filter }] : [];
}

function captionOf(
  layer: CaptionLayer | undefined,
  shape: Size,
  isStill: boolean,
): CardCaption | null {
  // Written as "not above 0" so that a NaN size is refused together with zero and negative ones.
  // No caption is drawn then, and none is said.
  if (!layer || !(layer.text.sizePct > 0)) return null;
  const { text, outline, place, motion, wordAnimation } = layer;
  const hot = hotOf(layer.hot);
  // Colours that fail `isColour` don't reach the card: text falls back to white, while an outline
  // or a box is dropped. The side margin is a fraction turned into per cent with one decimal, so
  // 0.05 gives 5 and 0.0333 gives 3.3. A word is lit only when `hot` has something to light it
  // with.
  return {
    look: layer.look,
    label: layer.lookLabel || "Caption",
    words: SAMPLE.map((word, at) => ({
      text: text.uppercase ? word.toUpperCase() : word,
      lit: hot !== null && at === LIT,
    })),
    edge: place.edge,
    pct: place.pct,
    side: Math.round(safeAreaOf(shape.w, shape.h).side * 1000) / 10,
    font: {
      family: text.family || null,
      weight: text.weight,
      sizePct: text.sizePct,
      color: isColour(text.color) ? text.color : "#FFFFFF",
    },
    outline: outline && isColour(outline.color) && outline.em > 0 ? outline : null,
    box: isColour(layer.box) ? layer.box : null,
    shadow: layer.shadow,
    hot,
    motion: motion && !isStill ? { name: motion.name, ms: motion.ms, keys: motion.keys } : null,
    wordAnimation: isStill || wordAnimation === "highlight" ? null : wordAnimation,
  };
}

/**
 * Keeps only the valid colours of the spoken word. When neither is valid the result is null, not
 * an empty object, because `captionOf` takes any object as a reason to light a word.
 */
function hotOf(given: CaptionLayer["hot"]): CardCaption["hot"] {
  if (!isRecord(given)) return null;
  // Spreading false adds no key, so a refused colour is absent here and isn't counted below.
  const hot = {
    ...(isColour(given.color) && { color: given.color }),
    ...(isColour(given.box) && { box: given.box }),
  };
  return Object.keys(hot).length > 0 ? hot : null;
}

export const EditStudioPreview = Object.freeze({ card, clock, TINTS, SAMPLE, SHAPES, APPROX });
