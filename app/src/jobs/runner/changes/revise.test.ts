/*
 * Drives the job runner against a scripted engine to check what happens to a delivered edit while
 * a change to it is read, priced, made, refused or cut short. Each test first brings a job to its
 * end, then replaces engine.step with its own answers and looks at the requests, events and saved
 * records that follow. A change takes two calls: revise reads and prices it, and start approves
 * that price. A step that never settles holds the job in mid-request, so that restart can play the
 * part of a quit.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs } from "#dev/test-kit/video/scripted-jobs.ts";
import type { StepRequest } from "#main/shared/video-wire.ts";

const folder = testFolder();
/**
 * Differs from the "b" hash of most revisions here, so a request shows which of the two approvals
 * it carries.
 */
const PLAN_HASH = "a".repeat(64);

test("a delivered edit is changed only after the change's own yes", async () => {
  const rig = createTestJobs(folder, { price: 3 });
  const { engine } = rig;
  const jobId = await rig.planned();
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3, plan_hash: PLAN_HASH } });
  await rig.ended();

  // Copied before step is replaced, so the rig's own step can still be called for the failed
  // answer further down.
  const answering = { ...engine };
  // A price of 1.5 becomes a budget of 2, which is why an approval of 1 credit is refused below
  // and one of 2 is accepted.
  const priced = { kind: "revision", plan_hash: "b".repeat(64), credits: 1.5, stages: ["draft"] };
  engine.step = async (body) => {
    const { revise, state } = body as StepRequest;
    rig.seen.push(structuredClone(body as StepRequest));
    return revise
      ? { state, status: "need", needs: [priced], summary: { revision: { status: "priced" } } }
      : { state, status: "done" };
  };
  const revise = { request: "shorter", via: "typed" } as const;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({
    ok: true,
    plan: { changes: ["draft"], budget: 2 },
  });
  // The change is read under the approval that the edit already had: the first plan's hash and its
  // 3 credits.
  expect(rig.seen.at(-1)).toMatchObject({
    revise: { via: "click" },
    approve: { plan_hash: PLAN_HASH, credits: 3 },
  });
  // Still the first delivery alone: pricing the change has made nothing yet.
  expect(rig.events.filter(({ type }) => type === "job-done")).toHaveLength(1);
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } })).toMatchObject({
    ok: false,
  });
  expect(await rig.runner.start({ jobId, approve: { via: "click", credits: 2 } })).toMatchObject({
    ok: true,
  });
  await vi.waitFor(() =>
    expect(rig.events.filter(({ type }) => type === "job-done")).toHaveLength(2),
  );
  // The start call gave no hash, so this one must have come from the priced revision.
  expect(rig.seen.at(-1)?.approve).toMatchObject({ plan_hash: priced.plan_hash, credits: 2 });

  engine.step = async (body) => ({
    ...((await answering.step(body)) as object),
    status: "failed",
    reason: "no idea",
  });
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({
    ok: false,
    error: "no idea",
    why: "failed",
  });
  // A change that couldn't be read leaves the edit delivered, not failed.
  expect(await rig.runner.status(jobId)).toMatchObject({ job: { status: "done" } });

  engine.step = () => Promise.reject(Object.assign(new Error(), { code: "invalid_request" }));
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: false });
  // An error while reading must not mark the saved edit for a new plan, because onResume refuses a
  // record with that mark.
  expect(rig.saved.get(jobId)).not.toContain("replan");

  // The reading never ends, so the record is saved as running when the restart comes. It must then
  // be found delivered again.
  engine.step = () => new Promise(() => {});
  void rig.runner.revise({ jobId, revise });
  await vi.waitFor(() => expect(rig.saved.get(jobId)).toContain('"status":"running"'));
  const afterQuit = await rig.restart();
  expect(await afterQuit.runner.status(jobId)).toMatchObject({ job: { status: "done" } });
});

test("an edit can be read and changed again after a change to it was cut short", async () => {
  const rig = createTestJobs(folder, { price: 3 });
  const { engine } = rig;
  const jobId = await rig.planned();
  // The job is only planned and nobody has agreed to its price, so resuming must not become a way
  // to start it.
  const unapproved = await rig.runner.resume({ jobId, via: "click" });
  expect(unapproved).toEqual({ ok: false, error: "no job with that id" });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3 } });
  await rig.ended();
  const stepsOf = (state: string) => rig.seen.filter((body) => body.state === state).length;

  const priced = { kind: "revision", plan_hash: "b".repeat(64), credits: 1, stages: ["draft"] };
  let isOffline = false;
  engine.step = async (given) => {
    const body = given as StepRequest;
    rig.seen.push(structuredClone(body));
    // Echoes the state that it was given, so the transcript's answer tells which version of the
    // edit was read.
    if (body.snapshot) return { snapshot: { kind: "words", of: body.state } };
    if (isOffline) return { state: "unread", status: "failed", reason: "offline" };
    if (body.revise) return { state: "priced", status: "need", needs: [priced] };
    return { state: "half-made", status: "failed", reason: "no connection" };
  };
  const revise = { request: "shorter", via: "click" } as const;
  await rig.runner.revise({ jobId, revise });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-failed" }));

  // The words come from "priced", the state before the failed attempt, and not from "half-made".
  const words = { ok: true, snapshot: { kind: "words", of: "priced" } };
  expect(await rig.runner.transcript(jobId)).toEqual(words);
  // While the next change can't be read, the one before can still be carried on.
  isOffline = true;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ error: "offline" });
  // The failed reading puts back the unfinished change, so the status is "failed" and not "done".
  expect(await rig.runner.status(jobId)).toMatchObject({ job: { status: "failed" } });
  isOffline = false;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: true });
  expect(rig.seen.at(-1)?.state).toBe("priced");
  // The new change starts from the delivered edit; what the failed one had made is never sent to
  // the engine.
  expect(stepsOf("half-made")).toBe(0);
});

// Once the engine has answered a step of the change, the expected approval is the first plan's,
// with 3 credits. Before that, it is the revision's own, with 1 credit.
test.each([
  { when: "was made in part", isTaken: true, expected: { credits: 3, plan_hash: PLAN_HASH } },
  { when: "had not begun", isTaken: false, expected: { credits: 1, plan_hash: "b".repeat(64) } },
])("a change that $when is carried on with an approval that the engine knows", async (it) => {
  const rig = createTestJobs(folder, { price: 3 });
  const { engine } = rig;
  const jobId = await rig.planned();
  await rig.runner.start({ jobId, approve: { via: "click", credits: 3, plan_hash: PLAN_HASH } });
  await rig.ended();

  const priced = { kind: "revision", plan_hash: "b".repeat(64), credits: 1, stages: ["draft"] };
  const answers = [{ state: "priced", status: "need", needs: [priced] }];
  // With this second answer the job goes on to send "half-made" and hangs there; without it, the
  // request that carries "priced" is the one that hangs.
  if (it.isTaken) answers.push({ state: "half-made", status: "working", needs: [] });
  engine.step = async (body) => {
    rig.seen.push(structuredClone(body as StepRequest));
    return answers.shift() ?? new Promise(() => {});
  };
  await rig.runner.revise({ jobId, revise: { request: "shorter", via: "click" } });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  const state = it.isTaken ? "half-made" : "priced";
  await vi.waitFor(() => expect(rig.seen.at(-1)?.state).toBe(state));

  const afterQuit = await rig.restart();
  await afterQuit.runner.resume({ jobId, via: "voice" });
  await vi.waitFor(() =>
    expect(rig.seen.at(-1)).toMatchObject({ restart: true, approve: { via: "voice" } }),
  );
  // Only the way of saying yes is new. Credits and hash must match exactly, since toEqual allows
  // no other fields.
  expect(rig.seen.at(-1)?.approve).toEqual({ via: "voice", ...it.expected });
});

test("a quit while a change is read keeps what the unfinished one before it had made", async () => {
  const rig = createTestJobs(folder, { price: 3 });
  const { engine } = rig;
  const jobId = await rig.started(3);
  await rig.ended();

  const priced = { kind: "revision", plan_hash: PLAN_HASH, credits: 1, stages: ["draft"] };
  // Used up in order: the first change is priced, making it fails halfway, and the second change
  // is still being read when the answers run out.
  const answers = [
    { state: "priced", status: "need", needs: [priced] },
    { state: "half-made", status: "failed", reason: "no connection" },
    { state: "reading", status: "working" },
  ];
  engine.step = async (body) => {
    rig.seen.push(structuredClone(body as StepRequest));
    return answers.shift() ?? new Promise(() => {});
  };
  const revise = { request: "shorter", via: "click" } as const;
  await rig.runner.revise({ jobId, revise });
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(rig.events.at(-1)).toMatchObject({ type: "job-failed" }));
  void rig.runner.revise({ jobId, revise });
  await vi.waitFor(() => expect(rig.seen.at(-1)?.state).toBe("reading"));

  const afterQuit = await rig.restart();
  expect(await afterQuit.runner.resume({ jobId, via: "click" })).toMatchObject({ ok: true });
  // Resuming goes back to the first change's "half-made", not to the "reading" state of the one
  // that the quit interrupted.
  await vi.waitFor(() => expect(rig.seen.at(-1)?.state).toBe("half-made"));
});

test("a change starts without what was read for the one before, and can be carried on", async () => {
  const id = "0123456789abcdef";
  const rig = createTestJobs(folder, {
    price: 3,
    deps: { laneNeeds: { timeline: async () => ({ seen: 1 }) } },
  });
  const { engine } = rig;
  const jobId = await rig.started(3);
  await rig.ended();

  const bodies: StepRequest[] = [];
  // Functions, so that the rejected promise is created only when its turn comes. Made up front, it
  // would count as an unhandled rejection.
  const answers: (() => unknown)[] = [
    () => ({ state: "a", status: "need", needs: [{ kind: "timeline", id, project: "Edit" }] }),
    () => Promise.reject(Object.assign(new Error(), { code: "video_state_expired" })),
    () => ({
      state: "b",
      status: "need",
      needs: [{ kind: "revision", plan_hash: PLAN_HASH, credits: 1, stages: [] }],
    }),
    () => ({ state: "c", status: "failed", reason: "offline" }),
  ];
  engine.step = async (body) => {
    bodies.push(structuredClone(body as StepRequest));
    return answers.shift()?.();
  };
  const revise = { request: "shorter", via: "click" } as const;
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: false });
  // The second request brings the timeline that the first answer asked for, filed under the id of
  // that need.
  expect(bodies[1]?.facts?.timelines).toEqual({ [id]: { seen: 1 } });
  expect(await rig.runner.revise({ jobId, revise })).toMatchObject({ ok: true });
  // The failed change's timeline must not travel with the next one, whose first request carries no
  // facts at all.
  expect(bodies[2]?.facts).toBeUndefined();
  await rig.runner.start({ jobId, approve: { via: "click", credits: 1 } });
  await vi.waitFor(() => expect(rig.events.at(-1)?.type).toBe("job-failed"));
  // The expired state belonged to the earlier change. If its mark had stayed on the job, the
  // resume below would be refused.
  expect(rig.events.at(-1)).not.toHaveProperty("replan");
  expect(await rig.runner.resume({ jobId, via: "click" })).toEqual({ ok: true, jobId });
});
