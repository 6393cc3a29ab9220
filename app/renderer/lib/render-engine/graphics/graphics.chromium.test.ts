import { expect, test } from "vitest";
import { readSpec } from "../spec/index.ts";
import { canvasMeasure, createGraphics } from "./index.ts";
import type { GraphicsOptions } from "./painter.ts";

const [WIDTH, HEIGHT] = [320, 180];
const span = { start: 0, end: 60 };
const style = { font: "sans-serif", face: "Bold", size_pct: 10, color: "#ffffff" };
const look = { ...style, place: { edge: "bottom", pct: 10 } };
const words = ["Say", "it"].map((text, at) => ({
  text,
  seq: { start: at * 10, end: at * 10 + 10 },
}));

function painter(more: object, options: Partial<GraphicsOptions> = {}) {
  const spec = readSpec(
    JSON.stringify({
      v: 1,
      output: {
        file: "/a.mp4",
        container: "mp4",
        codec: "h264",
        width: WIDTH,
        height: HEIGHT,
        captions: "burned",
      },
      rate: { num: 30, den: 1 },
      duration: 60,
      media: [
        { id: "talk", file: "/talk.mov", kind: "video" },
        { id: "logo", file: "/logo.png", kind: "image" },
      ],
      video: [{ media: "talk", seq: span, src: span }],
      ...more,
    }),
  );
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  let made = 0;
  const graphics = createGraphics(spec, {
    measure: canvasMeasure(context),
    makeCanvas: (width, height) => {
      made++;
      return new OffscreenCanvas(width, height);
    },
    image: () => null,
    ...options,
  });
  return {
    graphics,
    made: () => made,
    draw: (frame: number) => graphics.draw(context, frame),
    /** Counts the pixels of a box in which a colour's channels are all as given: 0, 1, or any. */
    count(
      channels: (0 | 1 | null)[],
      box: { x: number; y: number; width: number; height: number },
    ) {
      const edges = [box.x, box.y, box.width, box.height].map(Math.round);
      const { data } = context.getImageData(edges[0]!, edges[1]!, edges[2]!, edges[3]!);
      let found = 0;
      for (let at = 0; at < data.length; at += 4) {
        const isIt = channels.every(
          (wanted, channel) => wanted === null || Math.abs(data[at + channel]! - wanted * 255) < 40,
        );
        if (isIt && data[at + 3]! > 200) found++;
      }
      return found;
    },
  };
}

const WHITE: (0 | 1 | null)[] = [1, 1, 1];
const YELLOW: (0 | 1 | null)[] = [1, 1, 0];
const RED: (0 | 1 | null)[] = [1, 0, 0];

test("the word that is said lights up, and a caption is drawn only when it changes", () => {
  const lighting = { ...look, animate: "highlight", highlight: "#ffff00" };
  const cues = [{ seq: { start: 0, end: 30 }, text: "Say it", words }];
  const it = painter({ captions: { cues, look: lighting } });
  const box = it.graphics.geometry(0)!;
  expect(box.y + box.height).toBeCloseTo(162);
  const left = { ...box, width: box.width / 2 };
  const right = { ...left, x: box.x + box.width * 0.7, width: box.width * 0.3 };

  expect(it.draw(2)).toBe(true);
  expect(it.count(YELLOW, left)).toBeGreaterThan(30);
  expect(it.count(WHITE, right)).toBeGreaterThan(10);
  const made = it.made();
  it.draw(8);
  expect(it.made()).toBe(made);
  it.draw(12);
  expect(it.count(YELLOW, left)).toBe(0);
  expect(it.count(YELLOW, right)).toBeGreaterThan(10);
  expect(it.draw(30)).toBe(false);
  expect(it.count(WHITE, { x: 0, y: 0, width: WIDTH, height: HEIGHT })).toBe(0);
});

test("a moving box replaces the caption's own box", () => {
  const cues = [{ seq: { start: 0, end: 30 }, text: "Say it", words }];
  const boxed = { ...look, box: "#ff0000" };
  const whole = painter({ captions: { cues, look: boxed } });
  whole.draw(2);
  const hot = painter({ captions: { cues, look: { ...boxed, hot_box: true } } });
  hot.draw(2);
  const box = whole.graphics.geometry(0)!;
  const edge = { ...box, x: box.x + box.width - 4, width: 3 };
  expect([whole.count(RED, edge) > 30, hot.count(RED, edge)]).toEqual([true, 0]);
  const half = { ...box, width: box.width / 2 };
  expect(hot.count(RED, half)).toBeGreaterThan(200);
});

test("an outline never covers a letter, and a logo and a title stand in their places", () => {
  const logo = new OffscreenCanvas(40, 20);
  const context = logo.getContext("2d")!;
  context.fillStyle = "red";
  context.fillRect(0, 0, 40, 20);
  const titled = { ...style, place: { x: 0.1, y: 0.1 }, align: "left", plate: "#0000ff" };
  const more = {
    logo: { media: "logo", corner: "bottom-right", width_pct: 10, opacity: 1 },
    titles: [{ seq: { start: 5, end: 20 }, text: "Hello", style: titled }],
  };
  const it = painter(more, { image: (id) => (id === "logo" ? logo : null) });
  expect(it.draw(0)).toBe(true);
  expect(it.count(RED, { x: 286, y: 162, width: 18, height: 9 })).toBe(18 * 9);
  expect(it.count([0, 0, 1], { x: 0, y: 0, width: WIDTH, height: 90 })).toBe(0);
  it.draw(6);
  expect(it.count([0, 0, 1], { x: 0, y: 0, width: 32, height: 90 })).toBe(0);
  expect(it.count([0, 0, 1], { x: 32, y: 0, width: 4, height: 90 })).toBeGreaterThan(40);

  const outlined = (pct: number) => {
    const stroke = { color: "#ff0000", pct };
    const cues = [{ seq: span, text: "WAVAW" }];
    const drawn = painter({ captions: { cues, look: { ...look, stroke } } });
    drawn.draw(0);
    return drawn.count(WHITE, drawn.graphics.geometry(0)!);
  };
  expect(outlined(3)).toBeGreaterThan(0.8 * outlined(0)); // the edges mix
});

test("of many captions at once, the last four show, and a missing font is told once", () => {
  const cues = [0, 1, 2, 3, 4].map((start) => ({ seq: { start, end: 50 }, text: `no ${start}` }));
  const warned: string[] = [];
  const options = { hasFont: () => false, warn: (font: string) => void warned.push(font) };
  const it = painter({ captions: { cues, look } }, options);
  it.draw(0);
  const made = it.made();
  it.draw(10);
  expect(it.made()).toBe(made * 5); // the first cue's canvases were made before
  expect(warned).toEqual(["sans-serif Bold"]);
});

/** Returns where the word that is said and the others stand, as the mean of their letters' columns. */
function columnsOf(text: string, said = text.split(" ")): { said: number; others: number } {
  const timed = said.map((word, at) => ({
    text: word,
    seq: { start: at * 10, end: at * 10 + 10 },
  }));
  const lighting = { ...look, animate: "highlight", highlight: "#ffff00" };
  const it = painter({ captions: { cues: [{ seq: span, text, words: timed }], look: lighting } });
  it.draw(5);
  const mean = (colour: (0 | 1 | null)[]) => {
    const counts = Array.from({ length: WIDTH }, (_, x) =>
      it.count(colour, { x, y: 0, width: 1, height: HEIGHT }),
    );
    const total = counts.reduce((sum, count) => sum + count, 0);
    return counts.reduce((sum, count, x) => sum + count * x, 0) / total;
  };
  return { said: mean(YELLOW), others: mean(WHITE) };
}

test("the first word of a caption stands where its language begins", () => {
  const english = columnsOf("Hello dear friends");
  expect(english.said).toBeLessThan(english.others);
  for (const text of ["שלום לכם חברים", "مرحبا يا أصدقائي"]) {
    const { said, others } = columnsOf(text);
    expect(said, text).toBeGreaterThan(others);
  }
});

test("the full stops after a Hebrew caption stand on its left", () => {
  const { said, others } = columnsOf("שלום.........", ["שלום"]);
  expect(said).toBeGreaterThan(others);
});
