import { afterEach, expect, test, vi } from "vitest";
import { type NotchDemoHandle, NotchDemo, type Shape } from "./notch-demo.ts";

let demo: NotchDemoHandle | null = null;
afterEach(() => {
  demo?.destroy();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/** Mounts a preview whose place on screen and motion preference the test sets. */
function setUp(shape: Shape) {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  const stillness = Object.assign(new EventTarget(), { matches: false });
  vi.spyOn(window, "matchMedia").mockReturnValue(stillness as unknown as MediaQueryList);
  let report: (it: { isIntersecting: boolean }[]) => void = () => {};
  class Watcher {
    constructor(callback: typeof report) {
      report = callback;
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal("IntersectionObserver", Watcher);
  const host = document.createElement("div");
  demo = NotchDemo.mount(host, { shape });
  return {
    host,
    word: () => host.querySelector(".nd-word")?.textContent,
    scroll: (isIntersecting: boolean) => report([{ isIntersecting }]),
    reduceMotion: (matches: boolean) => {
      stillness.matches = matches;
      stillness.dispatchEvent(new Event("change"));
    },
  };
}

test.each([
  { stage: "listening", shape: "notch", size: [406.08, 32, 7.04, 14] },
  { stage: "thinking", shape: "notch", size: [406.08, 32, 5.68, 18] },
  { stage: "thinking", shape: "pill", size: [200, 40, 20, 20] },
] as const)("the $shape while $stage", ({ stage, shape, size }) => {
  const { width, height, top, bottom } = NotchDemo.stageSize(stage, shape);
  expect([width, height, top, bottom].map((it) => Number(it.toFixed(2)))).toEqual(size);
});

test("the stages follow each other only while the preview can be seen", () => {
  const { host, word, scroll } = setUp("notch");
  expect([word(), vi.getTimerCount()]).toEqual(["Listening", 0]);
  scroll(true);
  vi.advanceTimersByTime(2_600);
  expect(word()).toBe("Thinking");
  scroll(false);
  expect([vi.getTimerCount(), word()]).toEqual([0, "Thinking"]);
  scroll(true);
  demo?.setAway(true);
  expect([vi.getTimerCount(), host.className]).toEqual([0, "is-still"]);
  demo?.setAway(false);
  vi.advanceTimersByTime(1_400 + 3_200);
  expect(word()).toBe("Listening");
  expect(NotchDemo.mount(host, { shape: "notch" })).toBeNull();
});

test("reduced motion shows the first stage, standing still", () => {
  const { host, word, scroll, reduceMotion } = setUp("pill");
  scroll(true);
  vi.advanceTimersByTime(2_600);
  reduceMotion(true);
  expect([word(), vi.getTimerCount()]).toEqual(["Listening", 0]);
  reduceMotion(false);
  vi.advanceTimersByTime(2_600);
  expect([word(), host.querySelector(".nd-cutout")]).toEqual(["Thinking", null]);
});
