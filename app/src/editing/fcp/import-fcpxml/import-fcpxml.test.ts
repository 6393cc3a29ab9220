/*
 * Puts one small edit through the import of an edit and the import of a story's event, against a
 * simulated Final Cut whose state each test bends. A shared setup writes the file, has it checked
 * once and hands out both calls with defaults that would pass, so a test names only what it
 * changes. The cases cover arrival, refusal before anything opens, failure to open, and the folder
 * and timeline that stand in when Final Cut may not be asked.
 */
import { appendFileSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createFinalCut, type FinalCutState } from "#dev/editors/final-cut.ts";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { checkFcpxml } from "../check-fcpxml.ts";
import { type EventRequest, importEvent } from "../import-event.ts";
import { type ImportDeps, importFcpxml, type ImportRequest } from "./index.ts";

const folder = testFolder();

/**
 * Ten seconds and a bit at 29.97 frames per second: 300300/30000 s divided by 1001/30000 s is 300
 * frames, the length that the requests expect.
 */
const EDIT = `<fcpxml version="1.11"><resources>
<format id="r1" frameDuration="1001/30000s"/></resources><library><event name="Talks">
<project name="Cut"><sequence format="r1" duration="300300/30000s"><spine/></sequence></project>
</event></library></fcpxml>`;

async function setUp(given: Partial<FinalCutState> = {}) {
  mkdirSync(folder("job"));
  const file = folder("job", "Talk.fcpxml");
  writeFileSync(file, EDIT);
  const finalCut = createFinalCut(folder(), given);
  const tools = { apps: finalCut.apps, clock: createHastyClock(), home: folder() };
  // Holds the hash of the file as first written. Each later request reuses it, so a test that
  // alters the file makes it stale.
  const verdict = await checkFcpxml(file, { ...tools, appPath: finalCut.appPath });
  const checked = { file, jobDir: folder("job"), verdict, event: "Talks" };
  const edit = (changes: Partial<ImportRequest> = {}, deps: Partial<ImportDeps> = {}) =>
    importFcpxml(
      {
        ...checked,
        approval: { via: "click" },
        library: folder("Movies", "Films.fcpbundle"),
        project: "Cut",
        expect: { frameDuration: "1001/30000s", durationFrames: 300 },
        ...changes,
      },
      { ...tools, ...deps },
    );
  const story = (changes: Partial<EventRequest> = {}) =>
    importEvent({ ...checked, via: "voice", ...changes }, tools);
  return { ...finalCut, file, edit, story };
}

test("an edit arrives, and is confirmed once its sequence is filled", async () => {
  // Three reads find the sequence empty and the fourth finds it filled, hence 4 polls.
  const { edit } = await setUp({ emptyReads: 3 });
  expect(await edit()).toMatchObject({
    status: "verified",
    opened: true,
    by: "inventory",
    polls: 4,
    bundleId: "com.apple.FinalCut",
    evidence: { frameDuration: "1001/30000", duration: "1001/100", framesApart: 0 },
  });
});

test("an edit is told from an earlier one of the same name", async () => {
  const { edit, state } = await setUp({ framesOff: 40 });
  // Leaves a "Cut" in the library that is 40 frames off. The next import has to be matched to its
  // own project, not to this one.
  await edit({ timeoutMs: 0 });
  state.framesOff = 0;
  expect(await edit()).toMatchObject({ status: "verified", evidence: { framesApart: 0 } });
});

// Both states could still change while Final Cut is importing, so the whole wait must pass before
// either is told. A wrong length then counts as failed, an empty sequence only as unverified.
test.each([
  { name: "short", state: { framesOff: -2 }, status: "failed", why: "duration-mismatch" },
  { name: "empty", state: { emptyReads: 999 }, status: "unverified", why: "sequence-empty" },
])("a timeline that stays $name is $status at the end of the wait", async ({ state, ...end }) => {
  const { edit } = await setUp(state);
  const { name: _, ...expected } = end;
  expect(await edit()).toMatchObject({ ...expected, opened: true, waitedMs: 60_000 });
});

test("a project that never shows up is not told as arrived", async () => {
  const { edit } = await setUp();
  // With no time to wait there is still one read, so the result rests on an actual look.
  const result = await edit({ project: "Another", timeoutMs: 0 });
  expect(result).toMatchObject({
    status: "unverified",
    why: "timeout",
    last: "not-seen",
    polls: 1,
  });
});

test("nothing opens without a yes, or after a change of the file", async () => {
  const { edit, file, state } = await setUp();
  const refused = async (why: string, changes: Partial<ImportRequest> = {}) =>
    expect(await edit(changes)).toEqual({ status: "refused", why, opened: false });
  await refused("not-approved", { approval: null });
  await refused("no-target", { event: " " });
  await refused("no-expected-rate", { expect: { durationFrames: 300 } });
  await refused("no-expected-duration", { expect: { rate: 25 } });
  await refused("not-final-cut", { bundleId: "com.apple.iMovieApp" });
  // A relative folder is refused without being looked up.
  await refused("no-job-folder", { jobDir: "job" });
  await refused("not-validated", { verdict: null });
  mkdirSync(folder("elsewhere"));
  await refused("outside-job-folder", { jobDir: folder("elsewhere") });
  // The link lies in the folder but leads to the file in "job", so it is its real path that is
  // refused.
  symlinkSync(file, folder("elsewhere", "Link.fcpxml"));
  await refused("outside-job-folder", {
    file: folder("elsewhere", "Link.fcpxml"),
    jobDir: folder("elsewhere"),
  });
  // Comes last because from here on the file no longer matches its verdict.
  appendFileSync(file, "\n");
  await refused("changed-since-validated");
  // Shows that none of the refusals above got as far as opening Final Cut.
  expect(state.running).toBe(false);
});

test("a Final Cut that does not open the file has failed, and one that is gone refuses", async () => {
  const { edit, state } = await setUp({ installed: false });
  expect(await edit()).toMatchObject({ status: "refused", why: "no-final-cut" });
  // A given id skips the lookup that refused before, so this request reaches the open and fails
  // there.
  const failed = await edit({ bundleId: "com.apple.FinalCut" });
  expect(failed).toMatchObject({ status: "failed", why: "open-failed", opened: false });
  expect(state.running).toBe(false);
});

test("where Final Cut may not be asked, the folder and the timeline confirm the import", async () => {
  // Being denied sends the import on to the project's folder, and from there to the timeline.
  const { edit } = await setUp({ automation: false });
  const inventory = "automation-denied";
  const absent = { status: "unverified", why: "folder-absent", inventory };
  expect(await edit({ timeoutMs: 0 })).toMatchObject(absent);

  // Made by hand, in place of the folder that an import would leave in the library.
  const made = folder("Movies", "Films.fcpbundle", "Talks", "Cut");
  mkdirSync(made, { recursive: true });
  writeFileSync(`${made}/CurrentVersion.fcpevent`, "");
  // The folder is found now, but without a way to read the timeline there is nothing to poll for,
  // so it ends unverified.
  expect(await edit()).toMatchObject({ status: "unverified", why: "no-timeline-read", inventory });

  // Nothing, another project and an empty timeline are each worth another read. The fourth read
  // fits, and the other 2 of the 6 polls went to the inventory and the folder.
  const shown = [null, { project: "Old" }, { project: "Cut", durationFrames: 0 }];
  const readTimeline = async () =>
    shown.length > 0 ? (shown.shift() ?? null) : { project: "Cut", durationFrames: 300 };
  expect(await edit({ library: "Films" }, { readTimeline })).toMatchObject({
    status: "verified",
    by: "project-folder+timeline",
    polls: 6,
    evidence: { folder: true, store: true, frameDuration: null, framesApart: 0 },
  });
  // A clock one minute ahead makes the import start after the folder was made, so the folder can't
  // be its result.
  const later = createHastyClock(Date.now() + 60_000);
  expect(await edit({}, { clock: later })).toMatchObject({ why: "folder-predates-import" });
});

test("a story's event counts only when it is new", async () => {
  const { story } = await setUp();
  const library = folder("Movies", "Films.fcpbundle");
  expect(await story({ library })).toMatchObject({ status: "verified", projects: [] });
  // The same request a second time: the event is there, but it was there before the open.
  expect(await story({ library })).toMatchObject({ status: "unverified", why: "event-existed" });
  // "Cut" came with the first import, so it is not new either.
  expect(await story({ projects: ["Cut"] })).toMatchObject({ why: "projects-not-seen" });
  // The file only brings "Talks", so an event named "Other" never shows up.
  expect(await story({ event: "Other", timeoutMs: 0 })).toMatchObject({ why: "timeout" });
  expect(await story({ via: null })).toMatchObject({ status: "refused", why: "not-approved" });
});

test("a story's projects in an event that was there are confirmed by their names", async () => {
  const { story, state } = await setUp();
  // The event exists but is empty. With a project named, the event's age doesn't matter as long as
  // "Cut" is new in it.
  state.libraries[0]?.events.push({ name: "Talks", projects: [] });
  expect(await story({ projects: ["Cut"] })).toMatchObject({
    status: "verified",
    projects: ["Cut"],
  });
  // Unlike an edit, a story's event has no folder to fall back on, so the denial is the result.
  state.automation = false;
  const denied = { status: "unverified", why: "automation-denied", opened: true };
  expect(await story()).toMatchObject(denied);
});
