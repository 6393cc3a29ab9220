import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { findCaptionTitle } from "#main/editing/catalog/caption-title.ts";
import { buildFinalCutCatalog } from "#main/editing/catalog/final-cut/index.ts";
import { createCatalogStore, type Verification } from "#main/editing/catalog/store.ts";
import { packTimeline } from "#main/editing/readback/pack-timeline.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createTimelineReader } from "./read-timeline.ts";
import { learnFromTimeline } from "./timeline-seen.ts";

const folder = testFolder();

test("a title's control that Final Cut exported may be set in the next edit's captions", async () => {
  const { apps, appPath } = createFinalCut(folder());
  const now = () => Date.UTC(2026, 0, 5);
  const built = await buildFinalCutCatalog({ apps, appPath, home: null, now, auval: false });
  if (!built.ok) throw new Error(built.reason);
  const store = createCatalogStore({ dir: folder("catalogs"), now });
  const controls = () => {
    const verified = store.loadVerified();
    const found = findCaptionTitle({ want: { kind: "finalcut" }, appPath, verified });
    if (!found.ok) throw new Error(found.reason);
    return found.template;
  };
  const { uid, controls: before } = controls();
  expect(before.animation?.verified).toBe("candidate");

  const text = `<fcpxml version="1.11"><resources><effect id="r2" uid="${uid}"/></resources>
    <title ref="r2"><param name="Animation Style" key="${before.animation?.key}" value="1"/></title></fcpxml>`;
  const fact = { gz_b64: gzipSync(text).toString("base64") };
  const catalogs = {
    checkedFinalCut: async () => built.catalog,
    markVerified: (record: Verification) => store.markVerified(record),
  };
  await learnFromTimeline({ clock: { ...systemClock, now }, dataFolder: folder() }, catalogs, fact);
  expect(controls().controls).toMatchObject({
    animation: { verified: "used" },
    position: { verified: "candidate" },
  });
});

test("an edit doesn't wait until Final Cut's templates are read again", async () => {
  const text = `<fcpxml version="1.11"><resources><effect id="r2" name="Custom LUT" uid="lut-1"/></resources>
    <filter-video ref="r2"><param name="LUT" key="9/1" value="/Luts/Sea.cube"/></filter-video></fcpxml>`;
  const about = { file: "Trip.fcpxml", version: "1.11", route: "walkthrough", at: 0 } as const;
  const fact = packTimeline(Buffer.from(text), about);
  const read = createTimelineReader(
    { clock: systemClock, dataFolder: folder() },
    {
      catalogs: {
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
