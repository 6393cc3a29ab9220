/*
 * Checks what happens when the user opens a result: the movie last exported, or the project in its
 * editor. Most tests put hand-made runs straight into a lane's state, replace the function that
 * opens files or projects, and read back what was opened and said. Movies are tied to runs through
 * movieSaved and reached by id or by the words “play the movie”. For projects, the tests set the
 * recorded import against what Final Cut's inventory lists, to see whether the project file or the
 * library is opened.
 */
import { existsSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createLaneState } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { turn } from "../spoken-turns/talk-turn.ts";
import { leftFor, movieSaved, openMovie, opensIn, projectFileAction } from "./result-actions.ts";

const folder = testFolder();

test("a movie that doesn't open is told once, and the caller knows that it was", async () => {
  const { deps, said } = scriptLane(folder);
  const lane = createLaneState({ ...deps, openFile: async () => false });
  const movie = { file: folder("Talk.mov"), name: "Talk.mov", duration_s: 60, rate: null };
  const delivery = { gaps: [], movie };
  // The run holds just the fields that this path needs, hence the cast. Other tests here build
  // theirs the same way.
  lane.runs.set("a", {
    id: "a",
    state: "delivered",
    outDir: folder(),
    delivery,
  } as unknown as EditRun);
  expect(await openMovie(lane, "a")).toEqual({ ok: false, error: "no-movie" });
  // One sentence and no more. The returned error lets the caller know that the failure needs no
  // second telling.
  expect(said).toEqual(["That movie isn't there any more."]);
});

test("the movie that the user exported last opens until another one replaces it", async () => {
  const { deps } = scriptLane(folder);
  // Opening succeeds exactly as long as the file is on disk, so removing it below is enough to
  // make the movie fail.
  const openFile = vi.fn(async (file: string) => existsSync(file));
  const lane = createLaneState({ ...deps, openFile });
  const made = {
    state: "delivered",
    deliveredAt: deps.clock.now(),
    outDir: folder("edit"),
    delivery: { gaps: [] },
  };
  for (const id of ["a", "b"]) lane.runs.set(id, { id, ...made } as unknown as EditRun);
  const file = folder("Trip.mp4");
  writeFileSync(file, "");
  movieSaved(lane, "a", file);
  expect(await turn(lane, "play the movie")).toMatchObject({ kind: "open-movie" });
  expect(openFile.mock.calls).toEqual([[file]]);
  // The same path is saved for the second run, which takes it from the first: "a" then has no
  // movie, although the file is still there, and "b" opens it.
  movieSaved(lane, "b", file);
  expect([await openMovie(lane, "a"), await openMovie(lane, "b")]).toMatchObject([
    { error: "no-movie" },
    { ok: true },
  ]);
  rmSync(file);
  expect(await openMovie(lane, "b")).toEqual({ ok: false, error: "no-movie" });
});

test("“play the movie” opens the last export, not the movie of the edit that changed last", async () => {
  const { deps } = scriptLane(folder);
  const openFile = vi.fn(async () => true);
  const lane = createLaneState({ ...deps, openFile });
  const deliveredAt = deps.clock.now();
  // Sets a run's change time and its file's time independently, so that the two can disagree.
  // utimesSync takes seconds, and is called before movieSaved so that the file already carries
  // that time when it is handed over.
  const exported = (id: string, { updatedAt, second }: { updatedAt: number; second: number }) => {
    const run = { id, state: "delivered", deliveredAt, updatedAt, delivery: { gaps: [] } };
    lane.runs.set(id, run as unknown as EditRun);
    const file = folder(`${id}.mp4`);
    writeFileSync(file, "");
    utimesSync(file, second, second);
    movieSaved(lane, id, file);
    return file;
  };
  // Each way of choosing gives another answer. The highest updatedAt, 9, is "changed-last"; the
  // last one saved is "first"; the newest file, at 3000 seconds, is "exported-last", and that one
  // is expected.
  exported("changed-last", { updatedAt: 9, second: 1000 });
  const last = exported("exported-last", { updatedAt: 5, second: 3000 });
  exported("first", { updatedAt: 7, second: 2000 });
  await turn(lane, "play the movie");
  expect(openFile.mock.calls).toEqual([[last]]);
});

test("“play the movie” says so when the last export is on a drive that is not connected", async () => {
  const { deps, said, clock } = scriptLane(folder);
  const openFile = vi.fn(async (file: string) => existsSync(file));
  const lane = createLaneState({ ...deps, openFile });
  const made = { state: "delivered", deliveredAt: clock.now(), delivery: { gaps: [] } };
  for (const id of ["older", "last"]) lane.runs.set(id, { id, ...made } as unknown as EditRun);
  const older = folder("Older.mp4");
  writeFileSync(older, "");
  // The file's time is set from the scripted clock, in seconds where the clock counts
  // milliseconds. Its movie is thus a minute older than the one saved after the advance.
  utimesSync(older, clock.now() / 1000, clock.now() / 1000);
  movieSaved(lane, "older", older);
  await clock.advance(60_000);
  // Nothing exists at this path, so no file time can be had from the disk, and the export must
  // still count as the latest.
  movieSaved(lane, "last", "/Volumes/Not connected/Trip.mp4");
  await turn(lane, "play the movie");
  expect(said).toEqual([
    "That movie is on a drive that isn't connected. Plug it in, then ask me again.",
  ]);
  // Falling back to the older movie would play the wrong one without a word.
  expect(openFile).not.toHaveBeenCalledWith(older);
});

// The editor refuses in both rows. Whether the file exists is what picks the sentence.
test.each([
  { name: "that was moved", there: false, line: "That file isn't there any more." },
  { name: "that its editor refuses", there: true, line: "The editor couldn't open that edit." },
])("a project file $name is told", async ({ there, line }) => {
  const { deps, said } = scriptLane(folder);
  const lane = createLaneState({ ...deps, openProject: async () => false });
  const file = folder("Talk.fcpxml");
  if (there) writeFileSync(file, "<fcpxml/>");
  const run = { id: "a", state: "delivered", outDir: folder(), delivery: { gaps: [], file } };
  lane.runs.set("a", run as unknown as EditRun);
  expect(await projectFileAction(lane, "a", "open")).toMatchObject({ ok: false });
  expect(said).toEqual([line]);
});

test("an edit that was kept out of Final Cut can still be opened there", async () => {
  const { deps, opened } = scriptLane(folder);
  const lane = createLaneState(deps);
  const file = folder("Late.fcpxml");
  writeFileSync(file, "<fcpxml/>");
  // Adds a run to the lane and returns it. `more` is spread last, so it can override the shared
  // facts, as the second call does with importable.
  const deliver = (id: string, status: string, more: Partial<EditRun> = {}) => {
    const delivery = { gaps: [], file, import: { status } };
    const facts = { state: "delivered", importable: true, outDir: folder(), updatedAt: 1 };
    const run = { id, ...facts, delivery, ...more } as unknown as EditRun;
    lane.runs.set(id, run);
    return run;
  };
  expect(leftFor(deliver("in", "verified"))).toBeNull();
  expect(leftFor(deliver("no-final-cut-here", "", { importable: false }))).toBeNull();
  const words = "ok, put that film in Final Cut after all";
  // Runs before the declined edit is added. So far one edit is in Final Cut already and the other
  // can't be imported, so the words have nothing to act on.
  expect(await turn(lane, words, { finalCutFront: false })).toMatchObject({ handled: false });
  expect(leftFor(deliver("left", "declined"))).toBe("Final Cut Pro");
  // A sentence that also speaks of adding to a project is not taken for this request, even now
  // that an edit is waiting.
  const other = await turn(lane, "add this to my project", { finalCutFront: false });
  expect(other).toMatchObject({ handled: false });
  expect(await turn(lane, words, { finalCutFront: false })).toMatchObject({ handled: true });
  expect(opened).toEqual([file, "finalcut"]);
});

test("an edit opened in Final Cut is imported once, and again only after it is gone there", async () => {
  const { deps, opened } = scriptLane(folder);
  // Read anew at each inventory call, so emptying it later looks like the user deleting the
  // project.
  let projects = ["Trip"];
  const inventory = async () => ({
    ok: true as const,
    truncated: false,
    libraries: [
      {
        name: "Films",
        path: "/Films.fcpbundle",
        events: [{ name: "Ottervale", projects: projects.map((name) => ({ name })) }],
      },
    ],
  });
  const lane = createLaneState({ ...deps, inventory } as unknown as typeof deps);
  const file = folder("Trip.fcpxml");
  writeFileSync(file, "<fcpxml/>");
  const delivery = { gaps: [], file, project: "Trip", event: "Ottervale" };
  const run = { id: "a", state: "delivered", outDir: folder(), library: "/Films.fcpbundle" };
  lane.runs.set("a", { ...run, delivery } as unknown as EditRun);
  for (const _ of [1, 2]) expect(await projectFileAction(lane, "a", "open")).toEqual({ ok: true });
  // The first open hands over the file with its editor, which makes two entries. The second finds
  // the project in the inventory and opens the library, which makes the third.
  expect(opened).toEqual([file, "finalcut", "/Films.fcpbundle"]);
  projects = [];
  await projectFileAction(lane, "a", "open");
  // The first three entries belong to the opens above. With the project gone from the inventory,
  // the file is imported again.
  expect(opened.slice(3)).toEqual([file, "finalcut"]);
});

test("a film that is in Final Cut opens there, and is not imported again", async () => {
  const { deps, opened } = scriptLane(folder);
  const lane = createLaneState(deps);
  // There is no project file here, so the library is the one thing that can be opened.
  const delivery = { gaps: [], import: { status: "verified" } };
  const film = {
    id: "a",
    state: "delivered",
    mode: "story",
    library: "/Films.fcpbundle",
    delivery,
  };
  lane.runs.set("a", film as unknown as EditRun);
  expect(opensIn(film as unknown as EditRun)).toBe("Final Cut Pro");
  expect(await projectFileAction(lane, "a", "open")).toEqual({ ok: true });
  expect(opened).toEqual(["/Films.fcpbundle"]);
});

// The recorded status and the inventory disagree in the last two rows, and the inventory decides:
// "unverified" with the project listed opens the library, "verified" with nothing listed opens the
// file.
test.each([
  { name: "that Final Cut never took", status: "unverified", projects: [], expected: "file" },
  { name: "that came in late", status: "unverified", projects: ["Trip"], expected: "library" },
  { name: "that the user deleted there", status: "verified", projects: [], expected: "file" },
])("an edit $name opens as its $expected", async ({ status, projects, expected }) => {
  const { deps, opened } = scriptLane(folder);
  const events = [{ name: "Ottervale", projects: projects.map((name) => ({ name })) }];
  const libraries = [{ name: "Films", path: "/Films.fcpbundle", events }];
  const inventory = async () => ({ ok: true as const, truncated: false, libraries });
  const lane = createLaneState({ ...deps, inventory } as unknown as typeof deps);
  const file = folder("Trip.fcpxml");
  writeFileSync(file, "<fcpxml/>");
  const delivery = { gaps: [], file, project: "Trip", event: "Ottervale", import: { status } };
  const run = { id: "a", state: "delivered", outDir: folder(), library: "/Films.fcpbundle" };
  lane.runs.set("a", { ...run, delivery } as unknown as EditRun);
  expect(await projectFileAction(lane, "a", "open")).toEqual({ ok: true });
  expect(opened).toEqual(expected === "file" ? [file, "finalcut"] : ["/Films.fcpbundle"]);
});
