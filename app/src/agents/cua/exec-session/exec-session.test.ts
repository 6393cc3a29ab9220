import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { createExecSessions, type RunControls, type RunResult } from "./index.ts";

const PLAN = [{ verb: "wait", ms: 5 }] as const;

function setUp() {
  const clock = createTestClock();
  const stopTyping = vi.fn<() => void>();
  const sessions = createExecSessions({ clock, stopTyping });
  /** Starts a run that ends when the test says so. */
  const start = (kind: "plan" | "computer" = "plan") => {
    const work = deferred<RunResult | null>();
    const controls = deferred<RunControls>();
    const run = (_plan: unknown, given: RunControls) => {
      controls.resolve(given);
      return work.promise;
    };
    const session = sessions.startSession(PLAN, [{ label: "Look" }], run, { kind, evictMs: 500 });
    const end = (result: RunResult | null) => work.resolve(result);
    const fail = (error: Error) => work.reject(error);
    return { session, controls: controls.promise, end, fail };
  };
  return { clock, sessions, start, stopTyping };
}

test("one run or claim drives the input at a time, until it has settled", async () => {
  const { sessions, start } = setUp();
  const first = start();
  expect(start().session).toBeNull();
  expect(sessions.claimInput("pointing")).toBeNull();

  expect(first.session?.veto()).toBe(true);
  expect(sessions.inputBusy()).toBe(true); // the verb in flight may still act
  first.end({ ok: true });
  await first.session?.done();

  const claim = sessions.claimInput("pointing");
  expect(start().session).toBeNull();
  claim?.();
  const next = sessions.claimInput("pointing");
  claim?.(); // a late release must not free the next claim
  expect(sessions.inputBusy()).toBe(true);
  next?.();
  expect(start().session).not.toBeNull();
});

test("a Stop takes effect at once and wins over the run's own result", async () => {
  const { sessions, start, stopTyping } = setUp();
  const { session, controls, end } = start();
  const seen: string[] = [];
  session?.subscribe(({ status, tape }) => seen.push(`${status} ${tape[0]?.status}`));
  session?.subscribe(() => {
    throw new Error("a closed page");
  });
  const { onStep, signal } = await controls;
  onStep(0, "running");
  expect(sessions.vetoSession(session?.id ?? "")).toBe(true);
  expect([signal.aborted, stopTyping.mock.calls.length]).toEqual([true, 1]);
  expect(session?.toJSON()).toMatchObject({ status: "vetoed", canVeto: false, ok: false });
  expect(session?.veto()).toBe(false);

  onStep(0, "failed"); // as the runner sees it
  end({ ok: true });
  await session?.done();
  expect(new Set(seen)).toEqual(new Set(["running running", "vetoed vetoed"]));
});

test("a run that throws fails with its message", async () => {
  const { session, fail } = setUp().start();
  fail(new Error("the reader has gone"));
  const result = { ok: false, reason: "exception", detail: "the reader has gone" };
  expect(await session?.done()).toEqual(result);
  expect(session?.status).toBe("failed");
});

test("the tape gains rows for steps that were not planned", async () => {
  const { session, controls } = setUp().start();
  const { onStep } = await controls;
  onStep(0, "done", "");
  onStep(2, "running");
  expect(session?.toJSON().tape).toEqual([
    { label: "Look", status: "done" },
    { label: "Step 2", status: "pending" },
    { label: "Step 3", status: "running" },
  ]);
});

test("a kill switch stops the runs of its kind, and the last one also a claim", async () => {
  const { sessions, start } = setUp();
  const { session, end } = start("computer");
  expect([sessions.vetoKind("plan"), sessions.vetoKind("computer")]).toEqual([0, 1]);
  end(null);
  await session?.done();
  const claim = sessions.claimInput("pointing");
  expect([sessions.vetoAll(), sessions.vetoAll()]).toEqual([1, 0]);
  expect(claim?.signal.aborted).toBe(true);
});

test("a finished session can be read until its grace period ends", async () => {
  const { clock, sessions, start } = setUp();
  const { session, end } = start();
  end({ ok: true });
  await session?.done();
  await clock.advance(499);
  expect(sessions.getSession("1")?.toJSON()).toMatchObject({ status: "done", ok: true });
  await clock.advance(2);
  expect(sessions.getSession("1")).toBeNull();
});

test.each([
  { name: "a payment", last: { reason: "policy-denied", detail: "needs-you" }, ending: "needsYou" },
  {
    name: "a late press",
    last: { reason: "ax-press-failed", slow: true as const },
    ending: "unsure",
  },
  {
    name: "a change that did not come",
    last: { reason: "verify-appear", verify: "mismatch" },
    ending: "unsure",
  },
  { name: "a missing label", last: { reason: "target-not-found" }, ending: null },
])("the snapshot tells a run that ended on $name", async ({ last, ending }) => {
  const { session, end } = setUp().start();
  end({ ok: false, results: [{ ok: true }, { ok: false, ...last }] });
  await session?.done();
  const { needsYou, unsure } = session?.toJSON() ?? {};
  expect([needsYou && "needsYou", unsure && "unsure"].find(Boolean) ?? null).toBe(ending);
});
