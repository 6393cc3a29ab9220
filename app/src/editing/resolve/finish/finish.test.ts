/*
 * Runs the finish script with real Python against a Resolve from the dev kit, then compares the
 * answer with that Resolve's state and the files on disk. `setUp` builds the folders, the
 * scripting module, the server and a Studio catalog. A test then puts a project file in the edit's
 * folder, imports it and calls `finish`; the import has to come first, since the script works on
 * the open timeline. The remaining tests call finishArgs, finishLuts, parseFinish and composeLuts
 * directly.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { createResolve, type ResolveState } from "#dev/editors/resolve.ts";
import {
  RECORDING,
  SCRIPTING_METHODS,
  serveScripting,
  writeScriptingModule,
} from "#dev/editors/resolve-scripting.ts";
import { shortEdit } from "#dev/test-kit/video/short-edit.ts";
import { ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { cubeText } from "#main/editing/analysis/colour/cube.ts";
import { MODULE_FILE, MODULES, scriptingFolder } from "#main/editing/catalog/resolve/places.ts";
import { systemIo } from "#main/platform/io.ts";
import { composeLuts, finishArgs, finishLuts, parseFinish, runFinish } from "./index.ts";

const folder = testFolder();
/**
 * Serves as both the timeline's name and the movie's file name, so its spaces, ampersand and
 * brackets have to survive both.
 */
const NAME = "Trip & home (Ottervale r1)";
const HASH = "0123456789ab";
const closing: (() => void)[] = [];
// `splice(0)` empties the list as it hands it over, so a server isn't closed again after the next
// test.
afterEach(() => closing.splice(0).forEach((close) => close()));

/**
 * One entry per method, so a class with several methods appears several times under the same name.
 */
const api = {
  classes: SCRIPTING_METHODS.map((name) => {
    const [cls, method] = name.split(".");
    return { name: cls, methods: [{ name: method }] };
  }),
};

/** A 2-point table in which each colour is `curve` of what it was. */
function cube(curve: (value: number) => number): string {
  // Red is the innermost loop and so changes fastest: the points run 0 0 0, then 1 0 0, then 0 1
  // 0. The eight points are flattened into 24 numbers, and the curve is applied to each.
  const points = [0, 1].flatMap((b) => [0, 1].flatMap((g) => [0, 1].flatMap((r) => [r, g, b])));
  return cubeText({ size: 2, data: Float32Array.from(points.map(curve)) });
}

/**
 * `given` changes the starting state of Resolve. The catalog stays that of a Studio install
 * whatever the state, so a test can make the two disagree.
 */
async function setUp(given: Partial<ResolveState> = {}) {
  const root = folder("system");
  const dir = folder("Edits", "Trip");
  const appPath = join(root, "Applications/DaVinci Resolve/DaVinci Resolve.app");
  mkdirSync(dir, { recursive: true });
  writeScriptingModule(root);
  const resolve = createResolve(root, given);
  const server = await serveScripting(resolve, appPath, { hurry: true });
  closing.push(server.close);
  const catalog = {
    editor: "resolve",
    installed: true,
    app: { path: appPath },
    edition: { value: "studio", source: "product-name" },
    features: { owner_ruling: "yes" },
    api,
  };
  const put = (name: string, text: string) => {
    writeFileSync(join(dir, name), text);
    return join(dir, name);
  };
  // Starts a real process, so these tests need `/usr/bin/python3` on the machine.
  const finish = (features: readonly string[], luts = {}) =>
    runFinish(
      { catalog, timeline: NAME, dir, features, luts, voices: [RECORDING] },
      { run: systemIo().run, root, python: "/usr/bin/python3", home: folder() },
    );
  return { root, dir, resolve, server, catalog, put, finish };
}

test("one script sets the LUT, runs the tools and renders the timeline that was imported", async () => {
  const { dir, resolve, put, finish } = await setUp();
  resolve.importTimeline(put("edit.fcpxml", shortEdit(folder(), NAME)));
  // The two curves give different results in different orders, which lets the joined table show
  // that the grade was applied before the look.
  const luts = {
    grade: put(
      `ottervale-grade-${HASH}.cube`,
      cube((value) => value / 2),
    ),
    look: put(
      `ottervale-look-teal-${HASH}.cube`,
      cube((value) => 1 - value),
    ),
  };
  // The features are deliberately out of order: finishArgs follows ORDER, so the render still
  // comes last.
  const result = await finish(
    ["render", "look", "grade", "voice-isolation", "stabilization"],
    luts,
  );
  expect(result).toMatchObject({
    ran: true,
    why: null,
    render: true,
    outcome: {
      grade: { status: "done" },
      look: { status: "done" },
      "voice-isolation": { status: "done", n: 1 },
      stabilization: { status: "done", n: 2 },
      render: { status: "done" },
    },
  });
  // The isolation amount is the constant in finishArgs, and "stabilize" appears twice because the
  // timeline has two clips.
  const { lut = "", tools } = resolve.open() ?? {};
  expect(tools).toEqual(["voice isolation 50", "stabilize", "stabilize"]);
  // finishArgs sends at most one LUT step, so two LUTs have to be joined into one file before the
  // script runs.
  expect(basename(lut)).toMatch(/^ottervale-grade-and-look-/);
  // Black goes 0, 0, 1, which gives the row of ones. Full red goes 1, 0.5, 0.5 while green and
  // blue go 0, 0, 1, which gives 0.5 1 1. With the look first, the black row would be 0.5
  // throughout.
  expect(readFileSync(lut, "utf8")).toContain("\n1.000000 1.000000 1.000000\n0.500000 1.000000");
  // `finish` returns once the render has started, so the movie can be measured only after this
  // wait.
  await resolve.rendered();
  expect(Number(ffprobe(join(dir, `${NAME}.mov`)).format.duration)).toBeCloseTo(2, 1);
});

test.each<[string, Partial<ResolveState>, string]>([
  ["scripting is off", { scripting: false }, "not-connected"],
  ["it is the free edition", { studio: false }, "not-connected"],
  ["no project is open", { project: null }, "timeline-not-open"],
  ["another timeline is open", { open: null }, "timeline-not-open"],
])("nothing runs when %s", async (_, state, why) => {
  const { dir, resolve, put, finish } = await setUp();
  resolve.importTimeline(put("edit.fcpxml", shortEdit(folder(), NAME)));
  // The state changes after the import, so the timeline exists in each case. The catalog still
  // says Studio, so the free edition gets past the gate and fails at the connection.
  Object.assign(resolve.state, state);
  const skipped = { status: "skipped", why };
  expect(await finish(["voice-isolation", "render"])).toEqual({
    ran: false,
    why,
    outcome: { "voice-isolation": skipped, render: skipped },
    render: false,
  });
  // No tool may have touched the timeline, even though voice isolation was asked for before the
  // render.
  expect(resolve.state.timelines).toMatchObject([{ tools: [] }]);
  expect(existsSync(join(dir, `${NAME}.mov`))).toBe(false);
});

test("a tool that takes too long for the whole timeline leaves time for the render", async () => {
  const { root, resolve, put, finish } = await setUp();
  resolve.importTimeline(put("edit.fcpxml", shortEdit(folder(), NAME)));
  // Between its two clips, ten minutes pass.
  appendFileSync(
    join(scriptingFolder(root), MODULES, MODULE_FILE),
    "\nleaps, real = [0, 600], time.monotonic\ntime.monotonic = lambda: real() + leaps.pop(0)\n",
  );
  // The changed clock adds 0 seconds to its first reading and 600 to its second; a third would
  // raise an IndexError. The tool therefore stops after one clip, and the render must still be
  // done.
  expect(await finish(["stabilization", "render"])).toMatchObject({
    outcome: {
      stabilization: { status: "failed", why: "partly-done" },
      render: { status: "done" },
    },
  });
  expect(resolve.open()?.tools).toEqual(["stabilize"]);
  await resolve.rendered();
});

test("a movie that is there already is never rendered over", async () => {
  const { resolve, put, finish } = await setUp();
  resolve.importTimeline(put("edit.fcpxml", shortEdit(folder(), NAME)));
  // The render would write a `.mov`, so this shows that a movie with the same name and another
  // extension, in capitals, also blocks it.
  const movie = put(`${NAME}.MP4`, "the user's");
  const { outcome, render } = await finish(["render"]);
  expect({ outcome, render }).toEqual({
    outcome: { render: { status: "failed", why: "movie-there" } },
    render: false,
  });
  expect(readFileSync(movie, "utf8")).toBe("the user's");
});

test("LUTs that can't be joined, found or copied cost only their own feature", async () => {
  const { root, dir, resolve, put, finish } = await setUp();
  resolve.importTimeline(put("edit.fcpxml", shortEdit(folder(), NAME)));
  const grade = put(
    `ottervale-grade-${HASH}.cube`,
    cube((value) => value),
  );
  // A one-dimensional table can't be joined with the grade's three-dimensional one. The grade is
  // kept and the look is left out.
  const look = put(`ottervale-look-${HASH}.cube`, "LUT_1D_SIZE 2\n0 0 0\n1 1 1\n");
  const joined = await finish(["grade", "look"], { grade, look });
  expect(joined.outcome).toMatchObject({
    grade: { status: "done" },
    look: { status: "skipped", why: "no-compose" },
  });
  // The first path lies outside the edit's folder. The look is then the only LUT left, so it needs
  // no joining.
  const alone = await finish(["grade", "look"], { grade: "/elsewhere/a.cube", look: grade });
  expect(alone.outcome).toMatchObject({
    grade: { status: "skipped", why: "no-lut" },
    look: { status: "done" },
  });

  // A plain file takes the place of Resolve's LUT folder, so nothing can be copied into it. The
  // grade then fails instead of being skipped, and the user's own copy must remain.
  const own = join(root, "Library/Application Support/Blackmagic Design/DaVinci Resolve/LUT");
  rmSync(own, { recursive: true });
  writeFileSync(own, "");
  expect((await finish(["grade"], { grade })).outcome).toEqual({
    grade: { status: "failed", why: "refused" },
  });
  expect(existsSync(join(dir, basename(grade)))).toBe(true);
});

// In the last row the run itself succeeds, but "ready" isn't a record, so no answer can be read
// from it.
test.each([
  ["no Python", { python: null }, "no-python"],
  ["no tools", { run: null }, "unavailable"],
  [
    "an answer that is no answer",
    { run: vi.fn(async () => ({ stdout: "ready\n", stderr: "" })) },
    "unreadable",
  ],
])("with %s, everything that was wanted is left out by name", async (_, deps, why) => {
  const { catalog, dir, root } = await setUp();
  const request = { catalog, timeline: NAME, dir, features: ["render", "unheard-of"] };
  const usual = { run: systemIo().run, root, python: "/usr/bin/python3" };
  expect(await runFinish(request, { ...usual, ...deps })).toMatchObject({
    ran: false,
    why,
    outcome: { render: { status: "skipped", why } },
  });
});

// The catalog lists no commands, so the render has no recipe to fall back on and is skipped along
// with the grade.
test("the edition that can't be scripted is asked nothing", async () => {
  const { catalog, dir } = await setUp();
  const free = { ...catalog, edition: { value: "free", source: "product-name" } };
  const request = { catalog: free, timeline: NAME, dir, features: ["render", "grade"] };
  expect(finishArgs(request)).toMatchObject({
    args: { steps: [] },
    skipped: [{ why: "free-edition" }, { why: "free-edition" }],
  });
  expect(finishArgs({ ...request, timeline: "../Trip" })).toEqual({
    ok: false,
    why: "bad-timeline",
  });
  expect(finishArgs({ ...request, dir: "/a/../b" })).toEqual({ ok: false, why: "bad-folder" });
});

// `since` is 10. The file at 20 wins over the one at 5, and `mine.cube` at 30 is passed over
// because of its name. The look in `sub` is passed over for the one directly in the folder.
test("the grade is the newest since the yes, or the only one", () => {
  const dir = "/Edits/Trip";
  const entry = (name: string, mtimeMs: number) => ({ name, mtimeMs });
  const old = entry(`ottervale-grade-${HASH}.cube`, 5);
  const fresh = entry(`ottervale-reference-${HASH}.cube`, 20);
  const files = [
    `${dir}/sub/ottervale-look-${HASH}.cube`,
    `${dir}/ottervale-look-teal-${HASH}.cube`,
  ];
  const find = (entries: ReturnType<typeof entry>[]) =>
    finishLuts({ files, entries, dir, since: 10 });
  expect(find([old, fresh, entry("mine.cube", 30)])).toEqual({
    grade: `${dir}/${fresh.name}`,
    look: files[1],
  });
  expect(find([old]).grade).toBe(`${dir}/${old.name}`);
  // Both files are older than `since` and neither is the only one, so no grade is chosen.
  expect(find([old, entry(`ottervale-grade-${"f".repeat(12)}.cube`, 6)]).grade).toBeUndefined();
});

// "yes" isn't true, so the step counts as failed, and its count of -1 is dropped. "Lut" has a
// capital and null has no feature, so both steps go. The top-level reason isn't a code and is left
// out.
test("an answer is read field by field", () => {
  const steps = [{ feature: "lut", ok: "yes", n: -1 }, { feature: "Lut" }, null];
  const answer = JSON.stringify({ connected: true, why: "Not a code", steps });
  expect(parseFinish(`loaded\n${answer}\n`)).toEqual({
    connected: true,
    steps: [{ feature: "lut", ok: false }],
  });
  // A `connected` that isn't a boolean makes the whole answer unreadable, whereas a bad step costs
  // only itself.
  expect(parseFinish('{"connected":1}')).toBeNull();
  expect(() => composeLuts(cube(Number), "LUT_1D_SIZE 2")).toThrow(RangeError);
});
