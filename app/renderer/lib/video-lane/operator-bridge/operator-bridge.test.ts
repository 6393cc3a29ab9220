/*
 * Drives VideoOperatorBridge from an offer to its reports, with hand-run fakes for the card, the
 * editor and the run. Each call of setUp builds a new bridge and new arrays that record what the
 * bridge asks for. A test plays the user by calling onApprove on a recorded card, and plays the
 * run by calling onSession and end. The last test skips the bridge and checks what readOffer
 * returns.
 */
import { expect, test, vi } from "vitest";
import { type ReviewCard, VideoOperatorBridge } from "./index.ts";
import { readOffer } from "./read-offer.ts";

const STEP = { verb: "press", keys: "CMD+e", why: "Export" };
const offer = (offerId = "op-1", plan: object[] = [STEP]) => ({ offerId, task: "Export it", plan });

function setUp() {
  const cards: ReviewCard[] = [];
  const reports: string[] = [];
  const runs: { onSession: (session: unknown) => void; end: (result: unknown) => void }[] = [];
  const calls = { veto: vi.fn(), close: vi.fn() };
  // Read when before is called, not when the bridge is built, so holdEditor can change the answer
  // halfway through a test.
  let ready: Promise<unknown> = Promise.resolve({ ok: true });
  const bridge = new VideoOperatorBridge({
    showReview: async (card) => cards.push(card),
    before: () => ready,
    // The promise stays pending until a test calls end, so a run lasts as long as the test needs.
    // The session id arrives separately, through onSession.
    runApprovedPlan: (_task, _plan, { onSession }) =>
      new Promise((end) => runs.push({ onSession, end })),
    execVeto: calls.veto,
    started: ({ offerId, sessionId, via }) =>
      reports.push(`${offerId} started ${sessionId} ${via}`),
    ended: ({ offerId, outcome, reason }) =>
      reports.push([offerId, outcome, reason].filter(Boolean).join(" ")),
    closeReview: calls.close,
  });
  return {
    bridge,
    cards,
    reports,
    runs,
    calls,
    holdEditor: (until: Promise<unknown>) => {
      ready = until;
    },
  };
}

test("an offer runs once, after the user's yes", async () => {
  const { bridge, cards, reports, runs } = setUp();
  await bridge.offer(offer());
  expect(runs).toEqual([]);
  // Two answers to one card: the first wins, so one run is expected and its start is reported as
  // coming from notch.
  cards[0]?.onApprove("notch");
  cards[0]?.onApprove("card");
  await vi.waitFor(() => expect(runs).toHaveLength(1));
  runs[0]?.onSession({ id: 7 });
  runs[0]?.end({ ok: false, reason: "needs-approval" });
  await vi.waitFor(() =>
    expect(reports).toEqual(["op-1 started 7 notch", "op-1 plan-changed needs-approval"]),
  );
  // The offer has ended, but its id is still remembered.
  expect(await bridge.offer(offer())).toEqual({ ok: false, reason: "duplicate" });
});

test("a newer offer takes the card, but never the place of steps that run", async () => {
  const { bridge, cards, reports, runs } = setUp();
  await bridge.offer(offer("a"));
  await bridge.offer(offer("b"));
  // Offer b has already replaced this card, so a late yes to it starts nothing.
  cards[0]?.onApprove();
  cards[1]?.onApprove();
  await vi.waitFor(() => expect(runs).toHaveLength(1));
  // The run was never ended, so this offer is turned away and the running one is left alone.
  await bridge.offer(offer("c"));
  expect(reports).toEqual(["a superseded", "c busy"]);
});

test("a stop ends the offer wherever it is", async () => {
  const { bridge, cards, reports, runs, calls, holdEditor } = setUp();
  await bridge.offer(offer("card"));
  expect(bridge.stop({ offerId: "other" })).toEqual({ ok: false, reason: "no-offer" });
  bridge.stop();
  // Keeps the answer of before open, so the stop lands after the yes and before any run.
  let comeForward: (answer: unknown) => void = () => {};
  holdEditor(new Promise((resolve) => (comeForward = resolve)));
  await bridge.offer(offer("preparing"));
  cards[1]?.onApprove();
  bridge.stop();
  comeForward({ ok: true });
  // Lets the waiting promise callbacks finish first. A run started in spite of the stop would then
  // show up in runs.
  await new Promise(setImmediate);
  expect(runs).toEqual([]);

  holdEditor(Promise.resolve({ ok: true }));
  await bridge.offer(offer("running"));
  cards[2]?.onApprove();
  await vi.waitFor(() => expect(runs).toHaveLength(1));
  // No session id is known yet, so the stop is held as pending and the veto follows once onSession
  // names s1.
  expect(bridge.stop()).toEqual({ ok: true, pending: true });
  runs[0]?.onSession({ id: "s1" });
  expect(calls.veto).toHaveBeenCalledWith("s1");
  expect(reports).toEqual(["card withdrawn", "preparing stopped", "running started s1 card"]);
  expect(calls.close).toHaveBeenCalledTimes(2);
});

// Each plan breaks one rule while the rest of the offer is well formed: 13 steps is one over
// MAX_STEPS, and 5001 ms is one over WAIT_MAX_MS.
test.each([
  ["13 steps", Array.from({ length: 13 }, () => STEP)],
  ["no steps", []],
  ["a verb of another lane", [{ verb: "open_url", url: "https://a.example" }]],
  ["a line break that would press Return", [{ verb: "type", text: "a\nb" }]],
  ["a wait that is too long", [{ verb: "wait", ms: 5001 }]],
  ["an expectation of no kind", [{ ...STEP, expect: { appears: " " } }]],
])("an offer with %s is refused whole", async (_, plan) => {
  const { bridge, cards, reports } = setUp();
  expect(await bridge.offer(offer("bad", plan))).toEqual({ ok: false, reason: "malformed" });
  expect(cards).toEqual([]);
  expect(reports).toEqual(["bad refused malformed-offer"]);
});

test("an offer is shown as it will run", () => {
  const plan = [
    { ...STEP, expect: { appears: "x".repeat(100) }, unless: "Upload", hidden: 1 },
    { verb: "wait", ms: 10.4 },
  ];
  const read = readOffer({ offerId: "a", task: `${"t".repeat(600)}`, plan });
  // Of 600 letters 499 are kept, and the ellipsis fills the last of the 500 places.
  expect(read?.task).toBe(`${"t".repeat(499)}…`);
  expect(read?.plan).toEqual([
    {
      verb: "press",
      keys: "cmd+e",
      why: "Export",
      expect: { appears: "x".repeat(80) },
      unless: "Upload",
    },
    { verb: "wait", ms: 10, why: "" },
  ]);
});
