import { expect, test, vi } from "vitest";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import { createStudioPickers, nameOf } from "./pickers.ts";

function pickersFor(filePaths: string[] | Error) {
  const issued = createIssuedPaths();
  const showOpenDialog = vi.fn(async () => {
    if (filePaths instanceof Error) throw filePaths;
    return { canceled: filePaths.length === 0, filePaths };
  });
  const pickers = createStudioPickers({ dialog: { showOpenDialog }, window: () => null, issued });
  return { pickers, issued, showOpenDialog };
}

test("keeps the first cameras that were picked, and lets only those be read", async () => {
  const files = Array.from({ length: 11 }, (_, i) => `/clips/camera-${i}.mov`);
  const picked = ["/clips/a/../camera-0.mov", "relative.mov", "/clips/\0.mov", ...files];
  const { pickers, issued } = pickersFor(picked);
  const paths = files.slice(0, 8);
  expect(await pickers.pick("cameras")).toEqual({ ok: true, kind: "cameras", paths });
  expect(files.filter((file) => issued.has(file))).toEqual(paths);
});

test.each([
  { name: "a kind without a panel", kind: "toString", paths: ["/a.mov"], why: "bad-kind" },
  { name: "a cancelled panel", kind: "music", paths: [], why: "cancelled" },
  { name: "an unusable path", kind: "music", paths: ["a.mp3"], why: "cancelled" },
  { name: "a panel that fails", kind: "music", paths: new Error("no panel"), why: "failed" },
])("$name picks nothing", async ({ kind, paths, why }) => {
  const { pickers, issued } = pickersFor(paths);
  expect(await pickers.pick(kind)).toEqual({ ok: false, why });
  expect(issued.size()).toBe(0);
});

test.each([
  { use: "style", button: "Use Its Style" },
  { use: "colour", button: "Match Its Colour" },
] as const)("a video to match by its $use has its own panel", async ({ use, button }) => {
  const { pickers, showOpenDialog } = pickersFor(["/a.mov"]);
  await pickers.pick("reference", { use });
  expect(showOpenDialog).toHaveBeenCalledWith(expect.objectContaining({ buttonLabel: button }));
});

test.each([
  { path: "/Users/x/Music/Song.m4a", name: "Song.m4a" },
  { path: "/Users/x/Trip.fcpbundle/Day 1/Original Media", name: "Day 1" },
  { path: "/Users/x/\u200b", name: "Untitled" },
  { path: "Song.m4a", name: "" },
])("$path is shown as “$name”", ({ path, name }) => {
  expect(nameOf(path)).toBe(name);
});
