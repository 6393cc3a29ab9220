/*
 * Drives the simulated Final Cut Pro through the desktop with real media files. setUp makes a
 * short movie, starts the app and returns helpers; edit writes the FCPXML that goes in. The tests
 * then check what comes out: the status text, the exported files and the state saved in the
 * editors folder.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { expect, test, vi } from "vitest";
import { FCP, FINAL_CUT_ID } from "#dev/desktop/apps/final-cut.ts";
import { clickOn, pressKeys } from "#dev/test-kit/at-desktop.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { ffmpeg, ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { readFinalCut, runFinalCut } from "./final-cut-desk.ts";
import { readProjects } from "./timeline-file.ts";

const folder = testFolder();

/**
 * Lays the given source ranges end to end. For [0, 2] and [3, 4] the clips get the offsets 0 and
 * 2, and the sequence lasts 3 s.
 */
function edit(media: string, seconds: readonly (readonly [from: number, to: number])[]): string {
  let offset = 0;
  const clips = seconds.map(([from, to]) => {
    const clip = `<asset-clip ref="r2" offset="${offset}s" name="Trip" start="${from}s" duration="${to - from}s"/>`;
    offset += to - from;
    return clip;
  });
  return `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s" width="64" height="36"/>
<asset id="r2" name="Trip" start="0s" duration="6s" hasVideo="1" hasAudio="1" format="r1"><media-rep kind="original-media" src="${pathToFileURL(media).href}"/></asset></resources>
<library><event name="Ottervale"><project name="Trip (Ottervale r1)"><sequence format="r1" duration="${offset}s"><spine>${clips.join("")}</spine></sequence></project></event></library></fcpxml>`;
}

function setUp() {
  const media = folder("Trip & home.mov");
  const sources = "-f lavfi -i testsrc=s=64x36:r=25:d=6 -f lavfi -i sine=d=6";
  // The movie lasts 6 s, the same as the asset's duration in edit. Keep the two equal, as the test
  // of a range that is too long depends on it.
  ffmpeg(`${sources} -c:v libx264 -c:a aac`, media);
  const desktop = createDesktop(scenes.editing);
  runFinalCut(desktop, folder("editors"));
  const pid = desktop.state.scene.apps.find(({ ids }) => ids.mac === FINAL_CUT_ID)?.pid ?? 0;
  // An import finishes without waiting for anything, so the status can be read right after the
  // file is opened.
  const importFile = (text: string) => {
    writeFileSync(folder("edit.fcpxml"), text);
    desktop.openFile(pid, folder("edit.fcpxml"));
    return desktop.read(FCP.status);
  };
  /** The steps that an export takes from its save panel on. */
  const saveAs = (name: string) => {
    // The name is typed first, then the folder in a field of its own. The first return accepts the
    // folder and the second saves.
    desktop.type(name);
    pressKeys(desktop, "cmd", "shift", "g");
    desktop.type(folder("out"));
    pressKeys(desktop, "return");
    pressKeys(desktop, "return");
  };
  // The export writes straight into this folder and does not create it.
  mkdirSync(folder("out"), { recursive: true });
  return { media, desktop, importFile, saveAs };
}

test("a project is imported, changed by hand and exported with the keyboard alone", async () => {
  const { media, desktop, importFile, saveAs } = setUp();
  expect(
    importFile(
      edit(media, [
        [0, 2],
        [3, 4],
      ]),
    ),
  ).toBe("Imported Trip (Ottervale r1)");
  expect(desktop.read(FCP.timeline)).toBe("No project is open");
  clickOn(desktop, "Trip (Ottervale r1)");
  expect(desktop.read(FCP.timeline)).toBe("Trip (Ottervale r1)");

  pressKeys(desktop, "cmd", "e");
  pressKeys(desktop, "return");
  saveAs("Movie");
  // A movie is rendered in the background, so the test has to wait for its file. The XML export
  // below is written at once.
  await vi.waitUntil(() => existsSync(folder("out", "Movie.mov")));
  expect(Number(ffprobe(folder("out", "Movie.mov")).format.duration)).toBeCloseTo(3, 1);

  // Clips are labelled with their length. This is the second one, from 3 s to 4 s, so deleting it
  // leaves the 2 s checked below.
  clickOn(desktop, "0:01");
  clickOn(desktop, "Trim");
  clickOn(desktop, "Delete Clip");
  pressKeys(desktop, "cmd", "shift", "slash");
  desktop.type("Export XML");
  pressKeys(desktop, "return");
  saveAs("Timeline");
  const [project] = readProjects(readFileSync(folder("out", "Timeline.fcpxml"), "utf8"));
  expect(project).toMatchObject({ name: "Trip (Ottervale r1)", length: { num: 2, den: 1 } });
  expect(readFinalCut(folder("editors"))?.libraries[0]?.events).toHaveLength(1);
});

test("an edit whose media is missing or too short is not imported", () => {
  const { media, importFile } = setUp();
  expect(importFile(edit(folder("gone.mov"), [[0, 1]]))).toContain("is missing");
  expect(importFile(edit(media, [[4, 9]]))).toContain("reaches past the end");
  // Read back from disk: a refused import saves too, with its projects taken out again and the
  // event left in place.
  expect(readFinalCut(folder("editors"))?.libraries[0]?.events[0]?.projects).toEqual([]);
});
