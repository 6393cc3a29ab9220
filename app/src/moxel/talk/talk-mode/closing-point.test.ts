/*
 * Commits replies that end with a point on Share and checks whether the point survives to the
 * result. The point is first placed on the question's ledger, then compared with a fresh read of
 * the frontmost app, and the router model is asked only if that read has elements but not Share. A
 * veto strips the point of its place, while a substitute for what was asked removes it altogether.
 */
import { expect, test, vi } from "vitest";
import { ledger, PRINT, SHARE } from "#dev/test-kit/controls.ts";
import { asked, stop } from "#dev/test-kit/question.ts";
import { createTalkEngine, never } from "#dev/test-kit/talk-engine.ts";
import type { GroundTarget } from "#main/moxel/grounding/ax-ground/index.ts";
import type { RouterModel } from "#main/providers/ixo/index.ts";
import { LANDING_READ_TIMEOUT_MS } from "./landing-check.ts";

/**
 * The reply writes 1,1, so these coordinates can only come from the bounds of Share on the ledger.
 */
const ringed = { grounded: true, x: 640, y: 315, groundMatch: "exact", key: "share" };

/** An answer that ends with a point on Share. `probability`: how sure the router model is that Share is still there. */
function landing(read: () => Promise<{ targets: GroundTarget[] }>, probability: number | null) {
  const answers = { present: { probability } };
  const decideSafe = vi.fn<RouterModel["decideSafe"]>();
  decideSafe.mockResolvedValue(probability === null ? null : ({ answers } as never));
  return {
    ...createTalkEngine(["Here it is. [POINT:1,1:Share]"], {
      readFrontmost: read,
      routerModel: { isEnabled: () => true, decideSafe },
    }),
    decideSafe,
  };
}

// A presence of 0 would veto the point if the model were asked, so the first two cases also prove
// that it is not.
test.each([
  { name: "stands unasked while its element is there", targets: [SHARE], presence: 0, asks: 0 },
  { name: "stands when the read is empty", targets: [], presence: 0, asks: 0 },
  { name: "stands at the presence floor", targets: [PRINT], presence: 0.4, asks: 1 },
  { name: "stands when no decision arrives", targets: [PRINT], presence: null, asks: 1 },
])("the closing point $name", async ({ targets, presence, asks }) => {
  const { engine, decideSafe } = landing(async () => ({ targets }), presence);
  expect((await engine.commit(asked("where is share", ledger))).beats).toMatchObject([ringed]);
  expect(decideSafe).toHaveBeenCalledTimes(asks);
});

test("the closing point loses its place under the floor, and the answer is still spoken", async () => {
  const { engine, names } = landing(async () => ({ targets: [PRINT] }), 0.39);
  const { beats } = await engine.commit(asked("where is share", ledger));
  // `toEqual` fails on any leftover coordinate or bounds, which a looser match would let through.
  expect(beats).toEqual([
    { kind: "point", label: "Share", none: true, grounded: false, landingVeto: "ixo-absent" },
  ]);
  expect(names()).toContain("tts:speak");
});

test.each([false, true])(
  "the closing point stands after a read that hangs, unless its question is cancelled: %s",
  async (cancels) => {
    const read = vi.fn(never);
    const question = asked("x", ledger);
    const { engine, clock } = landing(read, 0);
    // Caught at once, so that a cancel becomes a value to compare and not an unhandled rejection.
    const outcome = engine.commit(question).catch((error: unknown) => error);
    // The clock may move only after the read has begun, or the time could pass before its timeout
    // is set.
    await vi.waitUntil(() => read.mock.calls.length > 0, { interval: 1 });
    if (cancels) stop(question);
    await clock.advance(LANDING_READ_TIMEOUT_MS);
    expect(await outcome).toMatchObject(cancels ? { name: "AbortError" } : { beats: [ringed] });
  },
);

test("the closing point is dropped when it is a substitute for what was asked", async () => {
  // Share is on the ledger and could be ringed; it is the wording “the closest is” that makes it a
  // substitute.
  const { engine, shows } = createTalkEngine([
    "There is no export button, the closest is Share. [POINT:1,1:Share]",
  ]);
  await engine.commit(asked("where is export", ledger));
  expect(shows).toEqual([]);
});
