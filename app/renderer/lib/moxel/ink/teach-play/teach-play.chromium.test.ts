/*
 * Checks a mark's entrance and a pen trace on real SVG elements, reading the styles that the code
 * leaves on the nodes rather than what gets painted on the screen.
 */
import { expect, test } from "vitest";
import { createFrames } from "#dev/test-kit/page/frames.ts";
import { makeSvg } from "#page/lib/dom/make.ts";
import { presentMark, trace } from "./index.ts";

test("animates a ring and its badge in, each at its own time, and excludes them from pen tracing", () => {
  const line = makeSvg(document, "path", { d: "M0 0H90", class: "moxel-target-shape" });
  const head = makeSvg(document, "path", { d: "M90 0L80 6", class: "moxel-target-shape" });
  const dot = makeSvg(document, "circle", { r: 9, class: "moxel-mark-dot" });
  const group = makeSvg(document, "g", {}, line, head, dot);
  // The time is the longest one, not a sum: the badge's 320 ms runs inside the 520 ms of the
  // lines. Only the group is passed in, so the counts also show that its descendants are searched.
  expect(presentMark([group], "ring")).toEqual({ ms: 520, lines: 2, pops: 1, fades: 0 });
  expect(line.dataset["armed"]).toBe("1");
  expect([line, dot].map(({ style }) => style.animationDuration)).toEqual(["520ms", "320ms"]);
  expect(presentMark([group], "ring", { reduceMotion: true }).ms).toBe(0);
});

test("the ink of a path leaves the nib, frame by frame", async () => {
  const el = makeSvg(document, "path", { d: "M10 10H150", pathLength: 1, fill: "none" });
  const svg = makeSvg(document, "svg", {}, el);
  document.body.append(svg);
  const seen: { x: number; share: number }[] = [];
  const place = (x: number) => {
    seen.push({ x, share: Number.parseFloat(el.style.strokeDasharray) });
  };
  expect(await trace([{ el }], { place, ...createFrames() })).toMatchObject({ x: 150, y: 10 });
  // trace sets the dash before it calls place, so both values belong to the same frame. A
  // precision of -0.5 allows about 1.6 px.
  for (const { x, share } of seen) expect(x).toBeCloseTo(10 + 140 * share, -0.5);
  expect(seen.length).toBeGreaterThan(3);
  svg.remove();
});
