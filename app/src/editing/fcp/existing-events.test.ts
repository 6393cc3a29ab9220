/*
 * Checks the names of a library's events by both routes: from the package's folders while the
 * simulated Final Cut is closed, and from the application's inventory once it runs.
 */
import { mkdirSync } from "node:fs";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { existingEvents } from "./existing-events.ts";

const folder = testFolder();

test("a library's events are known while Final Cut is closed, too", async () => {
  const library = folder("Movies", "Films.fcpbundle");
  // A slash in an event's name is a colon on disk, so this folder must come back as "Oslo 1/2".
  mkdirSync(folder("Movies", "Films.fcpbundle", "Oslo 1:2"), { recursive: true });
  const { apps, state } = createFinalCut(folder());
  expect(await existingEvents(library, { apps })).toEqual(["Oslo 1/2"]);
  expect(await existingEvents(null, { apps })).toEqual([]);
  state.running = true;
  const rome = {
    name: "Rome",
    // Throws if anything reads the projects, since names alone are asked for.
    get projects(): never {
      throw new Error("years of projects take too long to read");
    },
  };
  state.libraries[0]?.events.push(rome);
  expect(await existingEvents(library, { apps })).toEqual(["Rome"]);
});
