/*
 * Checks that the page's text canvas puts captions and titles where the exported movie has them.
 * For each row one spec is drawn twice: by the render engine at the movie's size, and by
 * createMovieText on a canvas in a frame 301 pixels high. Since the sizes differ, edgesOf reduces
 * both drawings to shares of the frame, and these are compared at two moments.
 */
import { expect, test } from "vitest";
import "../studio.css";
import { canvasMeasure, createGraphics } from "#page/lib/render-engine/graphics/index.ts";
import { readSpec } from "#page/lib/render-engine/spec/index.ts";
import { EditStudioEdited } from "../edited/index.ts";
import { createMovieText } from "./movie-text.ts";

const span = { start: 0, end: 50 };
const style = { font: "sans-serif", face: "Bold", size_pct: 6, color: "#ffffff" };
const boxed = { ...style, box: "#000000", place: { edge: "bottom", pct: 8 } };
/**
 * Each word lasts ten frames, so "/" runs from 10 to 20. It is the word that looks like a path and
 * is missing from the page's copy of the spec.
 */
const words = ["either", "/", "or"].map((text, at) => ({
  text,
  seq: { start: at * 10, end: at * 10 + 10 },
}));
const said = { seq: span, text: "either / or", words };
const titled = { ...style, plate: "#000000", place: { x: 0.1, y: 0.6 }, align: "left" };

const specOf = (width: number, height: number, more: object) => ({
  v: 1,
  output: {
    file: "/a.mp4",
    container: "mp4",
    codec: "h264",
    width,
    height,
    captions: "burned",
  },
  rate: { num: 25, den: 1 },
  duration: 50,
  media: [{ id: "talk", file: "/talk.mov", kind: "video" }],
  video: [{ media: "talk", seq: span, src: span }],
  ...more,
});

/** Returns the edges of what is drawn, in shares of the frame. */
function edgesOf(canvas: HTMLCanvasElement | OffscreenCanvas): number[] {
  const { width, height } = canvas;
  // The pixels are read from a copy, which leaves the tested canvas as it was.
  const copy = new OffscreenCanvas(width, height).getContext("2d")!;
  copy.drawImage(canvas, 0, 0);
  const { data } = copy.getImageData(0, 0, width, height);
  // Left, top, right and bottom, started at the opposite ends so that the first pixel moves them.
  // A blank canvas keeps 1, 1, 0, 0, which matches no real drawing.
  const edges = [1, 1, 0, 0];
  for (let at = 0; at < width * height; at++) {
    // Pixels under about half opacity, such as the faint rim of a letter, don't count.
    if (data[at * 4 + 3]! < 128) continue;
    const [x, y] = [(at % width) / width, Math.floor(at / width) / height];
    edges.splice(
      0,
      4,
      ...edges.map((edge, side) => Math[side < 2 ? "min" : "max"](edge, [x, y][side % 2]!)),
    );
  }
  return edges;
}

test.each([
  {
    name: "a caption",
    width: 1920,
    height: 1080,
    more: { captions: { cues: [said], look: boxed } },
  },
  {
    name: "a long caption on a tall frame",
    width: 1080,
    height: 1920,
    more: {
      captions: {
        cues: [{ seq: span, text: "as wide as the frame lets it be, and no wider" }],
        look: boxed,
      },
    },
  },
  // On a rounded frame, this shape could count as a wider one, which leaves a caption less room.
  {
    name: "a long caption at 3:2",
    width: 1620,
    height: 1080,
    more: {
      captions: {
        cues: [
          { seq: span, text: "as wide as the frame lets it be, and then not any wider than that" },
        ],
        look: boxed,
      },
    },
  },
  {
    name: "a title that rises",
    width: 1920,
    height: 1080,
    more: {
      titles: [
        { seq: span, text: "Ann Carver", sub: "Shepherd", style: { ...titled, motion: "rise" } },
      ],
    },
  },
])("$name has the place and size that the movie gives it", async ({ width, height, more }) => {
  const spec = specOf(width, height, more);
  const movie = new OffscreenCanvas(width, height).getContext("2d")!;
  const graphics = createGraphics(readSpec(JSON.stringify(spec)), {
    measure: canvasMeasure(movie),
    makeCanvas: (wide, high) => new OffscreenCanvas(wide, high),
    image: () => null,
  });

  const text = createMovieText();
  const frame = document.createElement("div");
  frame.style.cssText = `position: relative; height: 301px; aspect-ratio: ${width} / ${height}`;
  frame.append(text.node);
  document.body.replaceChildren(frame);
  // The page's spec has no text that looks like a path.
  const shown = JSON.parse(JSON.stringify(spec).replaceAll(`"text":"/",`, ""));
  // Both rounds pass the same spec object, so the second one takes the path through show that
  // changes just the frame.
  for (const at of [4, 30]) {
    graphics.draw(movie, at);
    text.show(EditStudioEdited.fromSpec(shown), shown, at);
    const wanted = edgesOf(movie.canvas);
    // The page's canvas gets its size from a ResizeObserver and its fonts from a promise, so the
    // right drawing may come after show has returned; polling waits for it.
    await expect
      .poll(() =>
        Math.max(...edgesOf(text.node).map((edge, side) => Math.abs(edge - wanted[side]!))),
      )
      .toBeLessThan(0.008);
  }
});
