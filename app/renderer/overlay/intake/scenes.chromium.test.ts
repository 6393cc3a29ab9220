import { cdp } from "vitest/browser";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import "../overlay.css";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/overlay-bridge.ts";
import { startNarration } from "../caption/narration.ts";
import { sceneHoldMs } from "../scene/index.ts";
import { startScenes } from "./index.ts";

let main: OverlayBridge;
beforeAll(() => {
  main = openOverlayBridge();
  startNarration();
  startScenes();
});
const root = document.createElement("div");
root.id = "overlay-root";
afterEach(() => main.push("overlay:clear", undefined));

const line = (text: string): SceneBeat => ({ kind: "narrate", text });
const ring = (x: number, label = ""): SceneBeat => ({
  kind: "shape",
  shape: "circle",
  coords: [
    [x, 200],
    [x + 30, 200],
  ],
  label,
});
function show(beats: SceneBeat[], more: Partial<OverlayShow> = {}): void {
  document.body.append(root);
  const viewBox = { w: 2 * window.innerWidth, h: 2 * window.innerHeight };
  main.push("overlay:show", { beats, viewBox, spoken: true, ...more });
}
const marks = () => root.querySelectorAll(".moxel-mark, .moxel-free").length;
interface Line {
  id?: number;
  text: string;
  prefetch?: true;
}
const said = () => (main.sent("overlayNarrate") as Line[]).filter(({ prefetch }) => !prefetch);
const nextLine = async () => {
  let lines: Line[] = [];
  await expect.poll(() => (lines = said()).length).toBe(1);
  return lines[0];
};

test("speaks each line with its own ink, in order", async () => {
  show([line("First."), ring(100), line("Second."), ring(300)]);
  const first = await nextLine();
  expect(first?.text).toBe("First.");
  await expect.poll(marks).toBe(1);
  await new Promise((done) => setTimeout(done, 900)); // the ring is drawn; its line is still being spoken
  expect([marks(), said()]).toEqual([1, []]);
  main.push("overlay:narrate-done", { id: first?.id });
  expect((await nextLine())?.text).toBe("Second.");
  await expect.poll(marks).toBe(2);
  expect(root.textContent).toBe(""); // a spoken line is not captioned
});

test("appends a streaming reply to its scene, and repeats nothing at its end", async () => {
  show([line("First."), ring(100)]);
  main.push("overlay:narrate-done", { id: (await nextLine())?.id });
  show([ring(100), ring(300)], { append: true });
  await expect.poll(marks).toBe(2);
  const ink = [...root.querySelectorAll("path")].map((path) => path.getAttribute("d"));
  show([line("First."), ring(100), ring(300), ring(500)], { paintedCount: 3 });
  await expect.poll(marks).toBe(3);
  const again = [...root.querySelectorAll("path")].map((path) => path.getAttribute("d"));
  expect(again.slice(0, ink.length)).toEqual(ink); // not even a wobble differs
  expect(said()).toEqual([]);
});

test("a cleared scene stops drawing and speaking", async () => {
  show([line("First."), ring(100), line("Second."), ring(300)]);
  const first = await nextLine();
  main.push("overlay:clear", undefined);
  main.push("overlay:narrate-done", { id: first?.id });
  await new Promise((done) => setTimeout(done, 100));
  expect([root.childElementCount, said()]).toEqual([0, []]);
});

test("captions unspoken lines, each replacing the last", async () => {
  show([line("First."), line("Second.")], { spoken: false });
  await expect.poll(() => root.textContent).toBe("First.");
  main.push("overlay:narrate-done", { id: (await nextLine())?.id });
  await expect.poll(() => root.textContent).toBe("Second.");
});

test("a scene stays while Moxel speaks and clears soon after", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  show([]);
  main.push("overlay:speech-start", { gen: 1 });
  await vi.advanceTimersByTimeAsync(120_000);
  expect(root.childElementCount).toBe(1);
  main.push("overlay:speech-end", { gen: 1 });
  const hold = sceneHoldMs({ active: false, endedSinceShow: true });
  await vi.advanceTimersByTimeAsync(hold - 1);
  expect(root.childElementCount).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(root.childElementCount).toBe(0);
  vi.useRealTimers();
});

test("draws a mark stroke by stroke, timed by its length", async () => {
  const k = 2;
  const path = (length: number, y: number): SceneBeat => ({
    kind: "shape",
    shape: "line",
    coords: [
      [20, y],
      [20 + length * k, y],
    ],
    label: "",
  });
  show([path(100, 100), path(900, 200)]);
  await expect.poll(marks).toBe(2);
  const strokes = [...root.querySelectorAll<SVGPathElement>(".moxel-mark-line")];
  expect(strokes.map((it) => Math.round(Number.parseFloat(it.style.animationDuration)))).toEqual([
    320, 800,
  ]);
});

test("writes a note stroke by stroke until it is complete", async () => {
  const inked = new Set<Node>();
  const seen = new MutationObserver((changes) =>
    changes.forEach(({ target }) => inked.add(target)),
  );
  seen.observe(root, { subtree: true, attributes: true, attributeFilter: ["d"] });
  show([{ kind: "text", x: 60, y: 400, text: "to" }]);
  const strokes = () => [...root.querySelectorAll<SVGPathElement>(".moxel-hand-note path")];
  const oWidth = () => strokes().at(-1)?.getBBox().width ?? 0;
  await expect.poll(oWidth).toBeGreaterThan(18);
  seen.disconnect();
  expect([...inked]).toEqual(strokes());
});

test("with reduced motion everything appears at once", async () => {
  const features = (value: string) => ({
    features: [{ name: "prefers-reduced-motion", value }],
  });
  await cdp().send("Emulation.setEmulatedMedia", features("reduce"));
  const words: SceneBeat = { kind: "text", x: 60, y: 400, text: "share it here" };
  show([ring(100, "Best month"), ring(300), words]);
  await expect.poll(marks).toBe(2);
  await expect.poll(() => root.querySelector(".moxel-hand-note path")).not.toBeNull();
  expect(root.querySelectorAll(".moxel-hand-note path[d]").length).toBeGreaterThanOrEqual(13);
  expect(root.getAnimations({ subtree: true })).toEqual([]);
  await cdp().send("Emulation.setEmulatedMedia", features(""));
});

test("places a line that names no mark beside the latest one", async () => {
  show([ring(100, "Jun"), { kind: "msg", text: "Best month" }]);
  const line = () => root.querySelector(".moxel-overlay-msg")?.getBoundingClientRect();
  await expect.poll(line).toBeDefined();
  expect(line()?.left).toBeLessThan(130);
});
