/*
 * Runs placeFor and placeMovie on real files, once in an empty folder and once over an old movie
 * with captions. The first rename of each working file is made to fail, yet both must land under
 * the chosen name with nothing else left in the folder.
 */
import { promises, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { diskError, replaceIn } from "#dev/test-kit/disk-errors.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { placeFor, placeMovie } from "./place-movie.ts";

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
  const scanned = new Set([place.work, captions]);
  replaceIn(promises, "rename", (move) => async (from, to) => {
    // `delete` returns true once for each path, so a second try reaches the real rename.
    if (scanned.delete(String(from))) throw diskError("EBUSY"); // as on Windows
    await move(from, to);
  });

  expect(await placeMovie(place, captions)).toEqual({
    file: folder("Trip.mp4"),
    hasCaptions: true,
  });
  expect(readdirSync(folder())).toEqual(["Trip.mp4", "Trip.srt"]);
  expect(readFileSync(folder("Trip.mp4"), "utf8")).toBe("movie");
});
