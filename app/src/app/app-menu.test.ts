/*
 * Checks three parts of the app that share no state: the update item's label and action, the
 * ownership of the Escape shortcut, and the report of missing capabilities. The menu and
 * capability cases are single calls on plain data, while the Escape test is a sequence in which
 * each step relies on the claims left by the one before.
 */
import { expect, test } from "vitest";
import { updateMenuItem } from "./app-menu.ts";
import { capabilities, degradationSummary } from "./capabilities.ts";
import { createEscapeOwner } from "./escape-owner.ts";

test.each([
  { state: null, label: "Check for Updates…", does: null },
  { state: { status: "downloading", version: "2.0.0" }, label: "Check for Updates…", does: null },
  { state: { status: "error", version: null }, label: "Check for Updates…", does: "check" },
  {
    state: { status: "ready", version: "2.0.0" },
    label: "Restart to Update 2.0.0",
    does: "install",
  },
  { state: { status: "ready", version: "" }, label: "Restart to Update", does: "install" },
] as const)("the update item for $state", ({ state, label, does }) => {
  let done: string | null = null;
  const item = updateMenuItem(state, {
    onCheck: () => (done = "check"),
    onInstall: () => (done = "install"),
  });
  // A disabled item still has its click handler, so without this condition the "downloading" row
  // would record "check". A ready item leaves `enabled` undefined, which counts as enabled.
  if (item.enabled !== false) item.click?.();
  expect([item.label, done]).toEqual([label, does]);
});

test("Escape goes to the latest claim, and back to other apps once all are released", () => {
  const heard: string[] = [];
  let press: (() => void) | null = null;
  const escape = createEscapeOwner({
    register(fire) {
      // Refuses a second registration while one is held, so both claims have to share a single
      // one.
      if (press) return false;
      press = fire;
      return true;
    },
    unregister: () => void (press = null),
  });
  escape.claim("draw", () => heard.push("draw"));
  escape.claim("board", () => {
    heard.push("board");
    // The error must stay inside the owner, or the first `press` would fail the test.
    throw new Error("broken");
  });
  press!();
  escape.release("board");
  press!();
  expect(heard).toEqual(["board", "draw"]);

  press = null; // all global shortcuts were unregistered
  // "draw" is still claimed, so the shortcut has to be registered again. With no claims left, the
  // later call must register nothing.
  escape.lost();
  expect([escape.held(), press]).toEqual([true, expect.any(Function)]);
  escape.release("draw");
  expect([escape.held(), press]).toEqual([false, null]);
  escape.lost();
  expect(press).toBeNull();
});

test("reports drawing as degraded only when it is unavailable", () => {
  const line = "Moxel can’t draw on your screen right now.";
  expect(degradationSummary("darwin", { addons: { macOverlay: false } })).toBe(line);
  expect(degradationSummary("darwin", { addons: { macOverlay: true } })).toBe("");
  // Drawing through a window leaves out the `hardwareOverlay` entry, and a missing entry adds no
  // line.
  expect(degradationSummary("win32", { drawsVia: "window" })).toBe("");
  // An explicit null overrides the "native" default that macOS gets when the key is absent.
  expect(capabilities("darwin", { captureVia: null })["systemAudio"]?.supported).toBe(false);
  expect(capabilities("win32", { captureVia: "renderer" })["systemAudio"]?.note).toMatch(/window/);
});
