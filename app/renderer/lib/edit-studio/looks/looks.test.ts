import { expect, test } from "vitest";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import { CAPTION_STYLES, resolveStyle } from "./caption-styles.ts";
import { EditStudioLookPreview } from "./look-preview.ts";

const { previewOf, WEIGHTS } = EditStudioLookPreview;

test("an edit takes exactly these looks, and every look keeps its own rules", () => {
  expect([...CAPTION_STYLES.keys(), "none"]).toEqual(OPTION_SETS.captionLooks);
  for (const [name, look] of CAPTION_STYLES) {
    expect(resolveStyle(name, look).ignored, name).toEqual([]);
    expect(WEIGHTS.has(look.face.toLowerCase()), `${name}: ${look.face}`).toBe(true);
    expect(Boolean(look.highlight), `${name} lights words`).toBe(Boolean(look.animate));
  }
});

test.each([
  { name: "an unknown look", look: "fancy", changes: {}, ignored: [], style: { name: "clean" } },
  {
    name: "values out of range, and a field that no look has",
    look: "news",
    changes: { sizePct: 20, position: "left", colour: "#FFFFFF" },
    ignored: ["sizePct", "position", "colour"],
    style: { position: "bottom", userSize: false },
  },
  {
    name: "the largest size",
    look: "clean",
    changes: { sizePct: 15 },
    ignored: [],
    style: { sizePct: 15, userSize: true },
  },
  {
    name: "none, and colours by name",
    look: "clean",
    changes: { shadow: null, glow: "black", lines: 3, color: "#ff6a00cc" },
    ignored: ["glow", "lines"],
    style: { shadow: null, glow: null, lines: null, color: "#ff6a00cc" },
  },
])("changes of a look: $name", ({ look, changes, ignored, style }) => {
  const resolved = resolveStyle(look, changes);
  expect(resolved.ignored).toEqual(ignored);
  expect(resolved.style).toMatchObject(style);
});

test.each([
  { width: 1080, height: 1920, position: "bottom", place: { edge: "bottom", pct: 38 } },
  { width: 1080, height: 1350, position: "bottom", place: { edge: "bottom", pct: 8 } },
  { width: 1080, height: 1920, position: "top", place: { edge: "top", pct: 17 } },
  { width: 1080, height: 1920, position: "middle", place: { edge: "middle", pct: 50 } },
])("$position captions of a $width × $height movie", ({ width, height, position, place }) => {
  expect(previewOf("clean", { position }, { frame: { width, height } }).place).toEqual(place);
});

test("a look that pops in and lights words, as the page animates it", () => {
  expect(previewOf("bold-pop")).toMatchObject({
    label: "Preview",
    text: { family: '"Futura", system-ui, sans-serif', weight: 700, uppercase: true },
    outline: { color: "#000000", em: 0.18 },
    hot: { color: "#63F0E1" },
    wordAnimation: "highlight",
    motion: {
      name: "pop",
      ms: 200,
      out: false,
      keys: [
        { offset: 0, transform: "scale(0.7)" },
        { offset: 0.6, transform: "scale(1.08)" },
        { offset: 1, transform: "scale(1)" },
      ],
    },
  });
  expect(previewOf("rise").motion?.keys).toEqual([
    { offset: 0, transform: "translateY(3%)", opacity: 0 },
    { offset: 1, transform: "translateY(0%)", opacity: 1 },
  ]);
});

test("reduced motion stops the movement and keeps the lit word", () => {
  const { motion, wordAnimation, hot } = previewOf("bold-pop", {}, { reduceMotion: true });
  expect({ motion, wordAnimation, hot }).toEqual({
    motion: null,
    wordAnimation: null,
    hot: { color: "#63F0E1" },
  });
});

test("a glow wins over a shadow, and another font stands in for a missing one", () => {
  const changes = { glow: "#7A00FF", shadow: "#000000" };
  const fontStandIns = { "Avenir Next": "Urbanist", Futura: "" };
  expect(previewOf("clean", changes, { fontStandIns })).toMatchObject({
    shadow: "0 0 0.35em #7A00FF",
    text: { family: '"Urbanist", system-ui, sans-serif' },
  });
  expect(previewOf("outline", {}, { fontStandIns }).text.family).toContain("Futura");
});
