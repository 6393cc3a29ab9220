/*
 * Checks that a movie and its captions still reach their chosen names when the first attempt to
 * move each one fails. The real `rename` does the work, behind a mock that refuses each file once.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { rename } from "node:fs/promises";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { placeFor, placeMovie } from "./place-movie.ts";

// Uses real files, and injects the error of a file that a virus scanner has open on Windows.
vi.mock("node:fs/promises", { spy: true });
// Waits made through this module end at once, so trying again costs the test no time.
vi.mock("node:timers/promises", () => ({ setTimeout: async () => undefined }));
const folder = testFolder();

test.each([
  { name: "a new movie", there: [] },
  { name: "a movie that replaces the old one", there: ["Trip.mp4", "Trip.srt"] },
])("$name keeps its name and its captions under a virus scan", async ({ there }) => {
  for (const name of there) writeFileSync(folder(name), "old");
  const place = placeFor(folder("Trip.mp4"), { reads: [], withCaptions: true });
  const captions = folder("work.srt");
  writeFileSync(place.work, "movie");
  writeFileSync(captions, "captions");
  // `delete` is true only the first time a path is seen, so each file fails once with EBUSY and
  // then moves.
  const scanned = new Set([place.work, captions]);
  const { rename: move } = await vi.importActual<{ rename: typeof rename }>("node:fs/promises");
  vi.mocked(rename).mockImplementation(async (from, to) => {
    if (scanned.delete(String(from))) throw Object.assign(new Error("held"), { code: "EBUSY" });
    await move(from, to);
  });

  expect(await placeMovie(place, captions)).toEqual({
    file: folder("Trip.mp4"),
    hasCaptions: true,
  });
  // The exact list also shows that no working file stays behind.
  expect(readdirSync(folder())).toEqual(["Trip.mp4", "Trip.srt"]);
  expect(readFileSync(folder("Trip.mp4"), "utf8")).toBe("movie");
});
