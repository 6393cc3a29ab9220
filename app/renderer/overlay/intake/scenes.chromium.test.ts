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

test("each line is said with its own ink, one after another", async () => {
  show([line("First."), ring(100), line("Second."), ring(300)]);
  const first = await nextLine();
  expect(first?.text).toBe("First.");
  await expect.poll(marks).toBe(1);
  await new Promise((done) => setTimeout(done, 900)); // the ring stands; its line is still being said
  expect([marks(), said()]).toEqual([1, []]);
  main.push("overlay:narrate-done", { id: first?.id });
  expect((await nextLine())?.text).toBe("Second.");
  await expect.poll(marks).toBe(2);
  expect(root.textContent).toBe(""); // what is heard is not written as well
});

test("a reply that goes on joins its scene; at its end nothing is drawn or said again", async () => {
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

test("a cleared scene neither draws nor speaks on", async () => {
  show([line("First."), ring(100), line("Second."), ring(300)]);
  const first = await nextLine();
  main.push("overlay:clear", undefined);
  main.push("overlay:narrate-done", { id: first?.id });
  await new Promise((done) => setTimeout(done, 100));
  expect([root.childElementCount, said()]).toEqual([0, []]);
});

test("lines that nobody will hear are written, one in place of the other", async () => {
  show([line("First."), line("Second.")], { spoken: false });
  await expect.poll(() => root.textContent).toBe("First.");
  main.push("overlay:narrate-done", { id: (await nextLine())?.id });
  await expect.poll(() => root.textContent).toBe("Second.");
});

test("a scene stays while he speaks and leaves soon after", async () => {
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

test("a mark grows line by line, as long as its length asks", async () => {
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

test("a note is written one stroke after another, and stands whole at its end", async () => {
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

test("with reduced motion everything is simply there", async () => {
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

test("a line that names none of his marks stands by the one just drawn", async () => {
  show([ring(100, "Jun"), { kind: "msg", text: "Best month" }]);
  const line = () => root.querySelector(".moxel-overlay-msg")?.getBoundingClientRect();
  await expect.poll(line).toBeDefined();
  expect(line()?.left).toBeLessThan(130);
});
