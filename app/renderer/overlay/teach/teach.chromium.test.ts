import { describe, expect, test, vi } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { all, boxOf, useLessonPage, watch } from "#dev/test-kit/page/lesson-page.chromium.ts";
import { elapse, setReducedMotion } from "#dev/test-kit/page/page-time.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { boxesIntersect } from "#page/lib/common/geometry.ts";
import { MoxelLife } from "#page/lib/moxel/character/life/index.ts";
import { page } from "../page-state.ts";

const { main, show } = useLessonPage();
const ring = (x: number, y: number) => shape("circle", [x, y], [x + 70, y]);
const note = (text: string): SceneBeat => ({ kind: "text", x: 600, y: 600, text });

const isWriting = () => all(".moxel-point-cursor--writing").length > 0;
const drawn = () =>
  all("[data-armed]").map(({ style }) => Number.parseFloat(style.strokeDasharray));

describe.each([false, true])("with Moxel Life %s", (isLifeOn) => {
  test("a shape grows from the pencil, above Moxel, and the pencil is stowed afterwards", async () => {
    show(isLifeOn, [ring(800, 800)]);
    const gaps: number[] = [];
    await watch(() => {
      const [line] = document.querySelectorAll<SVGPathElement>(".moxel-lifted .moxel-pen-line");
      const [pencil] = all(".moxel-pencil-w");
      const f = Number.parseFloat(line?.style.strokeDasharray ?? "");
      if (!line || !pencil || !(f > 0 && f < 1)) return;
      const { x, y } = line.getPointAtLength(f * line.getTotalLength());
      const box = boxOf(pencil);
      gaps.push(
        Math.max(box.x - x / 2, x / 2 - box.x - box.w, box.y - y / 2, y / 2 - box.y - box.h),
      );
    });
    expect(gaps.length).toBeGreaterThan(5);
    expect(Math.max(...gaps)).toBeLessThan(1.5);
    expect([all(".moxel-lifted"), new Set(drawn()), isWriting()]).toEqual([
      [],
      new Set([1]),
      false,
    ]);
  });

  test("no finished line of a note crosses Moxel's face", async () => {
    show(isLifeOn, [note("sides apply\nto it")]);
    let [lifted, crossed] = [0, 0];
    await watch(() => {
      const [face] = all(".moxel-eyes");
      const strokes = all(".moxel-lifted path").filter((path) => path.getAttribute("d"));
      if (!face || strokes.length === 0) return;
      const eyes = boxOf(face);
      const glass = { ...eyes, y: eyes.y - eyes.h, h: 2 * eyes.h };
      lifted++;
      if (strokes.some((path) => boxesIntersect(boxOf(path), glass))) crossed++;
    });
    expect([lifted > 30, crossed]).toEqual([true, 0]);
    expect(all(".moxel-overlay-svg > .moxel-hand-note")).toHaveLength(1);
  });
});

test("a ring at the screen's edge is drawn whole, without the pencil, by a Moxel who stays on screen", async () => {
  show(false, [ring(2300, 60)]);
  const tops: number[] = [];
  await watch(() => {
    expect(isWriting()).toBe(false);
    if (drawn().some((f) => f > 0 && f < 1))
      tops.push(...all(".moxel-head").map((it) => boxOf(it).y));
  });
  expect([tops.length > 0, Math.min(...tops) >= -1, new Set(drawn())]).toEqual([
    true,
    true,
    new Set([1]),
  ]);
});

test("a line that runs far off the screen is not measured pixel by pixel", async () => {
  const measured = vi.spyOn(SVGGeometryElement.prototype, "getPointAtLength");
  show(false, [shape("line", [800, 800], [30_000, 800])]);
  await elapse(0);
  const { length } = measured.mock.calls;
  measured.mockRestore();
  expect([length > 100, length < 10_000]).toEqual([true, true]);
});

test("text in a font is uncovered by a clip that only opens", async () => {
  show(false, [note("三平方 の定理")]);
  const widths: number[] = [];
  await watch(() =>
    widths.push(Number(all("clipPath[id^=moxel-ink] rect")[0]?.getAttribute("width"))),
  );
  expect(widths).toEqual(widths.toSorted((a, b) => a - b));
  expect(new Set(widths).size).toBeGreaterThan(10);
  expect(widths.at(-1)).toBeGreaterThan(all(".moxel-glyph-run")[0]?.getBBox().width ?? Infinity);
});

test.each(["三平方 の定理", "למשולש יש שלוש צלעות", "المثلث له ثلاثة أضلاع"])(
  "“%s” is written from its first word to its last",
  async (text) => {
    show(false, [note(text)]);
    const begun: string[] = [];
    await watch(() => {
      const run = document.querySelector<SVGTextElement>(".moxel-glyph-run");
      const [opening] = all("clipPath[id^=moxel-ink] rect");
      if (!run || !opening) return;
      const { x, width } = opening.getBBox();
      for (const [end, at] of Object.entries({ first: 0, last: run.getNumberOfChars() - 1 })) {
        const letter = run.getExtentOfChar(at);
        const middle = letter.x + letter.width / 2;
        if (middle > x && middle < x + width && !begun.includes(end)) begun.push(end);
      }
    });
    expect(begun).toEqual(["first", "last"]);
  },
);

test("the first circle of a figure is as large as written, also when the reply streams", async () => {
  const atom = [400, 480, 560, 640].map((x) => shape("circle", [x, 400], [x + 12, 400]));
  for (const [at, beat] of atom.entries()) {
    show(false, [beat], { viewBox: { w: 1200, h: 800 }, append: at > 0, holdForTurn: true });
    await elapse(400);
  }
  await watch();
  const widths = all(".moxel-pen-line").map((line) => Math.round(line.getBBox().width));
  expect(widths.length).toBeGreaterThanOrEqual(4);
  expect(Math.max(...widths) - Math.min(...widths)).toBeLessThan(6);
});

test("reduced motion shows all ink at once, without the pencil", async () => {
  await setReducedMotion(true);
  show(true, [ring(1400, 800), note("done")]);
  await elapse(0);
  const strokes = all(".moxel-hand-note path").map((path) => Boolean(path.getAttribute("d")));
  expect([new Set(drawn()), new Set(strokes), isWriting()]).toEqual([
    new Set([1]),
    new Set([true]),
    false,
  ]);
});

test("a clear in mid-stroke ends the job and the cursor's life", async () => {
  show(true, [note("interrupted")]);
  await elapse(1500);
  const [node, job] = [page.teach?.cursorNode ?? document.body, page.teachQueue];
  expect([isWriting(), MoxelLife.of(node) !== null]).toEqual([true, true]);
  main.push("overlay:clear", undefined);
  await elapse(20);
  await job;
  expect([all("#overlay-root > *"), MoxelLife.of(node)]).toEqual([[], null]);
});
