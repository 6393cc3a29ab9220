/*
 * Runs session lanes, agent runs and the store of pending settles against a gateway started for
 * each test, then compares the ledger's charges with the time and work that passed. `sessions()`
 * and `host()` build the client side around the current account, and both read the shared clock,
 * gateway and account that `beforeEach` replaces. Faults are arranged just before the request they
 * should hit, because they apply to the next matching ones. Posts made through `sessions()` are
 * tracked in `underWay`, so that `pass` and `answered` can let them finish before time moves on or
 * a test ends.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { type SignedIn, signedIn } from "#dev/gateway/signed-in.ts";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import { createHostAgentRuns } from "./agent-runs.ts";
import { createLaneSessions } from "./lane-sessions.ts";
import { createMeteredLanes } from "./lanes.ts";
import { createPendingSettles } from "./pending-settles.ts";

// These tests check a local gateway's ledger: each piece of work is charged once or not at all.
const SECOND = 1_000;
const MINUTE = 60 * SECOND;
const PER_SECOND = 28;
/**
 * Flat per run: the tests expect the same amount for a run settled with 3 steps and for one
 * settled with 40.
 */
const PER_RUN = 30_000;

const folder = testFolder();
let clock: TestClock;
let gateway: Gateway;
let ada: SignedIn;
beforeEach(async () => {
  clock = createTestClock();
  gateway = await startGateway({ clock, paceMs: 0 });
  ada = await signedIn(gateway);
});
afterEach(() => gateway.close());

const charged = () => Object.values(gateway.ledger.charged(ada.accountId));
/**
 * Shared by all tests in the file, so a test that leaves a request pending must drain it with
 * `answered()`; the sign-out test relies on an exact size.
 */
const underWay = new Set<Promise<unknown>>();
/** Advances the clock, letting pending requests finish at each step. */
const pass = async (ms: number) => {
  // Steps are at most one minute, so 150 seconds pass as 60, 60 and 30. Answers to one step's
  // requests arrive before the next step, instead of after the whole wait.
  for (let left = ms; left > 0; left -= MINUTE) {
    await clock.advance(Math.min(left, MINUTE));
    await answered();
  }
};
async function answered(): Promise<void> {
  while (underWay.size > 0) {
    await Promise.allSettled(underWay);
    // `allSettled` sees only the promises present when it was called. This turn of the event loop
    // lets finished posts leave the set and follow-up posts enter it before the size is checked
    // again.
    await new Promise((done) => setImmediate(done));
  }
}

function sessions() {
  const lanes = createMeteredLanes({
    ...ada.client,
    post(...request) {
      const answer = ada.client.post(...request);
      underWay.add(answer);
      // The `catch` covers only this side chain, so a refused post causes no unhandled rejection
      // here. The caller still gets the rejection through `answer`.
      answer.catch(() => {}).finally(() => underWay.delete(answer));
      return answer;
    },
  });
  const told: unknown[] = [];
  // The lane asks for `signIn.lanes` through a function, so a test can switch accounts by
  // replacing this property.
  const signIn = { lanes };
  const lane = createLaneSessions({
    lanes: () => signIn.lanes,
    // `Object(error)` turns null or undefined into an empty object, so reading `code` cannot
    // throw.
    report: (kind, error) => told.push(`${kind} ${Object(error).code}`),
    clock,
  });
  return { ...lane, lanes, signIn, told };
}

test("meters a meeting from start to end, across a system sleep", async () => {
  const { meeting, told } = sessions();
  meeting.start();
  const first = await meeting.ensure();
  await pass(10 * MINUTE);
  expect(meeting.id()).toBe(first);
  gateway.faults.arrange({ route: "/v1/sessions", cut: true, times: 3 }); // the computer is away for three beats
  await pass(4 * MINUTE);
  await vi.waitFor(() => expect(meeting.id()).not.toBe(first));
  await pass(5 * MINUTE);
  await meeting.stop();
  expect(meeting.wanted()).toBe(false);
  // The first session counts its ten minutes (600 × 28 = 16,800) and the second its five (300 × 28
  // = 8,400). The four minutes away are in neither.
  expect(charged()).toEqual([600 * PER_SECOND, 300 * PER_SECOND]);
  expect(told).toEqual([]);
});

test("a session that opens after the meeting has ended is closed at once, and counts nothing", async () => {
  const { meeting } = sessions();
  // The delay keeps the open unanswered until `stop()` has been called, which is the order this
  // test needs.
  gateway.faults.arrange({ route: "/v1/sessions", delayMs: 40 });
  meeting.start();
  const late = meeting.ensure();
  await meeting.stop();
  expect(await late).toBeNull();
  await answered();
  // Time passes and one more request is made before the ledger is read, so a charge that came late
  // would show too.
  await pass(30 * MINUTE);
  await ada.client.get("/v1/usage");
  expect(charged()).toEqual([]);
});

test("reports exhausted hours once and opens no more sessions", async () => {
  const { meeting, told } = sessions();
  gateway.ledger.setLimit(ada.accountId, 1);
  meeting.start(() => told.push("refused"));
  await meeting.ensure();
  // Goes on well after the refusal, so a repeated report would show in `told` and another session
  // as a second charge.
  await pass(20 * MINUTE);
  expect(told).toEqual(["meeting meeting_hours_exhausted", "refused"]);
  expect([meeting.wanted(), meeting.id()]).toEqual([false, null]);
  expect(charged()).toHaveLength(1);
});

test("reports a temporary open failure only at the start of a meeting, and retries", async () => {
  const { meeting, told } = sessions();
  // Two refusals, so the first is reported, the second stays silent and a later try succeeds
  // within the two minutes.
  gateway.faults.arrange({ route: "/v1/sessions", refuse: "provider_outage", times: 2 });
  meeting.start();
  await vi.waitFor(() => expect(told).toEqual(["meeting provider_outage"]));
  await pass(2 * MINUTE);
  expect(meeting.id()).toEqual(expect.any(String));
  expect(told).toHaveLength(1);
  await meeting.stop();
});

test("dictation shares one session, renews it before the gateway's limit and closes it when idle", async () => {
  const { dictation, lanes, told } = sessions();
  const open = vi.spyOn(lanes.sessions, "open");
  const [first, same] = await Promise.all([dictation.ensure(), dictation.idWithin()]);
  expect(first).toBe(same);
  // Uses the session at minutes 0 to 8 and ends at minute 9, when the next request must already
  // get a new one.
  for (let minute = 0; minute < 9; minute += 1) {
    expect(await dictation.idWithin()).toBe(first);
    await pass(MINUTE);
  }
  expect(await dictation.idWithin()).not.toBe(first);
  expect(open).toHaveBeenCalledTimes(2);
  await pass(10 * MINUTE);
  // The first session is charged for nine minutes (540 s). The second is used once and then left
  // alone for ten minutes, yet is charged for only three (180 s), because it was closed as idle.
  expect(charged()).toEqual([540 * PER_SECOND, 180 * PER_SECOND]);
  expect(told).toEqual([]);
});

test("dictation continues without a session that is late, and reports only the first failure", async () => {
  const { dictation, told } = sessions();
  gateway.faults.arrange({ route: "/v1/sessions", delayMs: 60, refuse: "credits_exhausted" });
  const id = dictation.idWithin();
  // One second on the test clock is enough for `idWithin` to answer null. The refusal is awaited
  // separately, since its report may come later.
  await clock.advance(SECOND);
  expect(await id).toBeNull();
  await vi.waitFor(() => expect(told).toEqual(["dictation credits_exhausted"]));
  gateway.faults.arrange({ route: "/v1/sessions", refuse: "credits_exhausted" });
  expect(await dictation.ensure()).toBeNull();
  expect(told).toHaveLength(1);
});

test("sign-out waits a bounded time for the last close", async () => {
  const lane = sessions();
  lane.meeting.start();
  await lane.meeting.ensure();
  // Arranged after the session has opened, so the delay falls on the close.
  gateway.faults.arrange({ route: "/v1/sessions", delayMs: 300 });
  const stopped = lane.stopAll();
  await clock.advance(2 * SECOND);
  await stopped;
  // The close is still unanswered here, which proves that `stopAll` returned without it. The next
  // line drains it for the following test.
  expect(underWay.size).toBe(1);
  await answered();
});

test("a new account never gets the previous account's sessions", async () => {
  const { meeting, dictation, signIn } = sessions();
  meeting.start();
  const hers = [await meeting.ensure(), await dictation.ensure()];
  signIn.lanes = createMeteredLanes((await signedIn(gateway, "bob@ottervale.example")).client);
  expect(meeting.id()).toBeNull();
  const his = [await meeting.ensure(), await dictation.ensure()];
  // Null is added on purpose: the size is 5 only if all four ids differ and none of them is null.
  expect(new Set([...hers, ...his, null]).size).toBe(5);
  await answered();
});

// ---- runs -----------------------------------------------------------------------------------------------------------

function host(who: { client: SignedIn["client"]; accountId: string } | null = ada) {
  const pending = createPendingSettles({ file: folder("settles.json"), now: () => clock.now() });
  const runs = createHostAgentRuns({
    gateway: () => who?.client ?? null,
    accountId: async () => who?.accountId ?? null,
    pending,
  });
  return { runs, pending };
}

test("a settle that failed on the network is sent once at the next start", async () => {
  const { runs } = host();
  const run = await runs.open();
  await runs.start(run);
  gateway.faults.arrange({ route: "/v1/agent/runs", cut: true });
  await expect(runs.settle(run, { outcome: "succeeded", steps: 3 })).rejects.toMatchObject({
    status: 0,
  });
  expect(charged()).toEqual([]);
  const next = host();
  // Two flushes at once and a third afterwards must still add up to one charge.
  await Promise.all([next.runs.flushPending(), next.runs.flushPending()]);
  await next.runs.flushPending();
  expect(charged()).toEqual([PER_RUN]);
  expect(next.pending.all()).toEqual([]);
});

test.each([
  { said: "at once", cut: false },
  { said: "at the next start when offline", cut: true },
])("a quit settles every open run, $said; one that never began costs nothing", async ({ cut }) => {
  const { runs } = host();
  // Opens two runs but keeps only the first. The second is never started, so it must be settled
  // without a charge.
  const [running] = [await runs.open(), await runs.open()];
  await runs.start(running);
  // One cut for each of the two settles, so both have to wait for the next host.
  if (cut) gateway.faults.arrange({ route: "/v1/agent/runs", cut, times: 2 });
  await runs.settleAll();
  expect(charged()).toEqual(cut ? [] : [PER_RUN]);
  const next = host();
  await next.runs.flushPending();
  expect([charged(), next.pending.all()]).toEqual([[PER_RUN], []]);
});

test("the gateway settles a run left open by a crash once, as of its last activity", async () => {
  const { runs } = host();
  const { sessions: clocks } = createMeteredLanes(ada.client);
  const run = await runs.open();
  await runs.start(run);
  const { sessionId } = await clocks.open("meeting");
  await clock.advance(MINUTE);
  await clocks.beat(sessionId);
  await clock.advance(60 * MINUTE);
  // Close and settle arrive an hour after the last beat. The session is still charged only up to
  // that beat, 60 × 28 = 1,680, and the run once. Sorting makes the check independent of ledger
  // order.
  await Promise.all([clocks.close(sessionId), runs.settle(run, { outcome: "failed", steps: 40 })]);
  expect(charged().toSorted((a, b) => a - b)).toEqual([60 * PER_SECOND, PER_RUN]);
});

test("a run that ends while older ones are being settled is settled once", async () => {
  const { runs } = host();
  const [older, run] = [await runs.open(), await runs.open()];
  gateway.faults.arrange({ route: "/v1/agent/runs", cut: true });
  await runs.settle(older, { outcome: "failed" }).catch(() => {});
  // Counts posts from here on: one for the older run and one for the new. A third would mean that
  // the flush had also sent the new run.
  const sent = vi.spyOn(ada.client, "post");
  gateway.faults.arrange({ route: "/v1/agent/runs", delayMs: 60 }); // the older one's
  await Promise.all([runs.flushPending(), runs.settle(run, { outcome: "succeeded" })]);
  expect(sent).toHaveBeenCalledTimes(2);
});

test("sends a settle as the account that opened the run, and holds it while another is signed in", async () => {
  const bob = await signedIn(gateway, "bob@ottervale.example");
  // A separate object, because `Object.assign` changes it in place and `ada` must stay intact for
  // switching back.
  const who = { client: ada.client, accountId: ada.accountId };
  const { runs, pending } = host(who);
  const run = await runs.open({ kind: "computer" });
  await runs.start(run);
  Object.assign(who, bob);
  await runs.settle(run, { outcome: "aborted", steps: 1 });
  await runs.settle(run, { outcome: "aborted", steps: 1 }); // The meter retries.
  await runs.flushPending();
  expect(pending.all()).toMatchObject([{ runId: run, account: ada.accountId, outcome: "aborted" }]);
  Object.assign(who, ada);
  await runs.flushPending();
  expect([charged(), pending.all()]).toEqual([[PER_RUN], []]);
});

test.each([
  { refuse: "agent_step_in_flight", held: 1 },
  { refuse: "request_conflict", held: 0 },
  { refuse: "run_required", held: 0 },
  { refuse: "not_provisioned", held: 0 },
  { refuse: "session_revoked", held: 1 },
  { refuse: "rate_limited", held: 1 },
])("a settle refused with $refuse stays held: $held", async ({ refuse, held }) => {
  const { runs, pending } = host();
  const run = await runs.open();
  // Arranged after the open so that only settling is refused, and twice so that a second attempt
  // would meet the same refusal.
  gateway.faults.arrange({ route: "/v1/agent/runs", refuse, times: 2 });
  await expect(runs.settle(run, { outcome: "failed" })).rejects.toMatchObject({ code: refuse });
  expect(pending.all()).toHaveLength(held);
});

test("signed out there are no runs", async () => {
  await expect(host(null).runs.open()).rejects.toMatchObject({ code: "auth_required" });
});

test("pending settles keep the newest entry per run and drop expired or invalid ones", () => {
  const file = folder("settles.json");
  const account = "AAAAAAAA-0000-4000-8000-000000000000";
  const at = clock.now();
  const settle = (runId: string, more: object = {}) => ({
    runId,
    account,
    outcome: "failed",
    steps: 1,
    at,
    ...more,
  });
  const many = Array.from({ length: 40 }, (_, index) => settle(`run-${1000 + index}`));
  // Exactly 24 hours old, which already counts as expired because an entry must be younger than
  // the limit.
  const old = settle("run-9999", { at: at - 24 * 60 * MINUTE });
  const again = settle("run-1039", { outcome: "won", steps: 20_000 });
  writeFileSync(file, JSON.stringify({ v: 1, settles: [...many, old, null, again] }));
  const pending = createPendingSettles({ file, now: () => clock.now() });
  const held = pending.forAccount(account);
  // The file yields 40 fresh runs, since `again` replaces the earlier run-1039. The newest 32
  // remain, run-1008 to run-1039. In the last one the unknown outcome became "failed" and 20,000
  // steps were cut to 10,000.
  expect(held).toHaveLength(32);
  expect(held.at(-1)).toMatchObject({ runId: "run-1039", outcome: "failed", steps: 10_000 });

  // Replaces an entry in place: position and `at` stay, and 2.5 steps become 0 because only whole
  // numbers count.
  pending.put({ runId: "run-1020", account, outcome: "succeeded", steps: 2.5 });
  expect(pending.all().map(({ runId }) => runId)).toEqual(held.map(({ runId }) => runId));
  expect(pending.put({ runId: "run-1020", account: null, outcome: "failed" })).toBe(false);
  expect(JSON.parse(readFileSync(file, "utf8"))).toMatchObject({ v: 1 });
  expect(pending.all()).toContainEqual({
    runId: "run-1020",
    account: account.toLowerCase(),
    outcome: "succeeded",
    steps: 0,
    at,
  });
});

test("a failed read of the stored settles neither loses them nor the one added meanwhile", async () => {
  const file = folder("settles.json");
  const open = () => createPendingSettles({ file, now: () => clock.now() });
  const settle = { account: "5d3f9c1e-7a42-4b8d-9e06-2c1b7f40a8d3", outcome: "failed" };
  open().put({ ...settle, runId: "run-0001" });
  const pending = open();
  // This store has not read the file yet, so the new settle stays in memory and nothing is written
  // over run-0001.
  await whileUnreadable(file, () => pending.put({ ...settle, runId: "run-0002" }));
  const both = [{ runId: "run-0001" }, { runId: "run-0002" }];
  expect(pending.all()).toMatchObject(both);
  // A new store sees only what is on disk, so this proves that the merged list was written back.
  expect(open().all()).toMatchObject(both);
});
