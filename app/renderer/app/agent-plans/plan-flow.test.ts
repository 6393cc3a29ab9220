/*
 * Plays the user and the main process around the typed-task flow. A card that is shown stays
 * pending in `ends` until `press` answers it, and a request stays pending as long as its mock
 * does, so a test can start the next task or change the account in between. What the user is told
 * collects in `told` and the cards in `cards`, and both are compared with the calls that reached
 * `cua`. This state is shared by the tests, so it is emptied before each one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PageSettings } from "#bridge/types/settings.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import { pageState } from "../page-state.ts";
import { agentFlow, runApprovedPlan, startAgentPlans } from "./plan-flow.ts";

const PLAN = [{ verb: "click", target: "Send" }];
const told: string[] = [];
const cards: { name: string; plan: { kind: string; steps: unknown } }[] = [];
/** Ends the card with this name, or all of them. */
const ends = new Map<string, (answer: string) => void>();
/**
 * Answers the named card, or else the one opened last, as a Map keeps its keys in order of
 * insertion. The entry is deleted first, so a card is answered once. The returned promise resolves
 * only after the promise callbacks that the answer set off have run, so the caller can check their
 * effects.
 */
function press(answer: string, name = [...ends.keys()].at(-1) ?? ""): Promise<void> {
  const end = ends.get(name);
  ends.delete(name);
  end?.(answer);
  return new Promise((done) => setImmediate(done));
}
let changeAccount: () => void;
const cua = {
  planPreview: vi.fn(),
  run: vi.fn(),
  execState: vi.fn(),
  computerEnable: vi.fn(),
  computerRun: vi.fn(),
};

beforeEach(() => {
  told.length = 0;
  cards.length = 0;
  ends.clear();
  // A reset also drops answers queued with the Once calls, which would otherwise leak into the
  // next test.
  for (const call of Object.values(cua)) call.mockReset();
  const ov = {
    on: (_channel: string, listener: typeof changeAccount) => void (changeAccount = listener),
    agentTell: async ({ message }: { message: string }) => void told.push(message),
    agentNotchCard: (card: (typeof cards)[number]) =>
      new Promise((settle) => {
        cards.push(card);
        ends.set(card.name, (answer) => settle({ ok: true, answer }));
      }),
    // A cleared card is answered as cancelled, so that no promise is left open. The keys are
    // copied first, because `press` deletes from the map during the loop.
    async agentNotchCardClear(name?: string) {
      for (const one of name ? [name] : [...ends.keys()]) void press("agent-cancel", one);
    },
  };
  Object.assign(window, { ov, cua } as unknown as MainSurfaces);
  startAgentPlans();
  // With focus, each task would first close the settings window and wait up to 1.5 s for the blur.
  document.hasFocus = () => false; // the window is closed already
});

const ended = (session: object) => ({ ok: true, session });
/**
 * The refusal that sends a task on to screen control. With both flags true it goes straight to
 * computerRun; without `computerUse` it asks computerEnable first.
 */
const SCREEN = { ok: false, reason: "needs-computer-use", available: true, computerUse: true };

// The reason `toString` is a name that plain objects inherit. It must not be found among the known
// refusals, and gets the general sentence.
test.each([
  { answer: { ok: true, plan: [] }, says: "I couldn’t turn that into steps" },
  {
    answer: { ok: false, reason: "allowance", message: "Credits used up." },
    says: "Credits used up.",
  },
  { answer: { ok: false, reason: "cua-disabled" }, says: "Turn on Let Moxel act in Settings" },
  { answer: { ok: false, reason: "toString" }, says: "That didn’t work." },
  { answer: { ...SCREEN, available: false, unavailable: "screen-locked" }, says: "Unlock your" },
  { answer: { ...SCREEN, computerUse: false }, says: "You didn’t approve it" },
])("a task that cannot start says $says", async ({ answer, says }) => {
  cua.planPreview.mockResolvedValue(answer);
  cua.computerEnable.mockResolvedValue({ ok: true, enabled: false });
  const isTaken = await agentFlow("reply to Ann");
  // True only for the last row: computerEnable answers without a reason, the flow takes that as
  // not-approved, and a task the user turned down counts as dealt with.
  expect(isTaken).toBe("computerUse" in answer && !answer.computerUse); // the user's own no
  expect(told).toEqual([expect.stringContaining(says)]);
  expect([cards, cua.run.mock.calls, cua.computerRun.mock.calls]).toEqual([[], [], []]);
});

test("a plan that arrives after the next task was typed is never offered", async () => {
  let answerFirst = (_answer: object) => {};
  cua.planPreview
    .mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)))
    .mockResolvedValueOnce({ ok: true, plan: PLAN });
  // Not awaited, since its plan is still pending. The second task raises `lastTask`, so the first
  // one's id no longer matches when its plan arrives.
  const first = agentFlow("open the shop");
  await agentFlow("open the news");
  answerFirst({ ok: true, plan: [{ verb: "click", target: "Buy" }] });
  await first;
  expect(cards).toMatchObject([{ plan: { task: "open the news", steps: PLAN } }]);
  await press("agent-cancel");
  expect(cua.run).not.toHaveBeenCalled();
});

test("a task that ends, or has to be asked about again, leaves the next one's card alone", async () => {
  const NEXT = [{ verb: "click", target: "Print" }];
  cua.planPreview.mockResolvedValue({ ok: true, plan: NEXT });
  // The first answer runs to its end, the second asks for a new approval. In both, the next task
  // has raised `lastTask` since the run began, so the changed plan gives an error text instead of
  // a review card.
  for (const answer of [ended({ id: "7" }), { ok: false, reason: "plan-changed", plan: PLAN }]) {
    let finish = (_answer: object) => {};
    cua.run.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
    cua.execState.mockResolvedValue(ended({ status: "done" }));
    const run = runApprovedPlan("reply", PLAN);
    await agentFlow("print it");
    finish(answer);
    await run;
    cua.run.mockResolvedValueOnce({ ok: true });
    await press("agent-approve");
    // Approving the open card must run the Print plan, which shows that nothing took its place.
    expect(cua.run).toHaveBeenLastCalledWith("print it", true, NEXT);
  }
  expect(told).toEqual([expect.stringContaining("The screen changed")]);
});

test("screen control that is allowed after the next task was typed starts nothing", async () => {
  let allow = (_answer: object) => {};
  cua.planPreview
    .mockResolvedValueOnce({ ...SCREEN, computerUse: false })
    .mockResolvedValueOnce({ ok: true, plan: PLAN });
  cua.computerEnable.mockReturnValue(new Promise((resolve) => (allow = resolve)));
  const first = agentFlow("open the shop");
  // The next task must begin while the question about screen control is open, and the flow gets
  // there only after some awaited steps.
  await vi.waitFor(() => expect(cua.computerEnable).toHaveBeenCalled());
  await agentFlow("open the news");
  allow({ ok: true, enabled: true });
  await first;
  expect([cua.computerRun.mock.calls, told]).toEqual([[], []]);
});

test("a task whose question made room for the next task's is not told as turned down", async () => {
  let refuse = (_answer: object) => {};
  cua.planPreview.mockResolvedValueOnce(SCREEN).mockResolvedValueOnce({ ok: true, plan: PLAN });
  cua.computerRun.mockReturnValue(new Promise((resolve) => (refuse = resolve)));
  const first = agentFlow("open the shop");
  await vi.waitFor(() => expect(cua.computerRun).toHaveBeenCalled());
  await agentFlow("open the news");
  // A refusal that comes after a newer task is dropped, while a run that did start would still be
  // reported.
  refuse({ ok: false, reason: "not-approved" });
  await first;
  expect(told).toEqual([]);
});

test("a routine plan may start by itself, and is dropped when the account changes", async () => {
  pageState.settings = { cua: { alwaysApprove: true } } as unknown as PageSettings;
  const steps = [{ verb: "wait" }];
  cua.planPreview.mockResolvedValue({ ok: true, plan: steps });
  cua.run.mockResolvedValue({ ok: true });
  await agentFlow("wait a little");
  expect(cards).toMatchObject([{ plan: { kind: "countdown", seconds: 5 } }]);
  // This raises `lastTask`, so the card's `isWanted` is false from here on and a late answer
  // starts nothing.
  changeAccount();
  await press("agent-now");
  expect(cua.run).not.toHaveBeenCalled();
  await agentFlow("wait again");
  await press("agent-now"); // the end of the countdown
  expect(cua.run).toHaveBeenLastCalledWith("wait again", true, steps);
});

test.each([
  { state: ended({ status: "done" }), result: { ok: true }, says: [] },
  { state: ended({ status: "vetoed" }), result: { reason: "stopped" }, says: ["Stopped."] },
  {
    state: ended({ status: "failed", needsYou: true }),
    result: { reason: "needs-you" },
    says: ["needs you"],
  },
  { state: { ok: false }, result: { reason: "session-lost" }, says: ["I lost track"] },
])("a run's end is told: $result", async ({ state, result, says }) => {
  cua.run.mockResolvedValue(ended({ id: "7" }));
  cua.execState
    .mockRejectedValueOnce(new Error("busy")) // one failed request does not end the watch
    .mockResolvedValueOnce(ended({ status: "running" }))
    .mockResolvedValue(state);
  // The waits of the watch run on the fake clock. They must all fit into the 2 s below, or `run`
  // would stay pending once the real timers are back.
  vi.useFakeTimers();
  const run = runApprovedPlan("reply", PLAN);
  await vi.advanceTimersByTimeAsync(2_000);
  vi.useRealTimers();
  expect(await run).toMatchObject(result);
  expect(told).toEqual(says.map((part) => expect.stringContaining(part)));
});

// The first call shows the new steps for approval and resolves undefined. With `noRetry` the
// refusal is returned before any card, so the count stays at one.
test("a changed plan needs a new approval, unless the caller decides what follows", async () => {
  const changed = { ok: false, reason: "plan-changed", plan: [{ verb: "wait" }] };
  cua.run.mockResolvedValue(changed);
  expect(await runApprovedPlan("reply", PLAN)).toBeUndefined();
  expect(cards).toMatchObject([{ plan: { kind: "restaged", steps: changed.plan } }]);
  expect(await runApprovedPlan("reply", PLAN, { noRetry: true })).toMatchObject({
    reason: "plan-changed",
  });
  expect([cards.length, told]).toEqual([1, []]);
});
