/*
 * Checks the preview card by calling `card` and comparing the fields of the object it returns.
 * `cardOf` supplies an empty edit and three readable stills, so each test names only the input it
 * varies. The cases follow the card's decisions: which layers are drawn and said, what stops
 * moving under reduced motion, which still a moment picks, what stands in when no still is usable,
 * and where the frame's shape comes from. The last test ties the tint table to the list of film
 * looks. No state is shared beyond these constant inputs.
 */
import { expect, test } from "vitest";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import { EditStudioLookPreview } from "./looks/look-preview.ts";
import { type CardInput, EditStudioPreview } from "./preview-card.ts";
import type { PreviewLayer } from "./preview-layers.ts";

const { card, TINTS, APPROX } = EditStudioPreview;

/**
 * The second goes into the payload so that each still has its own URL, and digits keep it a valid
 * base64 data URL for the card's JPEG check.
 */
const still = (at_s: number) => ({
  url: `data:image/jpeg;base64,AAA${at_s}`,
  at_s,
  width: 1280,
  height: 720,
});
/**
 * Moments index this list: 0 is 0:10, 1 is 1:40 and 2 is 3:20.
 */
const stills = [still(10), still(100), still(200)];
const caption = (look: string): PreviewLayer => ({
  kind: "caption",
  look,
  lookLabel: "Bold pop",
  ...EditStudioLookPreview.previewOf(look),
});
const zoom = (scale: number, eased: boolean): PreviewLayer => ({
  kind: "zoom",
  anchor: "centre",
  scale,
  eased,
});
const warm: PreviewLayer = { kind: "tint", tone: "warm", label: "Warmer" };
/**
 * `input` is spread last, so a test can replace even the stills, with null as well.
 */
const cardOf = (input: Partial<CardInput>) =>
  card({ layers: [], spec: {}, ctx: {}, stills, ...input });

test("draws every layer, and says them in words", () => {
  // The zoom asks for 2 and comes back as 1.5, the card's ceiling. The null in the signature is
  // the word animation, which this look doesn't have.
  expect(cardOf({ layers: [caption("bold-pop"), zoom(2, true), warm], moment: 1 })).toMatchObject({
    state: "ready",
    title: "Bold pop captions",
    description:
      "Preview of bold pop captions, a smooth zoom and Warmer on a still from your recording at 1:40",
    source: "On a still from your recording at 1:40",
    at: "At 1:40",
    zoom: { scale: 1.5, moves: { ms: 600 } },
    approx: APPROX,
    caption: { edge: "bottom", pct: 13, side: 5, wordAnimation: null, motion: { name: "pop" } },
    controls: [{ id: "moment" }, { id: "play" }],
    signature: '["bold-pop","pop",null,1.5,600]',
  });
  // Brackets mark the lit word, so one string checks the capitals, the order and which word is
  // lit.
  const words = cardOf({ layers: [caption("bold-pop")] }).caption?.words;
  expect(words?.map(({ text, lit }) => (lit ? `[${text}]` : text)).join(" ")).toBe(
    "HERE IS HOW [YOUR] WORDS LOOK",
  );
});

test("reduced motion leaves nothing that moves", () => {
  // A scale of 1.1 lies under the ceiling, and the zoom is eased, so only reduced motion can take
  // its `moves` away.
  const layers = [caption("karaoke"), zoom(1.1, true)];
  expect(cardOf({ layers }).caption?.wordAnimation).toBe("fill");
  expect(cardOf({ layers, ctx: { reduceMotion: true } })).toMatchObject({
    still: true,
    caption: { motion: null, wordAnimation: null },
    zoom: { moves: null },
    controls: [{ id: "moment" }],
  });
});

// With three stills, -1 stays -1 and counts from the end, 4 wraps to 1, and 0.5 is replaced by 0.
test.each([
  { name: "the last still", moment: -1, at: "At 3:20" },
  { name: "round again", moment: 4, at: "At 1:40" },
  { name: "no whole number", moment: 0.5, at: "At 0:10" },
])("shows a moment: $name", ({ moment, at }) => {
  expect(cardOf({ moment }).at).toBe(at);
});

// Both cases end without a usable still. Null means reading goes on, while a list whose URLs are
// all refused means reading is over.
test.each([
  {
    name: "not read yet",
    given: null,
    expected: { state: "loading", status: "Reading a still from your recording…" },
  },
  {
    name: "not pictures",
    given: [{ ...still(1), url: "https://example.com/a.jpg" }],
    expected: {
      state: "none",
      status: "No still could be read, so the preview shows the layout only",
    },
  },
])("without a still: $name", ({ given, expected }) => {
  expect(cardOf({ stills: given })).toMatchObject({
    ...expected,
    image: null,
    description: "Preview of a plain frame, with nothing added",
    title: "Nothing added",
    controls: [],
  });
});

// The last case has an empty `source`, so the shape falls through to the size of the still.
test.each([
  { aspect: "9:16", source: { width: 3840, height: 2160 }, shape: { w: 9, h: 16 } },
  { aspect: "source", source: { width: 3840, height: 2160 }, shape: { w: 3840, h: 2160 } },
  { aspect: "source", source: {}, shape: { w: 1280, h: 720 } },
])("the frame's shape: $shape", ({ aspect, source, shape }) => {
  expect(cardOf({ spec: { shape: { aspect } }, ctx: { source } }).shape).toEqual(shape);
});

// The order counts too: the two grades come first, then the film looks as the option set lists
// them. A look added there without a tint fails here.
test("has a tint for every film look", () => {
  expect([...TINTS.keys()]).toEqual(["warm", "cool", ...OPTION_SETS.looks]);
});
