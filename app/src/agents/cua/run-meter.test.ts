/*
 * Checks the order and timing of what a run meter asks of its gateway, and what its callers get
 * back. A fake gateway writes each request to a log with the clock's time in front, then accepts,
 * delays or refuses it as the test arranged. Because time moves only when a test advances the
 * clock, the logged times show exactly when the meter gave up or tried again.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createRunMeter } from "./run-meter.ts";

type Answer = { afterMs?: number; refuse?: GatewayError };
const inFlight = new GatewayError(409, "agent_step_in_flight");
const busy = new GatewayError(503, "upstream_busy");

/** A gateway that answers each operation as arranged, the last answer again and again. */
function meter(arranged: { open?: Answer; start?: Answer; settle?: Answer[] } = {}) {
  const clock = createTestClock();
  const sent: string[] = [];
  // The delay comes before the refusal, so an answer can be both late and refused.
  const answer = async <T>({ afterMs, refuse }: Answer, value: T): Promise<T> => {
    if (afterMs) await new Promise<void>((done) => clock.after(afterMs, done));
    if (refuse) throw refuse;
    return value;
  };
  const { open = {}, start = {}, settle = [{}] } = arranged;
  // Noted when the request is made, so requests that are refused or never answered are logged too.
  const note = (what: string) => sent.push(`${clock.monotonic()} ${what}`);
  const runs = {
    open: ({ kind = "run" } = {}) => (note(`open ${kind}`), answer(open, "run-1")),
    start: (id: string) => (note(`start ${id}`), answer(start, {})),
    settle: (id: string, ending: { outcome: string; steps?: number }) => {
      note(`settle ${id} ${ending.outcome} ${ending.steps}`);
      // Answers are used up in order until one is left, which then repeats: two refusals and `{}`
      // refuse twice and accept from the third request on.
      return answer((settle.length > 1 ? settle.shift() : settle[0]) ?? {}, {});
    },
  };
  return { clock, sent, meter: createRunMeter(runs, { kind: "computer", clock }) };
}

test("a run is opened, started and settled once", async () => {
  const { sent, meter: run } = meter();
  // Both callers share one open, as the single "open" in the log below shows.
  expect(await Promise.all([run.runId(), run.runId()])).toEqual(["run-1", "run-1"]);
  expect(await Promise.all([run.started(), run.started()])).toEqual([true, true]);
  // The first ending wins: 3.5 steps are sent as 3, and the second call sends nothing.
  await Promise.all([run.settle("succeeded", 3.5), run.settle("failed", 9)]);
  expect(sent).toEqual(["0 open computer", "0 start run-1", "0 settle run-1 succeeded 3"]);
  await expect(run.runId()).rejects.toBeInstanceOf(GatewayError);
});

test("an id that comes too late is settled as rejected, once", async () => {
  const { clock, sent, meter: run } = meter({ open: { afterMs: 3200 } });
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const refused = expect(run.runId()).rejects.toMatchObject({ action: "retry" });
  await clock.advance(3000);
  await refused;
  // The id is still on its way here. It arrives at 3200 ms, and the log must hold just one settle
  // for it.
  run.abandon();
  await clock.advance(200);
  expect(sent).toEqual(["0 open computer", "3200 settle run-1 rejected 0"]);
  expect(await run.started()).toBe(false);
});

test("one caller's stop leaves the open to the others", async () => {
  const { clock, meter: run } = meter({ open: { afterMs: 100 } });
  const stop = new AbortController();
  // Both callers wait for the same open, and the signal belongs to this one alone.
  const stopped = expect(run.runId(stop.signal)).rejects.toMatchObject({ name: "AbortError" });
  const id = run.runId();
  stop.abort();
  await stopped;
  await clock.advance(100);
  expect(await id).toBe("run-1");
});

test("passes on the gateway's refusal to open, and then owes it nothing", async () => {
  const refuse = new GatewayError(402, "credits_exhausted", "No credits are left.");
  const { sent, meter: run } = meter({ open: { refuse } });
  // `toBe` asks for the very same error object, not a copy or a wrapper.
  await expect(run.runId()).rejects.toBe(refuse);
  // No id was ever given out, so neither call has a run to settle.
  run.abandon();
  await run.settle("failed", 1);
  expect(sent).toEqual(["0 open computer"]);
});

// A refused start keeps the gateway's error for `refusal`. One that takes 1600 ms misses the 1500
// ms limit and leaves null there.
test.each([
  { name: "refused", start: { refuse: busy }, refusal: busy },
  { name: "late", start: { afterMs: 1600 }, refusal: null },
])("a start that is $name runs nothing and costs nothing", async ({ start, refusal }) => {
  const { clock, sent, meter: run } = meter({ start });
  await run.runId();
  const started = run.started();
  await clock.advance(1500);
  expect([await started, run.refusal()]).toEqual([false, refusal]);
  // The caller says "failed", but a run that never started is settled as "rejected", with the step
  // count kept.
  await run.settle("failed", 7);
  expect(sent.at(-1)).toBe("1500 settle run-1 rejected 7");
});

// The waits double: 300, 600, then 1200 ms, which gives requests at 0, 300, 900 and 2100. After
// the fourth the meter gives up, and the settle still resolves. The 400 is not tried again.
test.each([
  {
    name: "a step that is still being charged",
    settle: [{ refuse: inFlight }, { refuse: inFlight }, {}],
    at: [0, 300, 900],
  },
  { name: "an overloaded gateway", settle: [{ refuse: busy }], at: [0, 300, 900, 2100] },
  { name: "a refusal", settle: [{ refuse: new GatewayError(400, "invalid_request") }], at: [0] },
])("settles again after $name", async ({ settle, at }) => {
  const { clock, sent, meter: run } = meter({ settle });
  await run.runId();
  const settled = run.settle("rejected", 0);
  await clock.advance(10_000);
  await settled;
  // The first entry is the open, so it is left out.
  expect(sent.slice(1)).toEqual(at.map((ms) => `${ms} settle run-1 rejected 0`));
});

test("a gateway that never answers holds a settle for three seconds", async () => {
  const { clock, meter: run } = meter({ settle: [{ afterMs: 60_000 }] });
  await run.runId();
  let isOver = false;
  void run.settle("rejected", 0).then(() => (isOver = true));
  await clock.advance(2999);
  expect(isOver).toBe(false);
  // The answer would take 60 seconds, but the settle resolves at 3000 ms without it.
  await clock.advance(1);
  expect(isOver).toBe(true);
});

test("nothing is metered without a gateway", async () => {
  const run = createRunMeter(null, { kind: "run" });
  // With null for a gateway there is no id, yet `started` is true, so the run may go ahead.
  expect([await run.runId(), await run.started()]).toEqual([undefined, true]);
});
