/*
 * Drives the state table with scripted event lists, single transitions and random sequences. The
 * helper after folds events from idle and returns either the last state or the first refusal as
 * text, so a case can compare one string. The scripted lists build on each other, from a priced
 * edit to a running one to an imported one, and share one guard that holds the hashes and credits
 * a yes has to match. The random test checks that no paid state is reached before a matching yes.
 */
import fc from "fast-check";
import { describe, expect, test } from "vitest";
import { isLive, RUN_EVENTS, RUN_STATES, type RunGuard, transition } from "./lane-transition.ts";

const hash = (digit: string) => digit.repeat(64);
/**
 * The three hashes differ, so a yes meant for the plan can't pass for the film gate or the other
 * way round. The credits differ too, 12 against 30.
 */
const GUARD: RunGuard = {
  plan: { hash: hash("a"), credits: 12 },
  gate: { hash: `sha256:${hash("b")}`, credits: 30 },
  brollHash: `sha256:${hash("c")}`,
  isKept: true,
};
const yes = { type: "approve", via: "click", plan_hash: hash("a"), credits: 12 };

/** Steps through the events, and returns the last state or refusal. */
function after(events: (string | Record<string, unknown>)[], state: string = "idle"): string {
  // Stops at the first refusal, so the events after it are not tried.
  for (const event of events) {
    const step = transition(state, typeof event === "string" ? { type: event } : event, GUARD);
    if (!step.ok) return `refused: ${step.why}`;
    state = step.to;
  }
  return state;
}

/**
 * Leads from idle through intake, analysing and planned to awaiting-approval, where the yes is
 * due.
 */
const PRICED = ["request", "located", "analysed", "card-shown"];
const RUNNING = [...PRICED, yes];
/**
 * Ends in delivering again: job-done enters it, the import passes through waiting-for-you and
 * importing, and import-result returns to it.
 */
const IMPORTED = [
  ...RUNNING,
  "job-done",
  "import-ask",
  { type: "import-yes", via: "click" },
  "import-result",
];

describe("an edit", () => {
  // Each case starts from idle and compares the final text. The setting case has no import-ask
  // before its click, so delivering refuses it. The second job-done is refused because the first
  // already left running.
  test.each([
    {
      name: "is delivered",
      events: [...IMPORTED, { type: "finish", gaps: 0, unverified: 0 }],
      ends: "delivered",
    },
    {
      name: "is delivered with a gap",
      events: [...IMPORTED, { type: "finish", gaps: 1, unverified: 0 }],
      ends: "delivered-with-gaps",
    },
    {
      name: "counts an unverified import as a gap",
      events: [...IMPORTED, { type: "finish", gaps: 0, unverified: 1 }],
      ends: "delivered-with-gaps",
    },
    {
      name: "is exported",
      events: [...IMPORTED, "operate", "operated", "rendered", "qc-done"],
      ends: "delivering",
    },
    {
      name: "imports by itself only when the setting says so",
      events: [...RUNNING, "job-done", { type: "import-yes", via: "click" }],
      ends: "refused: not-asked",
    },
    { name: "ends without a yes", events: [...PRICED, "interrupt"], ends: "stopped" },
    {
      name: "of a film is carried on between its read and its plan",
      events: ["request", "read-start", "read", { type: "interrupt", isRead: true }],
      ends: "interrupted",
    },
    {
      name: "is carried on",
      events: [...RUNNING, "interrupt", { type: "resume", phase: "run" }],
      ends: "running",
    },
    {
      name: "waits for the job when stopped",
      events: [...RUNNING, "stop", "stopped"],
      ends: "stopped",
    },
    {
      name: "stops at a budget no",
      events: [...RUNNING, "budget-ask", "budget-no"],
      ends: "stopped",
    },
    { name: "is changed", events: ["revise", "revised", "card-shown", yes], ends: "running" },
    {
      name: "is never finished twice",
      events: [...RUNNING, "job-done", "job-done"],
      ends: "refused: not-while-delivering",
    },
    {
      name: "ignores what it doesn't know",
      events: ["constructor"],
      ends: "refused: unknown-event",
    },
  ])("$name", ({ events, ends }) => {
    expect(after(events)).toBe(ends);
  });
});

test("a film is read for free, then priced, then shown", () => {
  // Ends in awaiting-price. index moves the film from analysing to running with no yes, and
  // price-shown then parks it.
  const film = ["request", "read-start", "read", "index", "price-shown"];
  // Carries the hash and credits of the gate, since a film's yes is held against those and not
  // against the plan.
  const filmYes = {
    type: "approve",
    via: "voice",
    heard: true,
    plan_hash: GUARD.gate?.hash,
    credits: 30,
  };
  // The yes leads to running and the first board to awaiting-storyboard; a second board is
  // accepted and stays there.
  expect(after([...film, filmYes, "board-shown", "board-shown"])).toBe("awaiting-storyboard");
  expect(after([...film, { ...filmYes, heard: false }])).toBe("refused: not-heard");
  expect(after([...film, "interrupt"])).toBe("interrupted");
  // A stop during reading parks the film as interrupted, not stopped.
  expect(after(["request", "read-start", "stop"])).toBe("interrupted");
});

test("a film goes on from its price and its storyboard only by a yes to that very card", () => {
  // The credits fit the gate, but the hash is the plan's, so approve fails on the hash alone. The
  // phase is there to give resume its chance as well.
  const otherYes = { via: "click", heard: true, plan_hash: hash("a"), credits: 30, phase: "run" };
  // Tries each known event in both gate states and collects the pairs that reach running.
  const ways = ["awaiting-price", "awaiting-storyboard"].flatMap((state) =>
    RUN_EVENTS.flatMap((type) => {
      const step = transition(state, { type, ...otherYes }, GUARD);
      return step.ok && step.to === "running" ? [[state, type]] : [];
    }),
  );
  // sort-only leaves the price without a yes, and it is the one event that does so here.
  expect(ways).toEqual([["awaiting-price", "sort-only"]]);
});

// Each change spoils one field of an otherwise valid yes. An empty guard has no plan to match, so
// even the valid yes is refused.
test.each([
  { change: { plan_hash: hash("d") }, why: "other-plan" },
  { change: { credits: 11 }, why: "other-price" },
  { change: { via: "typed" }, why: "not-approved" },
])("a yes with $change is refused: $why", ({ change, why }) => {
  expect(transition("awaiting-approval", { ...yes, ...change }, GUARD)).toEqual({ ok: false, why });
  expect(transition("awaiting-approval", yes, {})).toEqual({ ok: false, why: "other-plan" });
});

/** States in which the job can spend. */
const PAID = new Set(["running", "asking", "verifying", "budget"]);

test("whatever arrives, work starts only by a yes to the price that is shown", () => {
  // Film events such as index, organise and sort-only are left out, because they reach running
  // without a yes and would break the property.
  const types = (
    "request located analysed card-shown revise revised approve decline budget-ask budget-yes budget-no " +
    "job-done fail block stop stopped interrupt resume import-ask import-yes import-result operate " +
    "operated ask asked verify verified finish import-later"
  ).split(" ");
  // Mixes matching and wrong values, so a random approve is sometimes valid: it needs a click or a
  // voice, the first hash and 12 credits.
  const anyEvent = fc.record({
    type: fc.constantFrom(...types),
    via: fc.constantFrom("click", "voice", "typed", "setting", undefined),
    plan_hash: fc.constantFrom(hash("a"), hash("b"), undefined),
    credits: fc.constantFrom(12, 0, 13),
    phase: fc.constantFrom("run", "deliver"),
    gaps: fc.constantFrom(0, 1),
  });
  fc.assert(
    fc.property(fc.array(anyEvent, { maxLength: 60 }), (events) => {
      let state: string = "idle";
      let wasApproved = false;
      for (const event of events) {
        // isKept follows the approval, so resume can bring back a failed or stopped edit only
        // after a yes in the same sequence.
        const step = transition(state, event, { ...GUARD, isKept: wasApproved });
        // A refused event leaves the state as it was.
        if (!step.ok) continue;
        const isBound = event.plan_hash === hash("a") && event.credits === 12;
        if (event.type === "approve") {
          expect(isBound && (event.via === "click" || event.via === "voice")).toBe(true);
          wasApproved = true;
        }
        state = step.to;
        // Checked after each accepted step, so a paid state reached too early fails at once.
        if (PAID.has(state)) expect(wasApproved).toBe(true);
      }
    }),
    { numRuns: 2000 },
  );
});

test("every live state can be stopped, and none is left by a late event once it ended", () => {
  for (const state of RUN_STATES) {
    const stopped = transition(state, { type: "stop" }, GUARD);
    // A state that is already stopping refuses a second stop though it is live. The state is
    // passed along as the message, to name the one that fails.
    expect(stopped.ok, state).toBe(isLive(state) && state !== "stopping");
  }
  expect(isLive("interrupted")).toBe(true);
});
