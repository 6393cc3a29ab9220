/*
 * Mounts the real office in a Chromium page and checks what a user would meet there: words,
 * layout, focus, pixels and the switch between 2D and 3D. Each test gets its office from `open`,
 * which also keeps it in `office` for the clean-up. Tests then act through the returned `hq` or
 * through DOM events, and read the result from the page. Much of the office reacts later, in a
 * frame or a promise, so those tests wait for a state instead of reading it at once.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import { skipDrawing } from "#dev/test-kit/page/skip-drawing.ts";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import "#page/look/tokens.css";
import "../../moxel/character/moxel.css";
import "../../moxel/character/world/world.css";
import "../team-world.css";
import { Moxel3DStills } from "../../moxel3d-stills/index.ts";
import { type Hq, type HqOptions, TeamWorldView } from "./index.ts";

/**
 * Holds only the office opened last. A test that opens two has to destroy the first one itself.
 */
let office: Hq | null = null;

/**
 * The seed and the clock are fixed, at 10:00 on 12 May 2026 (months count from 0), so that runs
 * are alike. `options` is spread last and can replace both.
 */
function open(options: HqOptions = {}) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "width: 760px; height: 560px";
  const now = () => new Date(2026, 4, 12, 10);
  office = TeamWorldView.mount(host, { seed: 5, now, ...options });
  office.setActive(true);
  return { host, hq: office, figures: () => [...host.querySelectorAll(".tw-moxel")] };
}

beforeAll(() => browser.viewport(800, 600));
beforeEach(skipDrawing);

// The office is destroyed while its elements are still in the page. Emptying the body then also
// removes what a test added beside the host.
afterEach(() => {
  office?.destroy();
  document.body.replaceChildren();
});

test("a finished task is announced, and everything stops with the page", async () => {
  const { host, hq, figures } = open();
  const { id } = hq.addTask({ title: "Reply to <b>Priya</b>" });
  // Runs 120 steps of 0.25 at once, so the simulation gets 30 further without the test waiting for
  // it.
  for (let t = 0; t < 30; t += 0.25) hq.sim.step(0.25);
  // The tag has to show up as text. Had the title been parsed as HTML, `textContent` would read
  // "Reply to Priya" and this would time out.
  await vi.waitUntil(() =>
    host.querySelector(".tw-say:not([hidden])")?.textContent?.includes("<b>Priya"),
  );
  hq.finishTask(id);
  await vi.waitUntil(() =>
    host.querySelector(".tw-live")?.textContent?.endsWith("finished “Reply to <b>Priya</b>”."),
  );
  // The spy is set before the office is paused, so that a loop which keeps asking for frames
  // during the 200 ms is caught.
  const frames = vi.spyOn(window, "requestAnimationFrame");
  hq.setActive(false);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(frames).not.toHaveBeenCalled();
  expect(figures().flatMap((it) => it.getAnimations({ subtree: true }))).toEqual([]);
});

test("the five are drawn in 3D where the computer can, and in 2D where it cannot", async () => {
  const asked = vi.spyOn(HTMLCanvasElement.prototype, "getContext");
  const { host, hq, figures } = open({ look: () => "3d" });
  // `contexts` and `calls` run in parallel, so index `i` finds the kind of context that each
  // canvas was asked for.
  const widths = () =>
    asked.mock.contexts
      .filter((_, i) => asked.mock.calls[i]?.[0] === "webgl2")
      .map((canvas) => Number(Object(canvas).width));
  // The room asks first, and then the figures, with a canvas of a few pixels. A software renderer is refused.
  await vi.waitUntil(() => widths().length > 1);
  expect(widths()[1]).toBeLessThan(32);
  expect(figures().every((it) => it.checkVisibility({ visibilityProperty: true }))).toBe(true);
  hq.destroy();
  host.remove();

  acceptSoftwareGpu();
  let look = "3d";
  const second = open({ look: () => look });
  await vi.waitUntil(() => second.host.classList.contains("is-3d"));
  expect(second.figures().some((it) => it.checkVisibility({ visibilityProperty: true }))).toBe(
    false,
  );
  // The look is asked for again when the office becomes active, so the new value needs this pause
  // and return.
  second.hq.setActive(false);
  look = "2d";
  second.hq.setActive(true);
  await vi.waitUntil(() => !second.host.classList.contains("is-3d"));
  expect(second.host.querySelector(".tw-moxels-3d")).toBeNull();
});

test("the team's faces follow the look whenever the page is shown", async () => {
  const paint = vi.spyOn(Moxel3DStills, "paint");
  let look = "3d";
  const { host, hq } = open({ look: async () => look });
  const faces = [...host.querySelectorAll(".tw-face")];
  // Waits for exactly one call per face, then empties the list, so that the next round counts from
  // zero again.
  const painted = async () => {
    await vi.waitUntil(() => paint.mock.calls.length === faces.length);
    return paint.mock.calls.splice(0);
  };
  const skins = ["turquoise", "coral", "yellow", "purple", "white"];
  expect(await painted()).toEqual(skins.map((skin, i) => [faces[i], skin, "3d"]));
  hq.setActive(false);
  look = "2d";
  hq.setActive(true);
  expect(await painted()).toContainEqual([faces[1], "coral", "2d"]);
});

test("the office is never black, neither when it opens nor when its size changes", async () => {
  vi.restoreAllMocks(); // draws
  const { host } = open();
  const canvas = host.querySelector<HTMLCanvasElement>(".tw-office");
  const stage = canvas?.parentElement;
  if (!canvas || !stage) throw new Error("no office");
  /** What the browser is about to show: this observer runs after the office's own, and before the paint. */
  const shown = new Promise<number[]>((resolve) => {
    // Takes two samples: one from the call that follows `observe`, one after the host shrinks from
    // 760 to 700 pixels. The shrinking waits for a frame, so that it gets a notice of its own.
    const seen: number[] = [];
    new ResizeObserver(() => {
      const pen = document.createElement("canvas").getContext("2d");
      pen?.drawImage(canvas, 0, 0);
      // Reads the red part of one pixel. A missing 2D context counts as 0 and fails the test, like
      // black.
      seen.push(pen?.getImageData(9, 9, 1, 1).data[0] ?? 0);
      if (seen.length === 2) resolve(seen);
      else requestAnimationFrame(() => (host.style.width = "700px"));
    }).observe(stage);
  });
  expect(Math.min(...(await shown))).toBeGreaterThan(100);
});

test("the office comes back while it is on screen, after the GPU was reset", async () => {
  const { host } = open();
  const office = () => host.querySelector<HTMLCanvasElement>(".tw-office");
  const first = office();
  first?.getContext("webgl2")?.getExtension("WEBGL_lose_context")?.loseContext();
  // Only the next request gets null, and later ones reach the real method. The office therefore
  // has to try more than once.
  vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValueOnce(null); // not ready yet
  // Recovery shows as a new canvas element, which is why `office` looks it up afresh on each call.
  await vi.waitUntil(() => office() !== first);
  expect(office()?.getContext("webgl2")?.isContextLost()).toBe(false);
});

test("a notice of the window lies above the office's cards", () => {
  const { host } = open();
  const notice = document.body.appendChild(document.createElement("div"));
  const at = host.querySelector(".tw-side")?.getBoundingClientRect() ?? new DOMRect();
  const place = `left: ${at.x}px; top: ${at.y}px; width: 99px; height: 29px`;
  notice.style.cssText = `position: absolute; z-index: 1; ${place}`;
  // The notice sits directly in the body with a z-index of 1, so this holds only if no card is
  // stacked above that level. The point lies 9 pixels inside both boxes.
  expect(document.elementFromPoint(at.x + 9, at.y + 9)).toBe(notice);
});

test("a long list of edits hides neither the office nor the team", () => {
  const { host, hq } = open();
  const actions = [{ id: "changes" as const, label: "Ask for changes" }];
  const card = { title: "Editing Boats", line: "Delivered", state: "done", live: false, actions };
  for (const runId of ["a", "b", "c", "d", "e", "f"])
    hq.setRun(runId, { ...card, runId, story: null });
  const box = (part: string) => host.querySelector(part)?.getBoundingClientRect() ?? new DOMRect();
  expect(box(".tw-side").bottom).toBeLessThanOrEqual(box(".tw-team").top);
  expect(box(".tw-stage").right).toBeLessThanOrEqual(box(".tw-side").left);
  expect(box(".tw-stage").width).toBeGreaterThan(400);
});

test("the office is drawn at the sharpness of the display that the window was moved to", async () => {
  const { host } = open();
  const canvas = host.querySelector<HTMLCanvasElement>(".tw-office");
  const before = canvas?.width ?? 0;
  vi.stubGlobal("devicePixelRatio", 2 * devicePixelRatio);
  // Nothing but the ratio changes here, neither the host's size nor the page, so the office has to
  // notice the ratio itself.
  await vi.waitUntil(() => canvas?.width === 2 * before);
  vi.unstubAllGlobals();
});

test.each([
  { name: "a refused change goes back into its field", isTaken: false, words: "Make it shorter" },
  { name: "a change that is taken leaves its field", isTaken: true, words: "" },
])("$name", async ({ isTaken, words }) => {
  const { host, hq } = open({ onAction: async () => isTaken });
  const actions = [{ id: "changes" as const, label: "Ask for changes" }];
  const card = { title: "Editing Boats", line: "Delivered", state: "done", live: false, actions };
  hq.setRun("a", { ...card, runId: "a", story: null });
  host.querySelector<HTMLElement>(".tw-actions button")?.click();
  const form = host.querySelector<HTMLFormElement>(".tw-changes");
  const field = form?.querySelector("input");
  if (field) field.value = "Make it shorter";
  form?.requestSubmit();
  // A timer runs after the pending promise callbacks, so the answer of `onAction` has been dealt
  // with by then.
  await new Promise((resolve) => setTimeout(resolve));
  expect([field?.value, form?.hidden]).toEqual([words, isTaken]);
});

test("an edit's buttons change without taking the focus off its card", () => {
  const { host, hq } = open();
  const card = { runId: "a", title: "Editing Boats", line: "", state: "", live: true, story: null };
  const [carryOn, stop, what] = [
    { id: "carry-on" as const, label: "Carry on" },
    { id: "stop" as const, label: "Stop" },
    { id: "what" as const, label: "What did the team do?" },
  ];
  hq.setRun("a", { ...card, actions: [carryOn, stop, what] });
  host.querySelector<HTMLElement>(".tw-actions button:nth-child(2)")?.focus();
  // The same run id updates the card in place. "Stop" keeps the focus while the button before it
  // goes. When "Stop" goes too, the focus has to land on the button that is left.
  hq.setRun("a", { ...card, actions: [stop, what] });
  expect(document.activeElement?.textContent).toBe("Stop");
  hq.setRun("a", { ...card, actions: [what] });
  expect(document.activeElement?.textContent).toBe("What did the team do?");
});
