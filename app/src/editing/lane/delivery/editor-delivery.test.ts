/*
 * These tests take an edit for Premiere Pro from its request to the offers of the import and the
 * movie's export, using the shared lane and operator scripts. `finishJob` hands over the written
 * files, `offered` waits for an offer by its number, counted from one, and `end` answers it.
 * Project files are written before the job finishes, because the lane reads them to build the
 * import offer.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { premiereProject, PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";

const folder = testFolder();
const file = (name: string) => folder("Edits", "Talk", name);

test("an edit for Premiere Pro is brought in and its movie exported, each after a tap", async () => {
  const rig = scriptLane(folder);
  const { operator, offers, offered, state } = scriptOperator();
  const found = await rig.deps.intake({ text: "" });
  const library = folder("Movies", "Films.fcpbundle"); // of Final Cut, where the recording lies
  Object.assign(rig.deps, { operator, intake: async () => ({ ...found, library }) });
  const text = "edit this for Premiere and export the movie";
  const runId = await rig.asked(text);
  expect(rig.shown.at(-1)?.text).toContain("Makes the project “Talk” for Premiere Pro");
  await rig.lane.cardAction("video-start");
  writeFileSync(file(`${PROJECT}.xml`), premiereProject());
  const names = [`${PROJECT}.xml`, `${PROJECT}.srt`, "Talk (Ottervale r2).srt"];
  // `file` takes a single name here, so it can go to `map` as it is. The r2 subtitles in the list
  // must not reach the offer.
  rig.finishJob(...names.map(file));
  const { need, end } = await offered(1);
  expect(need).toMatchObject({
    recipe: "premiere.import-files",
    args: { captions: [file(`${PROJECT}.srt`)], sequence: PROJECT },
    expect: { durationFrames: 225, rate: "25/1" },
  });
  end({ status: "ok" });
  // The export is offered after the import has ended well. It is held open here and answered at
  // the end of the test.
  const movie = await offered(2);

  // After a quit, the movie that was made meanwhile is found, and not asked for again.
  state.watch = { status: "verified", file: file(`${PROJECT}.mp4`), evidence: {} };
  const { lane: after } = await rig.restart();
  await after.resume(runId, { via: "click" });
  await vi.waitFor(() =>
    expect(after.status(runId)).toMatchObject({
      state: "delivered",
      delivery: { movie: `${PROJECT}.mp4` },
    }),
  );
  expect(offers).toHaveLength(2);

  const evidence = { file_name: `${PROJECT}.mp4`, duration_s: 9, fps: "25/1" };
  // The first lane still holds this offer, and finishes its own copy of the run from the evidence.
  movie.end({ status: "ok", evidence });
  await rig.until(runId, "delivered");
  expect(rig.lane.status(runId)).toMatchObject({
    delivery: { movie: `${PROJECT}.mp4`, checks: { passed: 4 } },
  });
});

test.each([
  { of: "an earlier edit's movie", clip: "Talk (Ottervale r2)", tag: " (Ottervale r2)" },
  { of: "a project that is named without its version", clip: "Talk", tag: "" },
])("$of: the newest version goes into Premiere Pro with its subtitles", async ({ clip, tag }) => {
  const rig = scriptLane(folder);
  const { operator, offered } = scriptOperator();
  const found = await rig.deps.intake({ text: "" });
  Object.assign(rig.deps, { operator, intake: async () => ({ ...found, clip }) });
  const written = (name: string) => folder("Edits", clip, `${clip} ${name}`);
  mkdirSync(folder("Edits", clip), { recursive: true });
  // An older project is already in the folder, so the files of the new edit are the r2 ones.
  writeFileSync(written("(Ottervale r1).xml"), "");
  await rig.started("edit this for Premiere with captions");
  const project = folder("Edits", clip, `${clip}${tag}.xml`);
  const subtitles = written("(Ottervale r2).srt");
  // The name inside the project differs from its file name, so it gives no help in choosing the
  // file.
  writeFileSync(project, premiereProject("New"));
  const files = [written("(Ottervale r1).xml"), written("(Ottervale r1).srt"), project, subtitles];
  rig.finishJob(...files);
  expect((await offered(1)).need.args).toMatchObject({ project, captions: [subtitles] });
});
