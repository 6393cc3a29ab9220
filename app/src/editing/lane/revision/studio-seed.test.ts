/*
 * Follows an edit from its plan to its delivery and checks that the choices, files and looks
 * behind it arrive in the seeds the Edit Studio opens from. withStudio prepares a rig for each
 * case, and the rig's helpers do the steps: asked gives the id of a waiting plan, changed gives
 * the id of a revision, and finishJob followed by until brings a run to delivery. The plan's seed
 * has to be read before the card is pressed and the editor's seed after delivery, as each refuses
 * the other's state.
 */
import { expect, test } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { defaultSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { withDefaults } from "../../studio/presets.ts";

const folder = testFolder();

/**
 * Changes the rig's deps in place and hands back the same rig, so the overrides are there before a
 * test makes its first request. The flags are copied up front, and every later call returns that
 * one object.
 */
function withStudio() {
  const rig = scriptLane(folder);
  const flags = { ...rig.deps.flags(), studio: true, pc: true };
  Object.assign(rig.deps, { openEditor: async () => true, flags: () => flags });
  return rig;
}

test("a plan from the Studio's choices replaces the one it came from, and stays in the editor", async () => {
  const { lane, shown, namesOf, asked, stateOf, answers, until, finishJob } = withStudio();
  const first = await asked();
  const seed = lane.studioSeed(first);
  if (!seed.ok) throw new Error(seed.why);

  const picks = { music: "/song.m4a", reference: null, cameras: [], broll: [] };
  const spec = setField(setField(seed.spec, "sound.music.on", true), "sound.music.from", "file");
  // Carries the seed's own words along with the edited spec, and names the run it takes the place
  // of.
  const request = { entry: "studio", text: seed.words, replaces: first, spec, picks } as const;
  Object.assign(answers["plan"] ?? {}, { song: "/song.m4a" });
  const priced = await lane.request(request);
  if (!priced.ok) throw new Error(priced.why);
  expect([stateOf(first), stateOf(priced.runId)]).toEqual(["stopped", "awaiting-approval"]);
  expect(lane.frontCard()).toEqual({ kind: "plan", runId: priced.runId });
  expect(shown.at(-1)?.text).toContain("Opens in the Edit Studio");
  expect(namesOf("plan").at(-1)).toMatchObject({ asks: { picked: picks } });
  expect(lane.studioSeed(priced.runId)).toMatchObject({ spec: { sound: { music: { on: true } } } });

  await lane.cardAction("video-start");
  const file = folder("Edits", "Talk", "Talk.cube");
  // The file given here is the one expected under wrote once the run is delivered.
  finishJob(file);
  await until(priced.runId, /^delivered/);
  // A delivered run no longer waits for approval, so the plan's seed is refused and only the
  // editor's seed opens it.
  expect(lane.studioSeed(priced.runId)).toEqual({ ok: false, why: "no-plan" });
  expect(lane.studioEditorSeed(priced.runId)).toMatchObject({
    ok: true,
    used: { music: "/song.m4a" },
    wrote: [file],
  });
});

test.each([
  ["edit this", { captions: { look: "neon" }, shape: { aspect: "9:16" } }],
  [
    "a square edit of this with bold captions",
    { captions: { look: "bold-highlight" }, shape: { aspect: "1:1" } },
  ],
  ["only add captions", { captions: { look: "clean" }, sound: { music: { on: false } } }],
])("“%s” starts from the brand kit and the saved default", async (words, spec) => {
  const { lane, deps, asked } = withStudio();
  const withFolders = setField(defaultSpec(), "broll.from", "folders"); // would open a file panel
  const saved = setField(withFolders, "sound.music.on", true);
  const kit = { captions: { look: "neon" }, shape: { aspect: "9:16" } };
  // Here asked is the spec read from the words, not the rig's helper of the same name used on the
  // next line.
  deps.usual = (asked) => withDefaults(asked, kit, saved);
  const runId = await asked(words);
  expect(lane.studioSeed(runId)).toMatchObject({
    spec: { sound: { music: { on: true } }, broll: { from: null }, ...spec },
  });
});

test("a movie that was asked for is the user's to export from the Edit Studio", async () => {
  const { lane, answers, shown, said, until, asked, changed, finishJob } = withStudio();
  const text = "edit this with bold captions and export it as an mp4";
  const runId = await asked(text);
  expect(shown.at(-1)?.text).toContain("Opens in the Edit Studio, where you export the movie");
  await lane.cardAction("video-start");
  finishJob();
  await until(runId, /^delivered/);
  expect(said.at(-1)).toContain("For the movie, choose Export there.");

  answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
  // Returns the last thing said after the change is delivered. The calls below must run one after
  // the other, because both read the end of the same list.
  const endOf = async (words: string) => {
    const revised = await changed(runId, words);
    finishJob();
    await until(revised, /^delivered/);
    return said.at(-1);
  };
  expect(await endOf("make it shorter")).not.toContain("Export");
  expect(await endOf("make it louder and export it")).toContain("choose Export there.");
});

test("the files that were chosen for a spoken request belong to the edit in the Studio", async () => {
  const { lane, asked, answers, until, finishJob } = withStudio();
  // The names differ between the two sides: folders in the plan's answer is stored as the run's
  // broll picks and comes back as folders in the seed.
  const chosen = { reference: "/like-this.mov", folders: ["/trips"] };
  Object.assign(answers["plan"] ?? {}, { song: "/song.m4a", cameras: ["/side.mov"], ...chosen });
  const runId = await asked();
  expect(lane.studioSeed(runId)).toMatchObject({
    song: "/song.m4a",
    cameras: ["/side.mov"],
    ...chosen,
  });
  await lane.cardAction("video-start");
  finishJob();
  await until(runId, /^delivered/);
  // What the edit used and what the user picked are separate lists, and the song has to be in
  // both.
  expect(lane.studioEditorSeed(runId)).toMatchObject({
    used: { music: "/song.m4a", cameras: ["/side.mov"] },
    picks: { music: "/song.m4a" },
  });
});

test("the Studio doesn't count short clips as made that the plan named as not possible yet", async () => {
  const { lane, answers, until, asked, finishJob } = withStudio();
  const blocked = [{ kind: "engine-clips", ask: "the short clips", why: "not yet" }];
  Object.assign(answers["plan"]?.["plan"] ?? {}, { blocked });
  const runId = await asked("edit this and make three shorts");
  expect(lane.studioSeed(runId)).toMatchObject({ spec: { outputs: { clips: { count: 3 } } } });
  await lane.cardAction("video-start");
  finishJob();
  await until(runId, /^delivered/);
  // With the clips blocked, 3 asked for becomes 0 made, so the Studio doesn't claim shorts that
  // don't exist.
  expect(lane.studioEditorSeed(runId)).toMatchObject({
    spec: { outputs: { clips: { count: 0 } } },
  });
});

test("the Studio names the caption look that a change in words made", async () => {
  const { lane, answers, until, started, changed, finishJob } = withStudio();
  const runId = await started();
  const finish = async (id: string) => {
    finishJob();
    await until(id, /^delivered/);
  };
  // The first version has to be delivered before the change is asked for, as the change builds on
  // it.
  await finish(runId);
  answers["revise"] = {
    ok: true,
    plan: { jobId: "job-1", changes: ["captions", "export"], budget: 2 },
  };
  const revised = await changed(runId, "make the captions yellow", "typed");
  await finish(revised);
  // Read from the revision's id, since the new look belongs to that run and not to the first one.
  const seed = lane.studioEditorSeed(revised);
  expect(seed).toMatchObject({ spec: { captions: { look: "classic-yellow" } } });
});
