import { beforeEach, expect, test, vi } from "vitest";
import type { Beat } from "../script/beats/beat.ts";
import { type PaneAvatar, SketchPane } from "./sketchpane.ts";

let log: string[] = [];
const avatar = (): PaneAvatar => ({
  el: document.createElement("i"),
  morph: (shape, how) =>
    void log.push([shape, how?.angle].filter((it) => it !== undefined).join(" ")),
  setMood: () => {},
  setBouncing: () => {},
  destroy: () => void log.push("gone"),
});
const circle: Beat = {
  kind: "shape",
  shape: "circle",
  coords: [
    [200, 100],
    [200, 100],
  ],
  label: "here",
};
const arrow: Beat = {
  kind: "shape",
  shape: "arrow",
  coords: [
    [200, 100],
    [200, 300],
  ],
  label: "",
};
beforeEach(() => {
  log = [];
  vi.useFakeTimers();
});

test("plays beats in order while the avatar follows, and rests at the end", () => {
  const pane = new SketchPane({ speed: 2, avatar, playCue: (cue) => void log.push(cue) });
  document.body.append(pane.el);
  pane.render([circle, { kind: "msg", text: "Look" }, arrow]);
  expect(pane.getSvg().querySelector("circle")?.getAttribute("r")).toBe("6");
  expect(pane.getSvg().getAttribute("viewBox")).toBe("176 76 120 248");
  expect(pane.el.textContent).not.toContain("Look");
  vi.advanceTimersByTime(700);
  expect(pane.el.textContent).toContain("Look");
  vi.advanceTimersByTime(1_400);
  expect(log).toEqual(["sketch-start", "ring", "arrow 90", "idle", "sketch-done"]);
  pane.destroy();
});

test("a new script ends the old one, and nothing runs on once it is destroyed", () => {
  const pane = new SketchPane({ avatar });
  pane.render([circle, arrow]);
  vi.advanceTimersByTime(1_000);
  pane.render([arrow]);
  vi.advanceTimersByTime(1_000);
  expect(log).toEqual(["ring", "arrow 90"]);
  pane.destroy();
  pane.destroy();
  vi.advanceTimersByTime(10_000);
  expect(log).toEqual(["ring", "arrow 90", "gone"]);
});
