import { beforeAll, describe, expect, test } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { all, boxOf, useLessonPage, watch } from "#dev/test-kit/page/lesson-page.chromium.ts";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { type Box, boxesIntersect } from "#page/lib/common/geometry.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { startInsets } from "../coordinates.ts";
import { startResident } from "../resident/index.ts";
import { lifePointLine } from "./life-point.ts";

const { main, show } = useLessonPage(startInsets, startResident);
const ring = (x: number, y: number) => shape("circle", [x, y], [x + 70, y]);
beforeAll(() => {
  main.push("overlay:insets", { top: 25, bottom: 0 });
  main.push("overlay:resident", { here: true });
  main.push("overlay:rest", { asleep: true }); // the idle day has timers of its own
});

test("with Moxel Life an app is pointed at and marked, and no pencil comes out", async () => {
  show(true, [ring(800, 800)], { lane: "point" });
  let hasPointed = false;
  await watch(() => {
    expect(all(".moxel-point-cursor--writing, .moxel-point-cursor--drawing")).toEqual([]);
    const arms = all(".moxel-arm-l, .moxel-arm-r").map((arm) => arm.style.rotate);
    hasPointed ||= arms.some((turn) => Math.abs(Number.parseFloat(turn)) > 45);
  });
  expect([hasPointed, all(".moxel-mark").length]).toEqual([true, 1]);
});

test("a streamed mark is repainted as a mark, not as a pen drawing", async () => {
  show(true, [ring(800, 800)], { lane: "point" });
  await watch();
  show(true, [ring(900, 800)], { lane: "point", paintedCount: 1 });
  expect([all(".moxel-mark").length, all(".moxel-free")]).toEqual([1, []]);
});

test("a typed point with no place to stand is said in the balloon", async () => {
  const words = Array.from({ length: 40 }, (_, i) => ({ x: 0, y: 40 * i, w: 2400, h: 28 }));
  const occupancy = { ...pageMapOf({ words, edges: [] }), cellPx: 40 };
  const point: SceneBeat = { kind: "point", x: 900, y: 810, label: "this line" };
  show(true, [point], { lane: "point", spoken: false, occupancy });
  await elapse(1000);
  expect(all(".moxel-note-said").map((card) => card.textContent)).toEqual(["this line"]);
  expect(all(".moxel-point-label")).toEqual([]);
});

test.each([
  { name: "joins a gap of three heights", x: 160, y: 0, w: 100 },
  { name: "leaves a wider gap", x: 161, y: 0, w: 30 },
  { name: "leaves another line", x: 140, y: 6, w: 30 },
])("the line under a point $name", ({ x, y, w }) => {
  const words = [
    { x: 100, y: 0, w: 30, h: 10 },
    { x, y, w: 40, h: 10 },
  ];
  expect(lifePointLine(110, 5, words)).toEqual({ x: 100, y: 0, w, h: 10 });
});

describe("in the menu bar", () => {
  const more = { viewBox: { w: 1200, h: 800 }, lane: "point" };
  const file: Box = { x: 60, y: 3, w: 36, h: 20 };
  const onFile = { grounded: true, role: "AXMenuBarItem", key: "file", bounds: file } as const;
  const emptyPage = (luma: number) => pageMapOf({ words: [], edges: [], lumaAt: () => luma });

  /** True if the two things that are shown cover each other. */
  function touch(...selectors: [string, string]): boolean {
    const [one, other] = selectors.map((selector) =>
      boxOf(all(selector)[0] ?? expect.fail(`no ${selector}`)),
    );
    return Boolean(one && other && boxesIntersect(one, other));
  }

  test("an answer that is not spoken shows where a menu is, also above a crowded window", async () => {
    const toolbar = [40, 66].flatMap((y) =>
      Array.from({ length: 20 }, (_, i): Box => ({ x: 12 + 60 * i, y, w: 44, h: 14 })),
    );
    const occupancy = pageMapOf({ words: toolbar, edges: [] });
    const point: SceneBeat = { kind: "point", x: 78, y: 13, label: "File", ...onFile };
    show(true, [point], { ...more, spoken: false, cursorPos: { x: 900, y: 600 }, occupancy });
    await elapse(2500);
    const shown = all(".moxel-mark, .moxel-point-label, .moxel-point-cursor .moxel-head");
    expect(Math.min(...shown.map((it) => apartOf(boxOf(it), file)))).toBeLessThan(80);
  });

  test("Moxel does not stand on the arrow to an icon", async () => {
    const wifi: SceneBeat = { kind: "point", x: 1110, y: 12, label: "Wi-Fi" };
    show(true, [wifi], { ...more, cursorPos: { x: 600, y: 500 }, occupancy: emptyPage(200) });
    await elapse(2500);
    expect(touch(".moxel-mark", ".moxel-point-cursor .moxel-head")).toBe(false);
  });

  test("a line that is read does not lie on the arrow to its menu", async () => {
    const line: SceneBeat = { kind: "narrate", text: "Open the File menu and choose Export." };
    const menu: SceneBeat = { kind: "target", token: "n1", label: "File", ...onFile };
    show(true, [line, menu], { ...more, spoken: false, occupancy: emptyPage(210) });
    await elapse(4000);
    expect(touch(".moxel-mark", ".moxel-overlay-narrate")).toBe(false);
  });
});
