/*
 * Plays the setup welcome against a fake overlay and a record held in a local variable. The helper
 * makes one run, retries included, and then asks willPlay whether a first-run welcome is still
 * due, which shows whether the run was recorded. Results are matched in part, so a row names just
 * the fields it is about.
 */
import { expect, test, vi } from "vitest";
import { runSetupWelcome, type WelcomeDeps, willPlay } from "./team-welcome.ts";

/** The overlay refuses with each of `refusals` in turn, and then starts. */
async function play(changed: Partial<WelcomeDeps>, refusals: (string | null)[] = []) {
  let record: unknown = null;
  const greeted = vi.fn();
  // `started` is read before `shift`, so the call that takes the last refusal still refuses and
  // the next one starts. A null refusal gives no reason; the run reports it as "no-overlay", which
  // is retried.
  const send = vi.fn<WelcomeDeps["send"]>(async () => ({
    started: refusals.length === 0,
    why: refusals.shift() ?? null,
  }));
  const deps: WelcomeDeps = {
    why: "first-run",
    enabled: () => true,
    onboardingDone: () => true,
    quitting: () => false,
    accountKey: () => "ada",
    load: () => record,
    save: (saved) => void (record = saved),
    facts: async () => ({ lang: "en" }),
    send,
    greeted,
    now: () => 1,
    log() {},
    ...changed,
  };
  const run = await runSetupWelcome(deps, { sleep: async () => {} });
  const isDue = willPlay({ ...deps, why: "first-run", enabled: () => true });
  return { ...run, asks: send.mock.calls.length, isDue, isGreeted: greeted.mock.calls.length > 0 };
}

test.each<[string, Partial<WelcomeDeps>, object]>([
  ["with its voice", {}, { voice: true, isDue: false, isGreeted: true }],
  ["signed out", { accountKey: () => null }, { voice: true, isDue: false, isGreeted: false }],
  [
    "in German",
    { facts: async () => ({ lang: "de" }) },
    { voice: false, isDue: false, isGreeted: false },
  ],
  ["switched off", { enabled: () => false }, { skip: "off", asks: 0 }],
  [
    "replayed",
    { why: "replay", enabled: () => false },
    { sent: true, isDue: true, isGreeted: false },
  ],
])("a welcome %s records only what the user has had", async (_name, changed, expected) => {
  expect(await play(changed)).toMatchObject(expected);
});

// Nine refusals stop at five asks: the first and four retries.
test.each([
  { refusals: ["docked", null], asks: 3, sent: true },
  { refusals: ["unavailable"], asks: 1, sent: false },
  { refusals: Array.from({ length: 9 }, () => "no-answer"), asks: 5, sent: false },
])("after $refusals.0 the overlay is asked $asks times", async ({ refusals, asks, sent }) => {
  expect(await play({}, refusals)).toMatchObject({ asks, sent, isDue: !sent, isGreeted: sent });
});

test("a quit that begins while the facts are read stops the welcome", async () => {
  let isQuitting = false;
  // The assignment flips the flag after the first check has passed, so the second check must catch
  // it.
  const facts = async () => ({ speakReplies: (isQuitting = true) });
  expect(await play({ facts, quitting: () => isQuitting })).toMatchObject({
    skip: "quitting",
    asks: 0,
  });
});
