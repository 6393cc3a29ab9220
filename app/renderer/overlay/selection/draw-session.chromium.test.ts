import { page as browser } from "vitest/browser";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import "../../look/tokens.css";
import "../../look/say.css";
import "../overlay.css";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { startScenes } from "../intake/index.ts";
import { startResident } from "../resident/index.ts";
import { startSay } from "../say/index.ts";
import { clearScene } from "../scene/index.ts";
import { startDrawing } from "./draw-session.ts";

let main: OverlayBridge;
beforeAll(async () => {
  await browser.viewport(1280, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  startResident();
  startSay();
  startScenes();
  startDrawing();
  main.push("overlay:resident", { here: true });
});
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  main.sent("overlayPointerSolid");
});
afterEach(() => {
  main.push("overlay:draw-cancel", undefined);
  main.sent("overlayDrawCancelled");
  main.sent("overlayRegion");
});

type Spot = [x: number, y: number];
const mouse = (type: string, [clientX, clientY]: Spot) =>
  document.body.dispatchEvent(
    new MouseEvent(type, { clientX, clientY, bubbles: true, cancelable: true }),
  );
function drag(from: Spot, to: Spot, { release = true } = {}): void {
  mouse("mousedown", from);
  mouse("mousemove", to);
  if (release) mouse("mouseup", to);
}
const layer = () => document.querySelector(".moxel-draw-layer");
const outlines = () => layer()?.querySelectorAll("rect").length ?? 0;
const isDim = () => layer()?.querySelector("path")?.getAttribute("visibility") === "visible";
const hint = () => document.querySelector('[data-say-key="local:hint"]')?.textContent;
const corners = (x: number, y: number, w: number, h: number) =>
  [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ].map(([left = 0, top = 0]) => [left * devicePixelRatio, top * devicePixelRatio]);

test("sends a requested area once, and waits for the verdict before showing its hint", () => {
  main.push("overlay:draw-start", { mode: "select" });
  main.push("overlay:draw-start", { mode: "talk" }); // one at a time
  expect([isDim(), hint()]).toEqual([
    true,
    "Drag over the part you want to ask about.Press Esc to cancel.",
  ]);
  drag([10, 20], [20, 300]); // too thin
  expect(main.sent("overlayRegion")).toEqual([]);
  drag([110, 70], [10, 20]);
  expect(main.sent("overlayRegion")).toEqual([
    { points: corners(10, 20, 100, 50), mode: "select" },
  ]);
  expect([isDim(), outlines(), hint()]).toEqual([false, 1, "Capturing…"]);
  expect(main.sent("overlayPointerSolid")).toEqual([true, false]);
  main.push("overlay:region-captured", { ok: false });
  expect(hint()).toBe("No area captured. Try selecting a larger area.");
  vi.advanceTimersByTime(3_000);
  expect([layer(), hint()]).toEqual([null, undefined]);
  expect(main.sent("overlayDrawCancelled")).toEqual([]);
});

test("a selection requested while the user draws and talks is refused, not left open", () => {
  main.push("overlay:draw-start", { mode: "talk" });
  main.push("overlay:draw-start", { mode: "select" });
  expect(main.sent("overlayDrawCancelled")).toHaveLength(1);
  drag([10, 20], [110, 70]);
  main.push("overlay:draw-end", undefined);
  expect(main.sent("overlayRegion")).toMatchObject([{ mode: "talk", strokes: 1 }]);
});

test("sends all strokes drawn while talking on key release, and keeps them until speech ends", () => {
  main.push("overlay:draw-start", { mode: "talk" });
  expect(isDim()).toBe(false);
  drag([10, 10], [60, 60]);
  drag([100, 100], [200, 150], { release: false });
  expect(isDim()).toBe(true);
  main.push("overlay:draw-end", undefined);
  const points = [corners(10, 10, 50, 50), corners(100, 100, 100, 50)];
  expect(main.sent("overlayRegion")).toEqual([{ points, strokes: 2, mode: "talk" }]);
  expect([isDim(), outlines()]).toEqual([false, 2]);
  expect(getComputedStyle(layer() ?? document.body).pointerEvents).toBe("none");
  clearScene();
  main.push("overlay:speech-start", { gen: 1 });
  vi.advanceTimersByTime(90_000);
  expect(outlines()).toBe(2);
  main.push("overlay:speech-end", { gen: 1 });
  vi.advanceTimersByTime(5_000);
  expect(layer()).toBeNull();
});

test("an area drawn early in a two-minute hold is still sent at its end", () => {
  main.push("overlay:draw-start", { mode: "talk" });
  drag([10, 10], [60, 60]);
  vi.advanceTimersByTime(121_000);
  main.push("overlay:draw-end", undefined);
  expect(main.sent("overlayRegion")).toMatchObject([{ strokes: 1, mode: "talk" }]);
});

test("with the marking keys held, each drag is sent, and only a drag replaces what is shown", () => {
  const shown = document.createElement("i");
  document.getElementById("overlay-root")?.append(shown);
  main.push("overlay:draw-start", { mode: "mark" });
  drag([40, 40], [43, 42]); // a click
  expect([shown.isConnected, main.sent("overlayRegion")]).toEqual([true, []]);
  drag([10, 20], [110, 70]);
  const first = { points: corners(10, 20, 100, 50), mode: "mark" };
  expect([shown.isConnected, main.sent("overlayRegion")]).toEqual([false, [first]]);
  drag([300, 300], [400, 350], { release: false });
  main.push("overlay:mark-end", undefined);
  mouse("mouseup", [500, 500]); // the keys came up first
  const second = { points: corners(300, 300, 100, 50), mode: "mark" };
  expect([layer(), main.sent("overlayRegion")]).toEqual([null, [second]]);
  expect(main.sent("overlayPointerSolid")).toEqual([true, false]);
});

test("marking keys whose release was lost give the mouse back", () => {
  main.push("overlay:draw-start", { mode: "mark" });
  vi.advanceTimersByTime(15_000);
  expect([layer(), main.sent("overlayPointerSolid").at(-1)]).toEqual([null, false]);
  expect(main.sent("overlayDrawCancelled")).toHaveLength(1);
});

test("a clear from the main process removes the kept outlines", () => {
  main.push("overlay:draw-start", { mode: "talk" });
  drag([10, 10], [60, 60]);
  main.push("overlay:draw-end", undefined);
  main.push("overlay:clear", undefined);
  expect(layer()).toBeNull();
});

test("another display does not answer the key release", () => {
  main.push("overlay:resident", { here: false });
  main.push("overlay:draw-end", undefined);
  main.push("overlay:resident", { here: true });
  expect(main.sent("overlayRegion")).toEqual([]);
});

test.each([
  { after: "drawing nothing", meanwhile: () => {} },
  { after: "Escape", meanwhile: () => main.push("overlay:draw-cancel", undefined) },
  { after: "the longest time", meanwhile: () => vi.advanceTimersByTime(130_000) },
])("a key release after $after still sends an empty result", ({ meanwhile }) => {
  main.push("overlay:draw-start", { mode: "talk" });
  meanwhile();
  main.push("overlay:draw-end", undefined);
  expect(main.sent("overlayRegion")).toEqual([{ points: [], strokes: 0, mode: "talk" }]);
  expect(layer()).toBeNull();
});

test.each([
  { how: "Escape", end: () => dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" })) },
  { how: "its longest time", end: () => vi.advanceTimersByTime(20_000) },
  { how: "a scene that takes its place", end: () => main.push("overlay:clear", undefined) },
])("a selection ended by $how releases the mouse and reports it", async ({ end }) => {
  main.push("overlay:draw-start", { mode: "select" });
  end();
  await expect.poll(() => main.sent("overlayDrawCancelled")).toHaveLength(1);
  expect([layer(), hint()]).toEqual([null, undefined]);
  expect(main.sent("overlayPointerSolid").at(-1)).toBe(false);
});
