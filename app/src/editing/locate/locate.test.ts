import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { axTarget } from "#dev/test-kit/agent/app-scene.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { AxTarget } from "#main/screen/ax/reader/types.ts";
import { clipFromScene, libraryOf, locateRecording, said, timecodeSeconds } from "./index.ts";

const folder = testFolder();
const NTSC = { num: 1001, den: 30_000 };

test.each([
  ["00:08:50:06", null, { seconds: 530, exact: false }],
  ["00:01:00;02", NTSC, { seconds: 60.06, exact: true }],
  ["00:10:00;00", NTSC, { seconds: 599.9994, exact: true }],
  ["00:00:01:12", { num: 1, den: 25 }, { seconds: 1.48, exact: true }],
  ["00:00:01:30", NTSC, null],
  ["8:50", null, null],
])("the label %s at %j lasts %j", (label, frame, length) => {
  const read = timecodeSeconds(label, frame);
  expect(read && { ...read, seconds: Math.round(read.seconds * 1e4) / 1e4 }).toEqual(length);
});

test.each([
  ["/V/Lib.fcpbundle/Trip/Original Media/C0004.mp4", { name: "Lib", originalMedia: true }],
  ["/V/Lib.fcpbundle/Trip/Original Media/x/C0004.mp4", { event: "Trip", originalMedia: false }],
  ["/V/Lib.fcpbundle/CurrentVersion.flexolibrary/x", null],
  ["/V/C0004.mp4", null],
])("%s sits in a library", (file, place) => {
  const read = libraryOf(file);
  if (place) expect(read).toMatchObject(place);
  else expect(read).toBeNull();
});

test("a name is said in one line", () => {
  expect(said("A\u202e\u200b long\u2028 name\u0007")).toBe("A long name");
  expect(said("ABCDEF", 4)).toBe("ABC…");
});

// ---- The timeline

const target = (given: Partial<AxTarget>) =>
  axTarget({ role: "AXLayoutItem", path: "Timeline", ...given });
const timeline = (...targets: Partial<AxTarget>[]) => ({
  app: "com.apple.FinalCut",
  targets: targets.map(target),
});
const piece = (name: string, value: string, selected = false) => ({ label: name, value, selected });

test("the selected clip is meant, with its longest piece", () => {
  const scene = timeline(
    piece("Gap:Gap", "00:00:01:00", true),
    piece("C0004 - Synchronized Clip", "00:00:05:00", true),
    piece("C0004 - Synchronized Clip", "00:08:50:06"),
    piece("C0005", "00:09:00:00"),
  );
  expect(clipFromScene(scene)).toEqual({
    name: "C0004 - Synchronized Clip",
    base: "C0004",
    kind: "sync",
    seconds: 530,
    exact: false,
  });
  expect(clipFromScene({ ...scene, app: "com.apple.Safari" })).toBeNull();
  const two = timeline(piece("C0004", "00:00:05:00", true), piece("C0005", "00:00:05:00", true));
  expect(clipFromScene(two)).toBeNull();
});

test("a clip is named by its own name field, and only with a picture", () => {
  const at = (x: number) => ({ x, y: 0, w: 100, h: 50 });
  const parts = (x: number, name: string) => [
    { label: "Clip", value: "00:00:05:00", bounds: at(x) },
    { role: "AXTextField", help: "item name", value: name, path: "Timeline > Clip", bounds: at(x) },
  ];
  const image = { role: "AXImage", path: "Timeline > Clip", bounds: at(0) };
  // The second one is a title: it has no picture of its own.
  expect(clipFromScene(timeline(...parts(0, "C0004"), image, ...parts(200, "Hello")))?.name).toBe(
    "C0004",
  );
});

// ---- The recording

/** Files by path below the test's folder; a link names its target after "->". */
function disk(...paths: string[]): string {
  const root = folder();
  for (const path of paths) {
    const [name = "", to] = path.split(" -> ");
    mkdirSync(dirname(join(root, name)), { recursive: true });
    if (to) symlinkSync(join(root, to), join(root, name));
    else writeFileSync(join(root, name), "x");
  }
  mkdirSync(join(root, "Movies"), { recursive: true });
  return root;
}

const MEDIA = "Lib.fcpbundle/Trip/Original Media";

function locate(root: string, clip: object | null, request: object = {}, lengths = {}) {
  const seconds = new Map<string, number>(Object.entries(lengths));
  return locateRecording(
    { libraries: [join(root, "Lib.fcpbundle")], ...(clip && { clip }), ...request },
    {
      movies: join(root, "Movies"),
      probe: async (file) => ({ duration_s: seconds.get(file.split("/").at(-1) ?? "") ?? 60 }),
    },
  );
}

test("one file with the clip's own name is taken, through its link, with the sound beside the link", async () => {
  const root = disk("Card/C0004.mp4", `${MEDIA}/C0004.mp4 -> Card/C0004.mp4`, `${MEDIA}/C0004.wav`);
  const answer = await locate(root, { name: "C0004", seconds: 50 });
  expect(answer).toMatchObject({
    status: "located",
    recording: { file: join(root, "Card/C0004.mp4"), linked: true, match: "exact" },
    in_library: { event: "Trip", original_media: true },
    companions: [{ name: "C0004.wav", from: "original-media" }],
    voice: { use: "companion", index: 0 },
    question: { id: "locate-voice", default: "a" },
    resultFolder: { dir: join(root, "Movies/Ottervale/C0004"), exists: false },
  });
});

test("two sounds named after the recording leave the choice to the user", async () => {
  const root = disk(`${MEDIA}/C0004.mp4`, `${MEDIA}/C0004.wav`, `${MEDIA}/C0004 lav.wav`);
  expect(await locate(root, { name: "C0004" })).toMatchObject({
    voice: { use: null },
    question: { default: null, options: [{}, {}, { choice: "camera" }] },
  });
});

test.each([
  {
    what: "an exact and a loose name",
    files: ["C0004 copy.mp4", "C0004.mp4"],
    clip: { name: "C0004" },
    options: ["C0004.mp4", "C0004 copy.mp4"],
  },
  {
    what: "a loose name alone",
    files: ["C0004_1.mp4"],
    clip: { name: "C0004" },
    options: ["C0004_1.mp4"],
  },
  {
    what: "a camera file shorter than its synchronized clip",
    files: ["C0004.mp4"],
    clip: { name: "C0004 - Synchronized Clip", seconds: 90 },
    options: ["C0004.mp4"],
  },
])("$what is asked about, never taken", async ({ files, clip, options }) => {
  const root = disk(...files.map((name) => `${MEDIA}/${name}`));
  const answer = await locate(root, clip);
  expect(answer).toMatchObject({ status: "ask", question: { picker: {} } });
  expect("candidates" in answer && answer.candidates.map(({ name }) => name)).toEqual(options);
});

test.each([
  { clip: { name: "C0005" }, request: {}, why: "no-match", notes: [] },
  {
    clip: { name: "C0004", seconds: 90 },
    request: {},
    why: "no-match",
    notes: ["shorter-than-clip"],
  },
  { clip: { name: "Gone" }, request: {}, why: "no-match", notes: ["offline-media"] },
  { clip: null, request: {}, why: "no-clip", notes: [] },
  {
    clip: { name: "C0004" },
    request: { libraries: [], inventory: { ok: false, why: "not running" } },
    why: "no-library",
    notes: ["inventory-not running"],
  },
])("the file panel opens for $why", async ({ clip, request, why, notes }) => {
  const root = disk(`${MEDIA}/C0004.mp4`, `${MEDIA}/Gone.mp4 -> Card/Gone.mp4`);
  expect(await locate(root, clip, request)).toMatchObject({ status: "pick", why, notes });
});

test("the user's own choice is taken as it is, or refused with the panel at its folder", async () => {
  const root = disk("Clips/Talk.mov", "Clips/talk.wav", "Clips/broken.mov");
  const chosen = (name: string) =>
    locate(root, null, { recording: join(root, "Clips", name) }, { "broken.mov": 0 });
  expect(await chosen("Talk.mov")).toMatchObject({
    status: "located",
    clip: null,
    recording: { match: "chosen" },
    in_library: null,
  });
  const panel = { at: join(root, "Clips") };
  expect(await chosen("talk.wav")).toMatchObject({ why: "not-a-recording", picker: panel });
  expect(await chosen("broken.mov")).toMatchObject({ why: "unreadable", picker: panel });
});

test("results never go into a library: the recording's own folder takes them", async () => {
  const root = disk("Clips/Talk.mov", `${MEDIA}/C0004.mp4`);
  const request = { recording: join(root, "Clips/Talk.mov"), outRoot: join(root, "Lib.fcpbundle") };
  expect(await locate(root, null, request)).toMatchObject({
    resultFolder: { dir: join(root, "Clips"), own: true },
  });
  const inside = { ...request, recording: join(root, MEDIA, "C0004.mp4") };
  expect(await locate(root, null, inside)).toMatchObject({ resultFolder: { dir: null } });
});

test("a recording's own separate sound is found among those of a whole day", async () => {
  const takes = Array.from({ length: 40 }, (_, at) => `C${String(at + 1).padStart(4, "0")}`);
  const media = folder("Films.fcpbundle", "Interviews", "Original Media");
  const files = takes
    .flatMap((take) => [`${take}.mp4`, `${take}.wav`])
    .map((name) => join(media, name));
  for (const file of files) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, "x");
  }
  // No take is as long as another.
  const probe = async (file: string) => ({
    duration_s: 100 * 1.3 ** takes.findIndex((take) => file.includes(take)),
  });
  const found = [];
  for (const take of takes) {
    const recording = join(media, `${take}.mp4`);
    const answer = await locateRecording({ recording }, { probe, movies: folder() });
    if (answer.status === "located" && answer.companions[0]?.name === `${take}.wav`)
      found.push(take);
  }
  expect(found).toEqual(takes);
});
