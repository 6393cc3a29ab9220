/*
 * Drives a scripted editing lane from a request through its plan card, its yes and the finished
 * job, and checks what the Edit Studio is given at each stop. Each test calls scriptLane for
 * itself and sets the answers it needs before the step that uses them; the folder helper is
 * shared. studioSeed reads a plan while it waits for its yes, and studioEditorSeed takes over once
 * the run is delivered. Tests that reach the editor therefore press the card, send the job-done
 * event and wait for the delivered state, in that order.
 */
import { expect, test, vi } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { defaultSpec, type EditSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { withDefaults } from "../../studio/presets.ts";

const folder = testFolder();

test("a plan from the Studio's choices replaces the one it came from, and stays in the editor", async () => {
  const { lane, deps, shown, namesOf, asked, stateOf, answers } = scriptLane(folder);
  // Read once, before deps.flags is replaced. Calling deps.flags() inside the new function would
  // make it call itself without end.
  const flags = deps.flags();
  Object.assign(deps, { openEditor: async () => true, flags: () => ({ ...flags, studio: true }) });
  const first = await asked();
  const seed = lane.studioSeed(first);
  if (!seed.ok) throw new Error(seed.why);

  const picks = { music: "/song.m4a", reference: null, cameras: [], broll: [] };
  const spec = setField(setField(seed.spec, "sound.music.on", true), "sound.music.from", "file");
  const request = { entry: "studio", text: seed.words, replaces: first, spec, picks } as const;
  // If the script had no plan answer, the song would land on a throwaway object and the checks on
  // the music further down would fail.
  Object.assign(answers["plan"] ?? {}, { song: "/song.m4a" });
  const priced = await lane.request(request);
  if (!priced.ok) throw new Error(priced.why);
  // The replaced plan has to stop, or two plans for the same recording would wait for a yes at
  // once.
  expect([stateOf(first), stateOf(priced.runId)]).toEqual(["stopped", "awaiting-approval"]);
  expect(lane.frontCard()).toEqual({ kind: "plan", runId: priced.runId });
  expect(shown.at(-1)?.text).toContain("Opens in the Edit Studio");
  expect(namesOf("plan").at(-1)).toMatchObject({ asks: { picked: picks } });
  // studioSeed refuses a run that has a parent, so this also shows that the replacing plan stands
  // alone and isn't a revision of the first.
  expect(lane.studioSeed(priced.runId)).toMatchObject({ spec: { sound: { music: { on: true } } } });

  await lane.cardAction("video-start");
  // The path has to be absolute, because the editor's seed drops relative paths from the files it
  // lists as written.
  const file = folder("Edits", "Talk", "Talk.cube");
  answers["status"] = { ok: true, job: { files: [file] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  // Delivery finishes some time after onJobEvent returns, so the state is polled until it starts
  // with "delivered".
  await vi.waitFor(() => expect(stateOf(priced.runId)).toMatch(/^delivered/));
  expect(lane.studioSeed(priced.runId)).toEqual({ ok: false, why: "no-plan" });
  expect(lane.studioEditorSeed(priced.runId)).toMatchObject({
    ok: true,
    used: { music: "/song.m4a" },
    wrote: [file],
  });
});

// Each row pairs the spoken words with the part of the spec they must lead to. "edit this" names
// no look or shape, so the kit's neon and 9:16 stand; "square" and "bold captions" win over both;
// "only add captions" turns off the music that the saved default has on.
test.each([
  ["edit this", { captions: { look: "neon" }, shape: { aspect: "9:16" } }],
  [
    "a square edit of this with bold captions",
    { captions: { look: "bold-highlight" }, shape: { aspect: "1:1" } },
  ],
  ["only add captions", { captions: { look: "clean" }, sound: { music: { on: false } } }],
])("“%s” starts from the brand kit and the saved default", async (words, spec) => {
  const { lane, deps } = scriptLane(folder);
  const flags = { ...deps.flags(), studio: true };
  const withFolders = setField(defaultSpec(), "broll.from", "folders"); // would open a file panel
  const saved = setField(withFolders, "sound.music.on", true);
  const kit = { captions: { look: "neon" }, shape: { aspect: "9:16" } };
  Object.assign(deps, {
    flags: () => flags,
    usual: (asked: EditSpec) => withDefaults(asked, kit, saved),
  });
  const entered = await lane.enter({ entry: "voice", text: words });
  if (!entered.ok) throw new Error(entered.why);
  // The row is spread last, so its own sound entry replaces the music expected here, as in the
  // "only" row. The saved "folders" choice must come out as null.
  expect(lane.studioSeed(entered.runId)).toMatchObject({
    spec: { sound: { music: { on: true } }, broll: { from: null }, ...spec },
  });
});

test("a movie that was asked for is the user's to export from the Edit Studio", async () => {
  const { lane, deps, answers, shown, said, stateOf } = scriptLane(folder);
  const flags = deps.flags();
  Object.assign(deps, {
    openEditor: async () => true,
    // The seed passes the pc flag on as editorOnly.
    flags: () => ({ ...flags, studio: true, pc: true }),
  });
  const text = "edit this with bold captions and export it as an mp4";
  const entered = await lane.enter({ entry: "voice", text });
  if (!entered.ok) throw new Error(entered.why);
  expect(shown.at(-1)?.text).toContain("Opens in the Edit Studio, where you export the movie");
  await lane.cardAction("video-start");
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(stateOf(entered.runId)).toMatch(/^delivered/));
  expect(said.at(-1)).toContain("For the movie, choose Export there.");

  // Both changes below get this same answer, so a different closing sentence can only come from
  // their words.
  answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
  const endOf = async (words: string) => {
    // Both changes start from the first delivered run, and each gets a run id of its own while the
    // job stays job-1.
    const revised = await lane.revise(entered.runId, words, { via: "voice" });
    if (!revised.ok) throw new Error(revised.why);
    await lane.cardAction("video-revise-yes");
    lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 4 });
    await vi.waitFor(() => expect(stateOf(revised.runId)).toMatch(/^delivered/));
    return said.at(-1);
  };
  // The first request asked for an mp4, but that wish doesn't carry over to a change that doesn't
  // repeat it.
  expect(await endOf("make it shorter")).not.toContain("Export");
  expect(await endOf("make it louder and export it")).toContain("choose Export there.");
});

test("the files that were chosen for a spoken request belong to the edit in the Studio", async () => {
  const { lane, deps, asked, stateOf, answers } = scriptLane(folder);
  const flags = deps.flags();
  Object.assign(deps, {
    openEditor: async () => true,
    flags: () => ({ ...flags, studio: true, pc: true }),
  });
  const chosen = { reference: "/like-this.mov", folders: ["/trips"] };
  Object.assign(answers["plan"] ?? {}, { song: "/song.m4a", cameras: ["/side.mov"], ...chosen });
  const runId = await asked();
  // The seed takes the song, reference and folders from the run's picks and the cameras from its
  // used files, and keeps absolute paths only.
  expect(lane.studioSeed(runId)).toMatchObject({
    song: "/song.m4a",
    cameras: ["/side.mov"],
    ...chosen,
  });
  await lane.cardAction("video-start");
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
  expect(lane.studioEditorSeed(runId)).toMatchObject({
    used: { music: "/song.m4a", cameras: ["/side.mov"] },
    picks: { music: "/song.m4a" },
  });
});

test("the Studio doesn't count short clips as made that the plan named as not possible yet", async () => {
  const { lane, deps, stateOf, answers } = scriptLane(folder);
  const flags = deps.flags();
  Object.assign(deps, {
    openEditor: async () => true,
    flags: () => ({ ...flags, studio: true, pc: true }),
  });
  // The kind is what counts: the editor's seed looks for "engine-clips" in the plan of the run and
  // of its ancestors.
  const blocked = [{ kind: "engine-clips", ask: "the short clips", why: "not yet" }];
  Object.assign(answers["plan"]?.["plan"] ?? {}, { blocked });
  const entered = await lane.enter({ entry: "voice", text: "edit this and make three shorts" });
  if (!entered.ok) throw new Error(entered.why);
  const { runId } = entered;
  // While the plan waits, the seed still shows the three clips that were asked for. The count
  // drops to 0 only in the editor's seed, which tells what was made.
  expect(lane.studioSeed(runId)).toMatchObject({ spec: { outputs: { clips: { count: 3 } } } });
  await lane.cardAction("video-start");
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(stateOf(runId)).toMatch(/^delivered/));
  expect(lane.studioEditorSeed(runId)).toMatchObject({
    spec: { outputs: { clips: { count: 0 } } },
  });
});

test("the Studio names the caption look that a change in words made", async () => {
  const { lane, deps, asked, stateOf, answers } = scriptLane(folder);
  const flags = deps.flags();
  Object.assign(deps, {
    openEditor: async () => true,
    flags: () => ({ ...flags, studio: true, pc: true }),
  });
  const runId = await asked();
  // Takes the run to wait for, since the first edit and its change share job-1 but not a run id.
  const finish = async (id: string) => {
    lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
    await vi.waitFor(() => expect(stateOf(id)).toMatch(/^delivered/));
  };
  await lane.cardAction("video-start");
  await finish(runId);
  answers["revise"] = {
    ok: true,
    plan: { jobId: "job-1", changes: ["captions", "export"], budget: 2 },
  };
  const revised = await lane.revise(runId, "make the captions yellow", { via: "typed" });
  if (!revised.ok) throw new Error(revised.why);
  await lane.cardAction("video-revise-yes");
  await finish(revised.runId);
  const seed = lane.studioEditorSeed(revised.runId);
  // The look comes from the run's own captionLook, which is laid over the spec when the editor's
  // seed is built.
  expect(seed).toMatchObject({ spec: { captions: { look: "classic-yellow" } } });
});

test("a plan that is being changed in the Studio can't be started, until the changes are given up", async () => {
  const { lane, namesOf, asked, said, stateOf } = scriptLane(folder);
  const runId = await asked();
  // Kept from before the plan is set aside, to show later that the very same card returns.
  const card = lane.frontCard();
  lane.setAside(runId);
  expect(lane.frontCard()).toBeNull();
  const refused = await lane.approve({ runId, via: "voice", plan_hash: null });
  expect(refused).toEqual({ ok: false, error: "changed" });
  // A refusal must leave the plan waiting and send no start, so that it can still be approved
  // later.
  expect([stateOf(runId), namesOf("start")]).toEqual(["awaiting-approval", []]);
  expect(await lane.turn("start the edit", {})).toMatchObject({ handled: true });
  expect(said.at(-1)).toBe("Choose the edit in the Edit Studio, then start it there.");

  lane.bringBack(runId);
  expect(lane.frontCard()).toEqual(card);
  await lane.cardAction("video-start");
  // Exactly one start: neither the refused approval nor the spoken request was held back and run
  // afterwards.
  expect([stateOf(runId), namesOf("start").length]).toEqual(["running", 1]);
});
