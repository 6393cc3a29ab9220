import { expect, test } from "vitest";
import { readSpec } from "../spec/index.ts";
import type { CaptionLook, RenderSpec } from "../spec/types.ts";
import { cssFont, type Measure, withStandIns } from "./fonts.ts";
import { cueLayout, logoBox, mapWords, placeCaption, titleLayout } from "./layout.ts";
import { motionState, wordLooks, wordPulse } from "./timing.ts";

const RATE = { num: 30, den: 1 };
const close = (value: number) => expect.closeTo(value, 5);

const look = (more: object): CaptionLook => specWith(more).captions!.look;

function specWith(more: object = {}, font = "Avenir Next"): RenderSpec {
  const span = { start: 0, end: 100 };
  const style = { font, face: "Bold", size_pct: 5, color: "#ffffff" };
  return readSpec(
    JSON.stringify({
      v: 1,
      output: { file: "/a.mp4", container: "mp4", codec: "h264", width: 1920, height: 1080 },
      rate: RATE,
      duration: 100,
      media: [{ id: "talk", file: "/talk.mov", kind: "video" }],
      video: [{ media: "talk", seq: span, src: span }],
      captions: { cues: [], look: { ...style, place: { edge: "bottom", pct: 10 }, ...more } },
      titles: [
        { seq: span, text: "One", style: { ...style, font: "Futura", place: { x: 0, y: 0 } } },
      ],
    }),
  );
}

const words = [
  { text: "Here", seq: { start: 10, end: 20 } },
  { text: "we", seq: { start: 25, end: 30 } },
  { text: "go", seq: { start: 30, end: 40 } },
];
const plain = { lit: false, alpha: 1, scale: 1, hot: false };
const lit = { ...plain, lit: true };
const unsaid = { ...plain, alpha: 0 };
const yellow = "#ffff00";

test.each([
  { more: {}, frame: 12, looks: [plain, plain, plain] },
  { more: { animate: "highlight", highlight: yellow }, frame: 12, looks: [lit, plain, plain] },
  { more: { animate: "highlight", highlight: yellow }, frame: 22, looks: [plain, plain, plain] },
  { more: { animate: "highlight" }, frame: 12, looks: [plain, plain, plain] },
  {
    more: { animate: "highlight", highlight: yellow, hot_box: true },
    frame: 12,
    looks: [{ ...plain, hot: true }, plain, plain],
  },
  { more: { animate: "fill", highlight: yellow }, frame: 29, looks: [lit, lit, plain] },
  {
    more: { animate: "fill", highlight: yellow, typed: true },
    frame: 22,
    looks: [lit, unsaid, unsaid],
  },
  {
    more: { animate: "scale", highlight: yellow },
    frame: 28,
    looks: [plain, { ...lit, scale: close(wordPulse(0.1)) }, plain],
  },
  {
    more: { animate: "fade", hot_box: true },
    frame: 26,
    looks: [plain, { ...plain, alpha: 0.4, hot: true }, unsaid],
  },
  { more: { animate: "fade", typed: true }, frame: 25, looks: [plain, plain, unsaid] },
])("words at frame $frame with $more", ({ more, frame, looks }) => {
  expect(wordLooks(words, look(more), frame, RATE)).toEqual(looks);
});

test("a word grows and shrinks back while it is said", () => {
  expect([-1, 0, 0.075, 0.15, 0.3].map(wordPulse)).toEqual([1, 1, close(1.075), close(1.15), 1]);
});

test.each([
  { motion: "pop", length: 15, scales: { 0: 0.7, 2: 0.89, 4: 1.08, 5: 1.04, 6: 1, 14: 1 } },
  { motion: "pop", length: 14, scales: { 0: 1 } },
  {
    motion: "rise",
    length: 60,
    dys: { 0: 0.03, 4: 0.015, 8: 0 },
    opacities: { 0: 0, 8: 1, 59: 1 },
  },
  { motion: "fade", length: 19, opacities: { 0: 0, 5: 1, 14: 1, 19: 0 } },
  { motion: "fade", length: 18, opacities: { 0: 1 } },
] as const)("$motion over $length frames", ({ motion, length, ...states }) => {
  const expectAll = (wanted: object, field: "scale" | "dy" | "opacity") => {
    for (const [frame, value] of Object.entries(wanted)) {
      expect(motionState(motion, Number(frame), length, RATE)[field]).toBeCloseTo(value, 5);
    }
  };
  expectAll("scales" in states ? states.scales : {}, "scale");
  expectAll("dys" in states ? states.dys : {}, "dy");
  expectAll("opacities" in states ? states.opacities : {}, "opacity");
});

test("finds each word in its line, in the order said", () => {
  const said = ["the", "cat", "missing", " ", "the", "İs", "end"].map((text) => ({ text }));
  expect(mapWords(said, ["The cat, and", "the İs end"], false)).toEqual([
    { line: 0, start: 0, end: 3 },
    { line: 0, start: 4, end: 7 },
    null,
    null,
    { line: 1, start: 0, end: 3 },
    { line: 1, start: 4, end: 6 },
    { line: 1, start: 7, end: 10 },
  ]);
  expect(mapWords([{ text: "straße" }], ["STRASSE"], true)).toEqual([
    { line: 0, start: 0, end: 7 },
  ]);
});

/** Each letter is half as wide as its size. */
const measure: Measure = {
  width: (text, _family, _face, size) => (text.length * size) / 2,
  metrics: (_family, _face, size) => ({ ascent: 0.8 * size, descent: 0.2 * size }),
};

test.each([
  { name: "keeps its size when it fits", letters: 48, size: 54 },
  { name: "shrinks to the frame", letters: 55, size: (54 * 1305.6) / (55 * 27) },
  { name: "stays readable when it can't fit", letters: 200, size: 27 },
  {
    name: "leaves room for its outline and box",
    letters: 48,
    more: { stroke: { color: "#000000", pct: 1 }, box: "#000000", hot_box: true },
    size: (54 * 1305.6) / (48 * 27 + 27),
  },
])("a caption $name", ({ letters, more = {}, size }) => {
  const text = `Hi\r\n${"x".repeat(letters)}`;
  const { lines } = cueLayout({ text, words: [] }, look(more), 1920, 1080, measure);
  expect(lines).toEqual([
    { text: "Hi", size: close(size) },
    { text: "x".repeat(letters), size: close(size) },
  ]);
});

test("places captions, titles and the logo", () => {
  expect(placeCaption(400, 100, look({}), 1920, 1080)).toEqual({ x: 760, y: 872 });
  const [title] = specWith().titles;
  const { lines } = titleLayout({ ...title!, sub: "Two" }, 1080);
  expect(lines.map(({ size }) => size)).toEqual([54, close(0.72 * 54)]);
  const corner = { widthPct: 10, corner: "top-right" } as const;
  expect(logoBox(corner, 400, 200, 1920, 1080)).toEqual({ x: 1716, y: 54, w: 108, h: 54 });
  const below = logoBox({ ...corner, corner: "bottom-left" }, 400, 200, 1080, 1920);
  expect(below).toMatchObject({ x: close(64.8), y: close(1194) });
});

test("fonts that the computer lacks are replaced", () => {
  const spec = specWith();
  const map = { "Avenir Next": "Urbanist", Futura: "" };
  const { captions, titles } = withStandIns(spec, map);
  expect([captions?.look.font, titles[0]?.style.font]).toEqual(["Urbanist", "Futura"]);
  expect(withStandIns(spec, { Futura: "", Arial: "Urbanist" })).toBe(spec);
  expect(cssFont('A "new" one\\', "Demi Bold", 20)).toMatch(/^normal 600 20px "A new one"/);
  expect(cssFont("Arial", "Demi Bold Italic", 20)).toMatch(/^italic 400 20px "Arial"/);
});
