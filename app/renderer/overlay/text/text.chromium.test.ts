import { afterEach, expect, test } from "vitest";
import { useOverlayPage } from "#dev/test-kit/page/overlay-page.chromium.ts";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import {
  type Box,
  boxesIntersect,
  containsBox,
  cornersOf,
  rectToBox,
} from "#page/lib/common/geometry.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { page, sceneRoot } from "../page-state.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { clearScene } from "../scene/index.ts";
import { type InkBeat, mountScene } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";
import { paintText } from "./index.ts";
import { typedLayout, typedNoteInk } from "./typed-note.ts";

useOverlayPage([], { width: 1200 });
afterEach(() => {
  clearScene();
  [page.occupancy, page.showLane] = [null, ""];
});

const note = (x: number, y: number, text: string): TextBeat => ({ kind: "text", x, y, text });
const rows = (count: number, x: number, w: number): Box[] =>
  Array.from({ length: count }, (_, i) => ({ x, y: 10 + 22 * i, w, h: 14 }));

/** Plays the beats, and returns the painted notes. */
function paint(lane: string, beats: (InkBeat | TextBeat)[]) {
  page.showLane = lane;
  const layer = mountScene(sceneRoot(), page.activeSceneId, { w: 1200, h: 800 });
  planSceneInk(layer, beats);
  return beats.flatMap((beat) => {
    if (beat.kind === "text") return [paintText(layer, beat)];
    paintShape(layer, fitOwnInkMark(layer, beat));
    return [];
  });
}

function markOn(box: Box): InkBeat {
  const drawn = shape("rect", [box.x, box.y], [box.x + box.w, box.y + box.h]);
  return { ...drawn, mark: "box", __grounded: true, box };
}

test.each([
  [0.015, "#3FBDAD"],
  [NaN, "#3FBDAD"],
  [0.82, "#1D6E64"],
  [1, "#227E72"],
  [0.18, "#ECF8F7"],
])("the teal on a page of luminance %d is %s", (lum, hex) => {
  expect(typedNoteInk(lum).hex).toBe(hex);
});

test("typed lines fill greedily, and a word that is too wide stands alone", () => {
  const setting = { x: 0, y: 0, size: 20, maxWidth: 70 };
  expect(typedLayout(" a b  extraordinarily c ", setting)?.lines).toEqual([
    "a b",
    "extraordinarily",
    "c",
  ]);
  expect(typedLayout("  ", setting)).toBeNull();
});

test.each([
  { chars: 10, x: 700, wide: [200, 230] },
  { chars: 26, x: 700, wide: [480, 492] },
  { chars: 80, x: 700, wide: [1170, 1184] },
])("a note of $chars Chinese characters fits on the screen", ({ chars, x, wide }) => {
  const [written] = paint("teach", [note(x, 300, "直".repeat(chars))]);
  const box = written?.box ?? expect.fail("Nothing was written.");
  expect(box.w).toBeGreaterThan(wide[0] ?? 0);
  expect(box.w).toBeLessThanOrEqual(wide[1] ?? 0);
  expect(containsBox({ x: 8, y: 0, w: 1184, h: 800 }, box, 0.1)).toBe(true);
});

test.each(["point", "teach"])(
  "a Hebrew note with other letters reads from the right (%s)",
  (lane) => {
    page.occupancy = pageMapOf({ words: [{ x: 20, y: 700, w: 90, h: 14 }] });
    const [written] = paint(lane, [note(300, 300, "לחצו (PDF) כאן!")]);
    const line = written?.el.querySelector("text") ?? written?.el;
    if (!(line instanceof SVGTextElement)) throw new Error("nothing was written");
    const places = [0, 6, 11, 14].map((at) => line.getExtentOfChar(at).x);
    expect(places).toEqual(places.toSorted((a, b) => b - a));
    expect(containsBox(written?.box ?? expect.fail(), rectToBox(line.getBBox()), 8)).toBe(true);
  },
);

test("a long note at the right edge is written at full size, with all of its words", () => {
  const text = "momentum measurements summed between two moments, when nothing moves them much";
  const [roomy, tight] = [100, 1150].map((x) => paint("teach", [note(x, 300, text)])[0]);
  if (roomy?.kind !== "hand" || tight?.kind !== "hand") throw new Error("nothing was written");
  expect(tight.layout.strokes).toHaveLength(roomy.layout.strokes.length);
  expect(tight.layout.pen).toBeCloseTo(roomy.layout.pen);
});

const edge = { x: 620, y: 0, w: 1, h: 800 };
test.each([
  { name: "a measured edge", map: { edges: [], vedges: [edge] } },
  { name: "a dark pane's side", map: { lumaAt: (column: number) => (column < 31 ? 250 : 40) } },
])("a note stands beside the mark drawn before it, and off $name", ({ map }) => {
  const [own, other] = [
    { x: 500, y: 400, w: 60, h: 24 },
    { x: 720, y: 440, w: 60, h: 24 },
  ];
  page.occupancy = pageMapOf({ words: rows(2, 20, 1100), ...map });
  const [typed] = paint("point", [markOn(other), markOn(own), note(610, 500, "sends the chart")]);
  if (!typed) throw new Error("nothing was painted");
  expect(typed.kind).toBe("typed");
  expect(boxesIntersect(typed.box, edge)).toBe(false);
  expect(apartOf(typed.box, own)).toBeLessThan(40);
});

test("typed notes without room share one balloon, which goes with the scene", () => {
  page.occupancy = pageMapOf({ words: rows(36, 0, 1200) });
  expect(paint("point", [note(300, 300, "first"), note(300, 400, "second")])).toEqual([null, null]);
  const cards = () => [...document.querySelectorAll(".moxel-note-said")];
  expect(cards().map((card) => card.textContent)).toEqual([expect.stringMatching(/first.*second/)]);
  clearScene();
  expect(cards()).toEqual([]);
});

test.each([28, 32, 36])("lines of working that are %s points apart stay so", (apart) => {
  page.occupancy = pageMapOf({ words: [], edges: [] }); // an empty sheet
  const working = ["2x + 4 = 10", "2x = 10 - 4", "2x = 6", "x = 3"];
  const written = paint(
    "teach",
    working.map((text, i) => note(400, 250 + apart * i, text)),
  );
  const bottoms = written.map((line) => (line ? line.box.y + line.box.h : NaN));
  const gaps = bottoms.slice(1).map((bottom, i) => Math.round(bottom - (bottoms[i] ?? NaN)));
  expect(gaps).toEqual([apart, apart, apart]);
});

test("a note that is too long does not stop in the middle of a word", () => {
  const strokesOf = (text: string) => {
    const [written] = paint("teach", [note(100, 300, text)]);
    return written?.kind === "hand" ? written.layout.strokes.length : NaN;
  };
  const upToWord = "Photosynthesis turns light, water and carbon dioxide into sugar and oxygen";
  const whole = strokesOf(`${upToWord} inside the leaf`);
  const isWhole = whole === strokesOf(upToWord) + strokesOf("inside the leaf");
  const isCutAtWord = whole === strokesOf(`${upToWord}…`);
  expect(isWhole || isCutAtWord).toBe(true);
});

test("the words of a flow chart's box are written inside it, on two lines if need be", () => {
  page.occupancy = pageMapOf({ words: [], edges: [] }); // an empty sheet
  const box = { x: 300, y: 300, w: 240, h: 110 };
  const frame = shape("rect", [box.x, box.y], [box.x + box.w, box.y + box.h]);
  const [words] = paint("teach", [frame, note(315, 350, "Google sends a token back")]);
  expect(words && containsBox(box, words.box)).toBe(true);
});

test("an area's number stays in its square, although a word is near", () => {
  const inside = { x: 300, y: 300, w: 70, h: 70 };
  page.occupancy = pageMapOf({ words: [{ x: 380, y: 325, w: 60, h: 14 }] });
  const square = shape("polygon", ...cornersOf(inside));
  const [area] = paint("teach", [square, note(325, 342, "16")]);
  expect(area && containsBox(inside, area.box)).toBe(true);
});

test("a handwritten note leaves room for Moxel at the screen's corner", () => {
  const [written] = paint("teach", [note(1150, 12, "top right")]);
  const { x = 0, y = 0, w = 0 } = written?.box ?? {};
  expect([y > 35, x + w < 1160]).toEqual([true, true]);
});
