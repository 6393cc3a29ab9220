/*
 * Drives a simulated desktop by key presses alone: it imports an edit into the desktop's Resolve,
 * tries the same import again, then exports a movie. The steps lean on one another, because the
 * export takes the timeline that the first import left open. Results are checked in the window's
 * fields, in the state saved on disk and in the finished movie.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { RS } from "#dev/desktop/apps/resolve.ts";
import { pressKeys } from "#dev/test-kit/at-desktop.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { shortEdit } from "#dev/test-kit/video/short-edit.ts";
import { readResolve, runResolve } from "./resolve-desk.ts";

const folder = testFolder();
const NAME = "Trip & home (Ottervale r1)";

test("a timeline is imported and exported with the keyboard alone, and never twice", async () => {
  const desktop = createDesktop(scenes.grading);
  runResolve(desktop, folder("editors"));
  const goTo = (path: string) => {
    pressKeys(desktop, "cmd", "shift", "g");
    desktop.type(path);
    pressKeys(desktop, "return");
  };
  const importEdit = () => {
    pressKeys(desktop, "cmd", "shift", "i");
    goTo(folder("edit.fcpxml"));
    pressKeys(desktop, "return");
    pressKeys(desktop, "return");
  };
  writeFileSync(folder("edit.fcpxml"), shortEdit(folder(), NAME));
  importEdit();
  expect(desktop.read(RS.open)).toBe(NAME);
  importEdit();
  expect(desktop.read(RS.status)).toContain("exists already");
  // The user's own film stays first, and the refused second import added nothing.
  expect(readResolve(folder("editors"))?.timelines.map(({ name }) => name)).toEqual([
    "Harbour film v3",
    NAME,
  ]);

  mkdirSync(folder("out"));
  pressKeys(desktop, "cmd", "alt", "e");
  pressKeys(desktop, "return");
  goTo(folder("out"));
  pressKeys(desktop, "return");
  const movie = join(folder("out"), `${NAME}.mov`);
  // The save starts the render without waiting for it, so the file is polled for.
  await vi.waitUntil(() => existsSync(movie));
  expect(Number(ffprobe(movie).format.duration)).toBeCloseTo(2, 1);
});
