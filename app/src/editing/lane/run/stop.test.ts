import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import type { FileStore } from "#main/jobs/store/file-store.ts";
import { createEditingLane } from "../index.ts";

const folder = testFolder();

async function running() {
  const rig = scriptLane(folder);
  const runId = await rig.started();
  await rig.clock.advance(60_000);
  const say = async (words: string) => {
    await rig.clock.advance(1000);
    const hold = { heldSince: rig.clock.now() };
    const { handled } = await rig.lane.answer(words, hold);
    return handled || (await rig.lane.turn(words, hold)).handled;
  };
  return { ...rig, runId, say };
}

test("an edit that a “stop” has ended can be carried on, since its work is paid for", async () => {
  const { lane, namesOf, say } = await running();
  await say("stop"); // perhaps meant for Moxel's voice
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
  expect(await say("carry on with the edit")).toBe(true);
  expect(namesOf("resume")).toEqual([{ jobId: "job-1", via: "voice" }]);
});

test.each(["not now", "later", "no"])(
  "“%s” to more credits keeps the work that is paid for",
  async (words) => {
    const { lane, namesOf, say } = await running();
    lane.onJobEvent({ type: "budget-question", jobId: "job-1", spent: 50, needed: 6 });
    await say(words);
    lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "budget" });
    expect(await say("carry on with the edit")).toBe(true);
    expect(namesOf("resume")).toEqual([{ jobId: "job-1", via: "voice" }]);
  },
);

test("video editing that is switched off in Settings stops every edit, and says so once", async () => {
  const { lane, said, namesOf, asked, deps, started } = scriptLane(folder);
  deps.jobs.planVideo = async () => plannedJob(`job-${lane.list().length}`);
  await started();
  await asked();
  said.length = 0;
  expect(await lane.disable()).toEqual({ ok: true, stopped: 2 });
  expect(lane.list()).toMatchObject([{ state: "stopped" }, { state: "stopping" }]);
  expect([lane.frontCard(), said]).toEqual([null, ["Okay, I've stopped the edit."]]);
  expect(namesOf("stop")).toEqual(["job-1"]);
});

test("nothing begins or goes on while video editing is switched off, and the newest is offered once it is on", async () => {
  const { deps, shown, namesOf, started } = scriptLane(folder);
  const runId = await started();
  const next = createEditingLane(deps);
  const flags = deps.flags();
  deps.flags = () => ({ ...flags, enabled: false });
  await next.recoverOnLaunch();
  const off = { ok: false, why: "off", line: "Video editing is switched off in Settings." };
  expect(await next.request({ entry: "desk", text: "" })).toEqual(off);
  expect(await next.revise(runId, "shorter", { via: "desk" })).toEqual(off);
  expect(await next.resume(runId, { via: "click" })).toEqual({ ok: false, error: "off" });
  expect([namesOf("plan").length, namesOf("resume"), next.frontCard()]).toEqual([1, [], null]);

  deps.flags = () => flags;
  next.enable();
  expect(next.frontCard()).toEqual({ kind: "carry-on", runId });
  expect(shown.at(-1)?.text).toContain("Talk");
});

test("an edit that is under way can be carried on after video editing was switched off and on", async () => {
  const { lane, started, stateOf } = scriptLane(folder);
  const runId = await started();
  await lane.disable();
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped", spent: 20 });
  expect(stateOf(runId)).toBe("stopped");
  lane.enable();
  expect(lane.frontCard()).toEqual({ kind: "carry-on", runId });
});

test("a sign-out that moves to another folder reads its edits once, and offers one", async () => {
  const first = scriptLane(folder);
  await first.started();
  await new Promise(setImmediate); // the last save
  const lane = createEditingLane(first.deps);
  const list = vi.fn(first.deps.store.list);
  const home = { ...first.deps.store.here(), list };
  first.deps.store.here = () => home;
  first.shown.length = 0;
  await Promise.all([lane.accountChanged(), lane.accountChanged()]);
  expect(list).toHaveBeenCalledOnce();
  expect(first.shown).toMatchObject([{ text: expect.stringContaining("Talk") }]);
});

test("an account that is left without a folder of its own leaves no edits to the next user", async () => {
  const { lane, saved, started, restart } = scriptLane(folder);
  const runId = await started();
  await lane.accountChanged(); // the same folder is read again
  expect(lane.list()).toEqual([]);
  const { lane: restarted } = await restart();
  expect([restarted.list(), saved.get(runId)]).toMatchObject([[], { reason: "signed-out" }]);
});

test("another account never sees the last one's edits, and they stop", async () => {
  const { lane, saved, sent, namesOf, deps, started } = scriptLane(folder);
  let work: string | null = null;
  deps.showWork = (line) => (work = line);
  const runId = await started();
  expect(work).toBe("Editing Talk");
  const old = deps.store.here();
  const empty: FileStore = { ...old, list: async () => [], load: async () => null };
  deps.store.here = () => empty;
  expect(await lane.accountChanged()).toEqual({ ok: true, stopped: 1 });
  expect([lane.list(), work]).toEqual([[], null]);
  expect(sent.at(-1)).toMatchObject({ type: "state", runId, state: "idle" }); // Moxel acts it out no longer
  expect(namesOf("stop")).toEqual(["job-1"]);
  expect(saved.get(runId)).toMatchObject({ state: "stopped", reason: "signed-out" });
});

/** An edit under way, whose account can leave and come back. */
async function ofAnAccount() {
  const rig = scriptLane(folder);
  const runId = await rig.started();
  const { lane, deps } = rig;
  const own = deps.store.here();
  const signOut = () => {
    deps.store.here = () => ({ ...own, list: async () => [], load: async () => null });
    return lane.accountChanged();
  };
  const signIn = () => {
    deps.store.here = () => own;
    return lane.accountChanged();
  };
  return { ...rig, runId, signOut, signIn };
}

test("a paid edit that a sign-out stopped is offered once its account is back, until the user answers", async () => {
  const { lane, said, namesOf, runId, signOut, signIn } = await ofAnAccount();
  await signOut();
  expect(lane.frontCard()).toBeNull();
  await signIn();
  expect(said.at(-1)).toBe("Talk stopped part-way. Shall I carry on with it?");
  await lane.cardAction("video-carry-on");
  expect(lane.status(runId)).toMatchObject({ state: "running" });
  await signOut();
  await signIn();
  await lane.cardAction("video-carry-stop");
  await signOut();
  await signIn();
  expect(lane.frontCard()).toBeNull();
  expect([namesOf("start").length, namesOf("resume").length]).toEqual([1, 1]);
});

test("an edit that a sign-out stopped can still go on when its job ends only after the next sign-in", async () => {
  const { lane, stateOf, runId, signOut, signIn } = await ofAnAccount();
  await signOut();
  await signIn();
  lane.onJobEvent({ type: "job-stopped", jobId: "job-1", reason: "stopped" });
  await lane.cardAction("video-carry-on");
  expect(stateOf(runId)).toBe("running");
});

test("an edit that was made as its account signed out is delivered once that is back", async () => {
  const { lane, namesOf, answers, runId, until, signOut, signIn } = await ofAnAccount();
  await signOut();
  answers["status"] = { ok: true, job: { status: "done", files: [] } };
  await signIn();
  await lane.cardAction("video-carry-on");
  await until(runId, /^delivered/);
  expect(namesOf("resume")).toEqual([]); // the runner refuses to carry on a finished job
});
