/*
 * Checks both ways of making a file for the Scratch library: adapting a check project that already
 * exists, and building a project from a clip's facts alone. The first test covers the names,
 * lengths and import options that are written, then the reason given for each refusal. The second
 * covers which clips fit and puts the finished file through the DTD check.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { checkProject, step } from "#dev/test-kit/video/check-project.ts";
import { checkFcpxml } from "../check-fcpxml.ts";
import { lutClipFits, lutName, lutProjectXml, scratchXml } from "./check-projects.ts";

const folder = testFolder();
const LIBRARY = "/Users/ana/Movies/Ottervale/Ottervale Scratch.fcpbundle";

test("a check project goes into the Scratch library and no other", () => {
  const text = checkProject([step({ name: "Skin even" })]);
  const made = scratchXml(text, {
    library: LIBRARY,
    lut: true,
    lutName: "Ottervale colour check 2",
    projectName: "Skin check (proof 2)",
  });
  if (!made.ok) throw new Error(made.why);
  expect(made).toMatchObject({
    project: "Skin check (proof 2)",
    lutProject: "Ottervale colour check 2",
  });
  expect(made.xml).toContain(
    'value="file:///Users/ana/Movies/Ottervale/Ottervale%20Scratch.fcpbundle/"',
  );
  // The frame duration is 1001/30000s, and two seconds are 59.94 of those frames. Rounded to 60,
  // they last 60060/30000s.
  expect(made.xml).toContain('start="3600/1s" duration="60060/30000s"');
  // An accepted file gives true here, so it would stand out in the list of reasons below.
  const why = (given: string, library = LIBRARY) => {
    const answer = scratchXml(given, { library });
    return answer.ok || answer.why;
  };
  // A second event brings a second closing tag, and the LUT project could then land in the wrong
  // one.
  const second = text.replace("</event>", '</event><event name="Two"></event>');
  expect([
    why(text, "/Movies/Films.fcpbundle"),
    why(text, `/Movies/Films.fcpbundle/Ottervale Scratch.fcpbundle`),
    why(made.xml),
    why(text.replace("<library>", '<library location="file:///Movies/Films.fcpbundle/">')),
    why(text.replace('version="1.11"', 'version="1.11" x="1"')),
    why(second),
    why(checkProject([])),
    why("<fcpxml>"),
  ]).toEqual([
    "not-scratch-library",
    "not-scratch-library",
    "names-a-library",
    "names-a-library",
    "not-a-check-project",
    "not-a-check-project",
    "not-a-check-project",
    "unreadable",
  ]);
  // Both calls end at the default name: the first lacks the space and suffix after the prefix, the
  // second holds a character that is not allowed.
  expect([lutName("Ottervale colour check"), lutName("Ottervale colour check <")]).toEqual([
    "Ottervale colour check",
    "Ottervale colour check",
  ]);
});

test("a Custom LUT check on a clip passes Final Cut's own DTD", async () => {
  const media = {
    file: "/Ana & Bo/Trip.mov",
    width: 1920,
    height: 1080,
    fps: 23.98,
    duration_s: 9,
  };
  // 23.98 lies 0.004 from the known rate 23.976. 23.99 lies 0.014 from it, beyond the tolerance of
  // 0.01.
  expect([lutClipFits(media), lutClipFits({ ...media, fps: 23.99 })]).toEqual([true, false]);
  expect(lutClipFits({ ...media, duration_s: 2 })).toBe(false);
  const made = lutProjectXml(media, { library: LIBRARY });
  if (!made.ok) throw new Error(made.why);
  // Two seconds are 47.95 frames of 1001/24000s, rounded to 48, and 48 × 1001 is 48048.
  expect(made).toMatchObject({ frameDuration: "1001/24000s", duration: "48048/24000s" });
  const { apps, appPath } = createFinalCut(folder());
  const file = folder("check.fcpxml");
  writeFileSync(file, made.xml.replace('version="1.10"', 'version="1.11"'));
  expect(await checkFcpxml(file, { apps, appPath })).toMatchObject({ ok: true });
});
