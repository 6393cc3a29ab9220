/*
 * Takes an edit for Resolve from the plan card through its import, and checks what Resolve is
 * asked to do by itself and how its answer ends up in the delivery. A helper starts the edit and
 * stops just before the job ends, so that a test can first set the operator's check or read the
 * plan. Calling deliver then lets the import be offered, and the test ends that offer with
 * evidence as Resolve's script would give it. Later versions, restarts and waits on a controlled
 * clock build on the same rig.
 */
import { utimesSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { RESOLVE_STUDIO as studio } from "#dev/test-kit/video/resolve-studio.ts";
import { type Ended, scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import type { FinishResult } from "#main/editing/resolve/finish/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";

const folder = testFolder();
const file = (name: string) => folder("Edits", "Talk", name);
const LUT = "ottervale-grade-0123456789ab.cube";
/**
 * The catalog of Studio with an edition that nothing confirms. The reason then has to come from
 * the probe that a test adds.
 */
const unproven = { ...studio, edition: { value: "unknown", source: "none" } };
/** What Resolve did by itself, as its script tells. */
const did = (outcome: FinishResult["outcome"]) => ({
  finish: { ran: true, why: null, outcome, render: false },
});
const GRADED: Ended = { status: "ok", evidence: did({ grade: { status: "done" } }) };

/** An edit for Resolve, whose job is about to end. */
async function forResolve(
  catalog: object | null,
  text = "edit this for Resolve in warmer colours",
  planned: UnknownRecord = {},
) {
  const rig = scriptLane(folder);
  // Has to come before the edit is asked for, as the plan's answer is used for the card.
  Object.assign(rig.answers["plan"] ?? {}, planned);
  const { operator, offers, offered } = scriptOperator();
  Object.assign(rig.deps, { operator, resolveCatalog: async () => catalog });
  const runId = await rig.asked(text);
  // Taken before the start is tapped, while the plan card is still the last one shown.
  const plan = rig.shown.at(-1)?.text ?? "";
  await rig.lane.cardAction("video-start");
  // The grade's file lies in the edit's folder before the job ends, so the import can name it in
  // its expected luts.
  writeFileSync(file(LUT), "");
  const deliver = () => rig.finishJob(rig.writeProject());
  const reaches = (state: string) => rig.until(runId, state);
  return { ...rig, plan, deliver, reaches, offered, offers, check: operator.check, runId };
}

test("Resolve Studio is asked for what the plan card named, and its render is the movie", async () => {
  const { plan, deliver, offered, reaches, said, lane, runId } = await forResolve(studio);
  expect(plan).toContain("Then Resolve Studio does: the colour grade and the render.");
  deliver();
  const { need, hooks, end } = await offered(1);
  // The timeline must last 9/1 seconds, and the grade must be the file in the edit's own folder.
  // The render is asked for apart from the "then" list, which holds the grade alone.
  expect(need).toMatchObject({
    recipe: "resolve.import-timeline",
    args: { file: file(`${PROJECT}.fcpxml`), timeline: PROJECT, render: "auto" },
    expect: { duration: "9/1", luts: { grade: file(LUT) } },
  });
  expect(need.args["then"]).toEqual(["grade"]);
  hooks.onRender?.("resolve");
  expect(said.at(-1)).toContain("Resolve is making the movie");
  const movie = { file_name: `${PROJECT}.mov`, duration_s: 9, fps: "25/1" };
  const finish = did({ grade: { status: "done" }, render: { status: "done" } });
  // The movie's facts and the finish travel in one evidence object. The 9 seconds match the length
  // that the import was told to expect.
  end({ status: "ok", evidence: { ...movie, ...finish } });
  await reaches("delivered");
  expect(lane.status(runId)).toMatchObject({
    delivery: { movie: `${PROJECT}.mov`, checks: { passed: 4 }, gaps: [] },
  });
});

test("the next version of an edit has the colour and the movie that Resolve made of the first", async () => {
  const { deliver, offered, reaches, lane, runId, answers } = await forResolve(studio);
  deliver();
  (await offered(1)).end(GRADED);
  await reaches("delivered");
  const other = file("ottervale-grade-ba9876543210.cube"); // of another edit of the recording
  writeFileSync(other, "");
  // Both files get the same time, so their age can't tell which of them belongs to this edit.
  for (const lut of [file(LUT), other]) utimesSync(lut, 0, 0);
  answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
  await lane.revise(runId, "make it shorter", { via: "typed" });
  await lane.cardAction("video-revise-yes");
  deliver();
  // The first version's import was offer one, so the second version's is offer two.
  const { args, expect: expected } = (await offered(2)).need;
  expect([args["then"], args.render]).toEqual([["grade"], "auto"]);
  expect(expected.luts).toEqual({ grade: file(LUT) });
});

test("a change takes the colour that Resolve puts on off, and on again", async () => {
  const { deliver, offered, reaches, until, runId, answers, changed } = await forResolve(studio);
  deliver();
  (await offered(1)).end(GRADED);
  await reaches("delivered");
  answers["revise"] = { ok: true, plan: { jobId: "job-1", changes: ["draft"], budget: 4 } };
  // Each row builds on the version before it. "make it shorter" says nothing of colour and still
  // has an empty list, because the refusal in row two carries over. Asking for warmer colours
  // brings the grade back.
  for (const [count, words, then] of [
    [2, "No colour grade, please", []],
    [3, "make it shorter", []],
    [4, "make the colours warmer", ["grade"]],
  ] as const) {
    // A change gives a run id of its own, and the wait below is for that run, not for the first
    // one.
    const revised = await changed(runId, words, "typed");
    deliver();
    const { need, end } = await offered(count);
    expect(need.args["then"]).toEqual(then);
    end(GRADED);
    await until(revised, "delivered");
  }
});

test("Resolve isn't said to match the colour of a video that could not be read", async () => {
  const notDone = [{ kind: "reference", ask: "the colour of a video you pick", why: "unreadable" }];
  const words = "edit this for Resolve and make the colours match my other video";
  const { plan } = await forResolve(studio, words, { notDone });
  expect(plan).toContain("the colour of a video you pick (unreadable)");
  expect(plan).not.toContain("a video to match");
});

// The first row has the script's own answer, and "refused" adds no gap beyond the missing grade.
// The other two have no finish in their evidence, so the second gap follows from the catalog's
// probe: "not-connected" leads to scripting, "no-python" to Python.
test.each([
  [
    "the grade was refused",
    studio,
    did({ grade: { status: "failed", why: "refused" } }),
    ["resolve-lut"],
  ],
  [
    "scripting is off",
    { ...unproven, probe: { ran: true, why: "not-connected" } },
    {},
    ["resolve-lut", "resolve-scripting"],
  ],
  [
    "there is no Python",
    { ...unproven, probe: { ran: false, why: "no-python" } },
    {},
    ["resolve-lut", "resolve-python"],
  ],
])("what Resolve left out is named when %s", async (_, catalog, evidence, gaps) => {
  const { deliver, offered, reaches, lane, runId } = await forResolve(catalog);
  deliver();
  const { end } = await offered(1);
  // The same end is used for all rows, so the gaps differ only by catalog and evidence.
  end({ status: "unverified", why: "no-movie", evidence });
  await reaches("delivered-with-gaps");
  expect(lane.status(runId)).toMatchObject({ delivery: { import: "unverified", gaps } });
});

test.each([
  ["Studio", studio, "Then Resolve Studio does: stabilization and the render."],
  ["a Resolve that can't be read", null, "If it's Resolve Studio, it then does: stabilization"],
])(
  "a tool of Resolve's takes the place of what no step does, for %s",
  async (_, catalog, words) => {
    const { plan } = await forResolve(catalog, "edit this for Resolve and stabilize it");
    expect(plan).toContain(words);
    expect(plan).not.toContain("steadier");
  },
);

// The session hook marks the point where the import began. Before it, a resume offers the import
// again and waits for the operator. After it, the count stays at one and the edit ends with gaps,
// since a second import could add the timeline twice.
test.each([
  { tapped: false, offered: 2, state: "awaiting-operator" },
  { tapped: true, offered: 1, state: "delivered-with-gaps" },
])("after a quit, an import that began ($tapped) is not made twice", async (expected) => {
  const first = await forResolve(studio);
  first.deliver();
  const { hooks } = await first.offered(1);
  if (expected.tapped) hooks.onSession?.("s1");
  const { lane } = await first.restart();
  await lane.resume(first.runId, { via: "click" });
  await vi.waitFor(() => expect(lane.status(first.runId)).toMatchObject({ state: expected.state }));
  // The offers of both lanes are counted in the first rig's list.
  expect(first.offers).toHaveLength(expected.offered);
});

test("an import whose steps never began is not told as given to Resolve", async () => {
  const { deliver, offered, reaches, said, lane, runId } = await forResolve(studio);
  deliver();
  // With no consent the steps never ran, so the import is "blocked" and not "unverified", and the
  // user is told that the edit wasn't added.
  (await offered(1)).end({ status: "failed", why: "not-ready", consent: null });
  await reaches("delivered-with-gaps");
  expect(said.at(-1)).toMatch(/^Your edit is ready in the Talk folder.*the edit wasn’t added/);
  expect(lane.status(runId)).toMatchObject({ delivery: { import: "blocked" } });
});

test("an import waits for what drives the input at that moment", async () => {
  const { deliver, offered, offers, check, clock } = await forResolve(studio);
  // Set before the job ends, so that the very first check already finds the input busy.
  check.mockResolvedValue({ ok: false, why: "input-busy" });
  deliver();
  await vi.waitFor(() => expect(check).toHaveBeenCalled());
  await clock.advance(5 * 60_000); // a task of Moxel's in another app
  check.mockResolvedValue({ ok: false, why: "dialog-open" }); // the task left it open
  await clock.advance(30_000);
  // Neither the five busy minutes nor the open dialog ends the wait, and nothing is offered during
  // them. The offer comes within 15 seconds of a check that passes.
  expect(offers).toEqual([]);
  check.mockResolvedValue({ ok: true });
  await clock.advance(15_000);
  expect((await offered(1)).need.recipe).toBe("resolve.import-timeline");
});

test("the window that a project is opened with does not end the wait for it", async () => {
  const { deliver, offered, offers, check, clock, shown } = await forResolve(studio);
  check.mockResolvedValue({ ok: false, why: "resolve-not-running" });
  deliver();
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  // The card is already up when the reason changes from a Resolve that isn't running to an open
  // sheet. That must count neither as open, which would offer the import too early, nor as an end
  // of the wait.
  check.mockResolvedValue({ ok: false, why: "sheet-open" });
  await clock.advance(6000);
  expect(offers).toEqual([]);
  check.mockResolvedValue({ ok: true });
  await clock.advance(3000);
  expect((await offered(1)).need.recipe).toBe("resolve.import-timeline");
});

test("the user is asked to open a project first, and Not now leaves Resolve as it is", async () => {
  const { deliver, reaches, lane, runId, shown, check } = await forResolve(studio);
  check.mockResolvedValue({ ok: false, why: "resolve-not-running" });
  deliver();
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  expect(shown.at(-1)?.text).toContain("Open your project in DaVinci Resolve");
  await lane.cardAction("video-timeline-no");
  // A no is the user's choice, so the state is plain "delivered" and not "delivered-with-gaps".
  await reaches("delivered");
  expect(lane.status(runId)).toMatchObject({ delivery: { import: "declined" } });
});
