import { expect, test } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  DRAW_MS,
  find,
  line,
  ring,
  rings,
  useScenePage,
} from "#dev/test-kit/page/scene-page.chromium.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { sceneRoot } from "../page-state.ts";

const { show } = useScenePage();

function arrowTip(): Point {
  const shaft = sceneRoot().querySelector<SVGPathElement>(".moxel-cursor-arrow path");
  const { x, y } = shaft?.getPointAtLength(shaft.getTotalLength()) ?? expect.fail("no arrow");
  return { x, y };
}

test.each([
  { name: "a mark on an app gets an", lane: "point", pointer: { x: 200, y: 1400 }, arrows: 1 },
  {
    name: "a mark under the pointer gets no",
    lane: "point",
    pointer: { x: 900, y: 600 },
    arrows: 0,
  },
  { name: "a lesson gets no", lane: "teach", pointer: { x: 200, y: 1400 }, arrows: 0 },
])("$name arrow from the pointer", async ({ lane, pointer, arrows }) => {
  show([ring(900), ring(1500)], { lane, cursorPos: pointer });
  await elapse(2 * DRAW_MS);
  expect(sceneRoot().querySelectorAll(".moxel-cursor-arrow")).toHaveLength(arrows);
});

test("the pointer's arrow aims at a narrow mark, not past its side", async () => {
  const bounds = { x: 900, y: 600, w: 80, h: 600 };
  const bar: SceneBeat = { kind: "target", token: "t", label: "Jun", grounded: true, bounds };
  show([bar], { lane: "point", cursorPos: { x: 890, y: 200 } });
  await elapse(2 * DRAW_MS);
  const tip = arrowTip();
  expect(tip.x).toBeGreaterThan(bounds.x);
  expect(tip.y).toBeLessThan(bounds.y);
});

test("the pointer's arrow aims at the word that a loose ring is drawn around", async () => {
  const grid = { cols: 1, rows: 1, cellPx: 2560, cells: [1], luma: [240] }; // another page than the next test's
  const words = [{ x: 985, y: 560, w: 70, h: 32 }];
  const occupancy = { ...grid, words, edges: [], vedges: [], cedges: [] };
  show([ring(940)], { lane: "point", cursorPos: { x: 940, y: 1200 }, occupancy });
  await elapse(2 * DRAW_MS);
  const tip = arrowTip();
  const mark = sceneRoot().querySelector<SVGGElement>(".moxel-mark")?.getBBox();
  expect(tip.x).toBeGreaterThan(mark?.x ?? Infinity);
});

test("the pointer's arrow ends beside the row that is meant, and not beside the one above it", async () => {
  const [above, meant] = [324, 396].map((y) => ({ x: 1296, y, w: 360, h: 56 }));
  if (!above || !meant) return expect.fail();
  const element = { kind: "target", role: "AXGroup", grounded: true } as const;
  show([{ ...element, token: "n2", label: "Colour", bounds: meant }], {
    lane: "point",
    cursorPos: { x: 900, y: 130 },
    axTargets: {
      n1: { bounds: above, role: "AXGroup", label: "Type" },
      n2: { bounds: meant, role: "AXGroup", label: "Colour" },
    },
  });
  await elapse(2 * DRAW_MS);
  const tip = { ...arrowTip(), w: 0, h: 0 };
  expect(apartOf(tip, meant)).toBeLessThan(apartOf(tip, above));
});

test.each([
  { name: "measured", words: [{ x: 700, y: 400, w: 400, h: 70 }] },
  { name: "not measured in time", words: null },
])(
  "neither the pointer's arrow nor a caption covers the page's words: $name",
  async ({ words }) => {
    const grid = { cols: 1, rows: 1, cellPx: 2560, cells: [1], luma: [250] };
    const edges = words && [];
    const occupancy = { ...grid, words, edges, vedges: edges, cedges: edges };
    const more = { lane: "point", spoken: false, cursorPos: { x: 900, y: 100 }, occupancy };
    show([line("Press this."), ring(900)], more);
    await elapse(2 * DRAW_MS);
    expect([rings(), find(".moxel-cursor-arrow")]).toEqual([[900], null]);
    expect(find(".moxel-overlay-narrate.is-subtitle")?.textContent).toBe("Press this.");
  },
);
