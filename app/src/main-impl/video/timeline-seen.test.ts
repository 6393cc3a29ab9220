import { gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { findCaptionTitle } from "#main/editing/catalog/caption-title.ts";
import { buildFinalCutCatalog } from "#main/editing/catalog/final-cut/index.ts";
import { createCatalogStore, type Verification } from "#main/editing/catalog/store.ts";
import { systemClock } from "#main/shared/clock.ts";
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
