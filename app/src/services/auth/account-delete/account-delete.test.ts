import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { AccountAnswer } from "#bridge/types/account.ts";
import { createAccountDelete, type DeletableAccount } from "./index.ts";
import { clearMark, MARK_FILE, readMark, settleConfirmed, writeMark } from "./mark.ts";
import { createCloseGate, deleteOffered } from "./offer.ts";
import { verdict } from "./verdict.ts";
import { CARD_IDS } from "./words.ts";

const folder = testFolder();
const DONE: AccountAnswer = { ok: true, requested: true };
const refused = (error: string, more: object = {}): AccountAnswer => ({
  ok: false,
  error,
  ...more,
});
/**
 * The request may have reached the gateway before the connection failed. `OFFLINE` differs only in
 * its stage, `connect`, which means that nothing was sent.
 */
const LOST = refused("network_error", { status: 0, stage: "unknown" });
const OFFLINE = refused("network_error", { status: 0, stage: "connect" });
const SIGNED_OUT = refused("auth_required", { status: 401 });

// The boolean says whether an earlier request may have arrived. It turns `invalid_token` from a
// need to sign in into success, since a deleted account's token no longer works. An unknown error
// is retried with status 503 but not with 400.
test.each([
  [DONE, false, "done"],
  [{ ok: true }, false, "failed"],
  [refused("account_closed"), false, "done"],
  [refused("invalid_token"), false, "sign-in"],
  [refused("invalid_token"), true, "done"],
  [refused("deletion_paused", { status: 503 }), false, "paused"],
  [refused("rate_limited"), true, "wait"],
  [refused("account_suspended"), true, "support"],
  [refused("something_new", { status: 503 }), false, "retry"],
  [refused("something_new", { status: 400 }), false, "failed"],
  [refused("other_account"), true, "failed"],
] as const)("%o, sent before: %s, is %s", (answer, sent, expected) => {
  expect(verdict(answer, sent)).toBe(expected);
});

/** Sets up the flow with a scripted answer to the card and scripted gateway responses. */
function setUp({
  answers = [DONE],
  tap = CARD_IDS.confirm,
}: {
  answers?: AccountAnswer[];
  tap?: string;
}) {
  const clock = createTestClock();
  const begun = clock.now();
  const steps: string[] = [];
  // Times count from the set-up, in seconds of the test clock.
  const did = (what: string) => void steps.push(`${(clock.now() - begun) / 1000} s: ${what}`);
  const world = { stands: true, slow: false };
  const account: DeletableAccount = {
    key: "a".repeat(32),
    stands: () => world.stands,
    async requestDeletion() {
      did("asked");
      // Once the script runs out, further requests count as lost.
      return answers.shift() ?? LOST;
    },
    // Disconnecting yields a function that waits for the tool servers to end. When `slow` is set,
    // that wait never finishes.
    disconnect: async () => () => (world.slow ? new Promise(() => {}) : Promise.resolve()),
    signOut: async () => did("signed out"),
  };
  const flow = createAccountDelete({
    clock,
    platform: "mac",
    ask: async () => tap,
    tell: (text) => did(text.split("\n")[0] ?? ""),
    mark: { write: () => did("marked"), clear: () => did("unmarked") },
    restart: () => did("restarted"),
  });
  const run = async (how: "start" | "resume" = "start") => {
    // The flow is started without awaiting it, because its pauses end only when the clock
    // advances. Awaiting it first would hang.
    const ended = how === "start" ? flow.start(async () => account) : flow.resume(account);
    await clock.advance(60_000);
    await ended;
    return steps;
  };
  return { run, world, flow, account, steps, clock };
}
const BEGUN = ["0 s: marked", "0 s: Deleting your account…", "0 s: asked"];
const ENDED = (at: number) => [
  `${at} s: Done. Ottervale restarts now.`,
  `${at} s: signed out`,
  `${at} s: unmarked`,
  `${at + 4} s: restarted`,
];

test("confirming deletes the account, signs out and restarts; any other answer does nothing", async () => {
  expect(await setUp({}).run()).toEqual([...BEGUN, ...ENDED(0)]);
  expect(await setUp({ tap: CARD_IDS.keep }).run()).toEqual([]);
});

test("retries after a lost response and takes a signed-out reply as success", async () => {
  // The first request may have deleted the account, so being signed out on the second try confirms
  // it.
  const { run } = setUp({ answers: [LOST, SIGNED_OUT] });
  expect(await run()).toEqual([...BEGUN, "2 s: asked", ...ENDED(2)]);
});

test("a request that was never sent counts as not deleted", async () => {
  // The same second answer as in the test before, but here the first request never left, so it
  // can't mean that the account is gone.
  const { run } = setUp({ answers: [OFFLINE, SIGNED_OUT] });
  expect(await run()).toEqual([
    ...BEGUN,
    "2 s: asked",
    "2 s: unmarked",
    "2 s: Nothing was deleted",
  ]);
});

test("reports failure after three tries and needs a new confirmation to start again", async () => {
  const { run } = setUp({ answers: [LOST, LOST, LOST, DONE] });
  // The slice drops the three steps of `BEGUN`. The tries fall at 0, 2 and 7 s, and the fourth
  // answer, a success, must stay unused.
  expect((await run()).slice(3)).toEqual([
    "2 s: asked",
    "7 s: asked",
    "7 s: unmarked",
    "7 s: Couldn’t delete your account",
  ]);
});

test("an account that signs in between two tries is neither deleted nor signed out", async () => {
  const { run, world, clock, steps } = setUp({ answers: [LOST, DONE] });
  // Falls between the tries at 0 and 2 s. The flow has to check `stands` again before it asks a
  // second time.
  clock.after(1_000, () => (world.stands = false));
  await run();
  expect(steps.slice(3)).toEqual(["2 s: unmarked", "2 s: Couldn’t delete your account"]);
});

test("the restart waits a bounded time for tool servers, and no new deletion starts meanwhile", async () => {
  const { run, world, flow, account, steps, clock } = setUp({});
  world.slow = true;
  // At 10 s the deletion is done, but the flow still waits for the servers. A second start now
  // must be ignored, or `asked` would appear twice.
  clock.after(10_000, () => {
    expect(flow.busy()).toBe(true);
    void flow.start(async () => account);
  });
  await run("resume");
  // With servers that never end, the restart comes at 15 s instead of 4.
  expect(steps.slice(-1)).toEqual(["15 s: restarted"]);
  expect(steps.filter((step) => step.endsWith("asked"))).toHaveLength(1);
});

test("reads only a well-formed mark, and settles one left by an older build", () => {
  const [root, file] = [folder(), folder(MARK_FILE)];
  const ns = "0123456789abcdef".repeat(2);
  expect(writeMark(root, ns, Date.UTC(2026, 0, 5))).toBe(true);
  expect(readMark(root)).toEqual({ phase: "requested", ns, at: "2026-01-05T00:00:00.000Z" });
  // Only a mark in the `confirmed` phase is settled. One still at `requested` gives null and stays
  // on disk.
  expect(settleConfirmed(root)).toBeNull();
  expect(readMark(root)).not.toBeNull();
  // Cut-off JSON, a missing `ns`, and one of the right length but in capitals.
  for (const broken of [
    "{",
    '{"phase":"requested"}',
    `{"phase":"requested","ns":"${"A".repeat(32)}"}`,
  ]) {
    writeFileSync(file, broken);
    expect(readMark(root)).toBeNull();
  }
  writeFileSync(file, JSON.stringify({ phase: "confirmed", ns }));
  expect(settleConfirmed(root)).toBe(ns);
  expect(readMark(root)).toBeNull();
  // The mark is already gone, and clearing it again must not throw.
  clearMark(root);
  expect(writeMark(root, "local", 0)).toBe(false);
});

test("an installed build offers it once the gateway has said that it closes accounts at once", () => {
  const gate = createCloseGate();
  const offered = () =>
    deleteOffered({ packaged: true, channel: "production", closes: gate.yes() });
  // Only the boolean true counts, so the text "yes" leaves the gate closed. Once open, it stays
  // open when a later answer lacks the feature.
  gate.hear({ ok: true, features: { account_close: "yes" } });
  expect(offered()).toBe(false);
  gate.hear({ ok: true, features: { account_close: true } });
  gate.hear({ ok: true, features: {} });
  expect(offered()).toBe(true);
  // Staging and unpackaged builds offer deletion without hearing from the gateway.
  expect(deleteOffered({ packaged: true, channel: "staging" })).toBe(true);
  expect(deleteOffered({ packaged: false, channel: "production" })).toBe(true);
});
