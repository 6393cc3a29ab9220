/*
 * Checks that reading a Final Cut timeline returns, and that its LUT is kept, while the catalog of
 * templates is still being read.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { packTimeline } from "#main/editing/readback/pack-timeline.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createTimelineReader } from "./read-timeline.ts";

const folder = testFolder();

test("an edit doesn't wait until Final Cut's templates are read again", async () => {
  // The effect's uid "lut-1" and the parameter's key "9/1" together form the entry "lut-1#9/1"
  // that the last line looks for.
  const text = `<fcpxml version="1.11"><resources><effect id="r2" name="Custom LUT" uid="lut-1"/></resources>
    <filter-video ref="r2"><param name="LUT" key="9/1" value="/Luts/Sea.cube"/></filter-video></fcpxml>`;
  const about = { file: "Trip.fcpxml", version: "1.11", route: "walkthrough", at: 0 } as const;
  const fact = packTimeline(Buffer.from(text), about);
  const read = createTimelineReader(
    { clock: systemClock, dataFolder: folder() },
    {
      catalogs: {
        // Never settles. If the reader waited for the catalog, the test would time out at `await
        // read`.
        checkedFinalCut: () => new Promise(() => {}),
        markVerified: () => ({ ok: true, keys: 0 }),
      },
      say: () => {},
      read: async () => ({ ok: true, route: "walkthrough", line: "", ...(fact && { fact }) }),
    },
  );
  const { signal } = new AbortController();
  const request = { editor: "finalcut", project: "Trip", dir: folder(), signal } as const;
  expect(await read(request)).toMatchObject({ ok: true });
  // The film's colours may use it at once.
  expect(readFileSync(folder("editing", "story-harvest.json"), "utf8")).toContain("lut-1#9/1");
});
