/*
 * Runs the operator from a need to its end on a test clock: a card is sent, a tap opens a session,
 * the session's state ends the offer, and evidence of the movie decides the verdict. setUp holds
 * the maps and arrays that stand for the window, the sessions and the store, so a test changes
 * them in mid-run and moves the clock to let the next poll see it. The later tests leave that path
 * to check the movie's verdict and the wait for its file directly, and to join the offers to the
 * window's bridge.
 */
import { writeFileSync } from "node:fs";
import { describe, expect, test, vi } from "vitest";
import { createHastyClock, createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { partOf } from "#dev/test-kit/video/editing-lane.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import {
  type ReviewCard,
  VideoOperatorBridge,
} from "#page/lib/video-lane/operator-bridge/index.ts";
import { movieRendered } from "../postconditions.ts";
import {
  createOperator,
  type EditorView,
  gatherMovie,
  type OperateNeed,
  type OperatorDeps,
  startAwakeTime,
} from "./index.ts";
import { judge } from "./verdict.ts";

const folder = testFolder();
const NAME = "Trip (Ottervale r1)";
const EXPECT = { rate: "25/1", duration: "10/1" };
/**
 * Agrees with EXPECT: 10 seconds at 25 frames a second. A row that changes one field therefore
 * fails for that field alone.
 */
const PROBE = { duration_s: 10, fps: "25/1", video_tracks: 1, audio_tracks: 1 };
const seen = { how: "ax-menu", at: "2026-01-05" };

/**
 * The observe, catalog and send given here go to the view. Anything else is spread last into
 * createOperator's deps, so it replaces the default there.
 */
function setUp({ observe, catalog, send, ...given }: Partial<OperatorDeps & EditorView> = {}) {
  const clock = createTestClock();
  const sent: { offerId: string; plan: readonly unknown[] }[] = [];
  const withdrawn: string[] = [];
  const vetoed: string[] = [];
  const sessions = new Map<string, string>();
  const kept = new Map<string, unknown>();
  const movie = (): UnknownRecord => ({
    dir: folder(),
    file: folder(`${NAME}.mov`),
    since: 0,
    mtimeMs: clock.now(),
    sizes: [9, 9],
    stableMs: 20_000,
    probe: PROBE,
  });
  // A finished movie unless a test says otherwise. Its time is read from the clock at the call, so
  // it stays newer than a run that began later.
  const evidence = vi.fn<OperateNeed["evidence"]>(movie);
  const inner = createOperator({
    clock,
    agentMode: () => true,
    caps: () => ["key"],
    withdraw: ({ offerId }) => void withdrawn.push(offerId),
    sessionStatus: (id) => sessions.get(id) ?? null,
    vetoSession: (id) => void vetoed.push(id),
    store: {
      get: (key) => kept.get(key),
      // An empty record deletes its key, which lets a test read kept.size as the number of needs
      // still remembered.
      set: (key, record) => (record ? kept.set(key, record) : kept.delete(key)),
    },
    audit: () => {},
    ...given,
  });
  const view: EditorView = {
    catalog:
      catalog ??
      (() =>
        partOf({
          lang: "en",
          commands: [
            {
              id: "ShareDefaultDestination",
              keys: "cmd+e",
              menu: ["File", "Export File (default)…"],
              enabled: true,
              verified: seen,
            },
          ],
          share: { from: "ax-menu", destinations: [{ name: "Export File", is_default: true }] },
        })),
    observe: observe ?? (() => ({ running: true, sheet: false, idle: true, project: NAME })),
    send: send ?? ((offer) => void sent.push(offer)),
  };
  // Replaced at the start of each run, so stop() reaches the latest run. It doesn't reach
  // offerPlan below, which gets a signal of its own that is never aborted.
  let stop = new AbortController();
  const operator = {
    ...inner,
    run(need: OperateNeed) {
      stop = new AbortController();
      return inner.run(need, view, stop.signal);
    },
    check: (need: OperateNeed) => inner.check(need, view),
    offerPlan: (plan: unknown) => inner.offerPlan(plan, view.send, new AbortController().signal),
    stop: () => stop.abort(),
  };
  const need: OperateNeed = {
    id: "edit-1-x1",
    recipe: "fcp.export-file",
    args: { dir: folder(), project: NAME, name: NAME },
    expect: EXPECT,
    evidence,
  };
  // Waits for exactly this many cards since setUp, not for one more. A second offer in the same
  // test needs count 2.
  const offered = async (count = 1) => {
    await vi.waitFor(() => expect(sent).toHaveLength(count));
    return sent.at(-1)?.offerId ?? "";
  };
  /** Taps the card, and ends its steps. */
  const tap = async (status: string, count = 1) => {
    const offerId = await offered(count);
    const sessionId = `s${count}`;
    // The state is set before the tap is reported, so the first poll after it can already find the
    // end. A status that SESSION_END lacks, such as "running", leaves the offer open even though
    // the card reports an end.
    sessions.set(sessionId, status);
    expect(operator.started({ offerId, sessionId, via: "card" })).toBe(true);
    operator.ended({ offerId, sessionId, outcome: status });
    // One pollMs, enough for the offer to look once more.
    await clock.advance(500);
  };
  return {
    operator,
    clock,
    need,
    sent,
    withdrawn,
    vetoed,
    sessions,
    kept,
    evidence,
    movie,
    offered,
    tap,
  };
}

test("a project with a long name is known as open", async () => {
  // 12 times 10 characters plus the 19 of NAME makes 139, over the 120 of MAX_PROJECT. The plan
  // holds a shorter form, so the name on the screen has to be shortened the same way before the
  // two are compared.
  const project = `${"Interview ".repeat(12)}${NAME}`;
  const { operator, need } = setUp({
    observe: () => ({ running: true, sheet: false, idle: true, project }),
  });
  const args = { ...need.args, project, name: project };
  expect(await operator.check({ ...need, args })).toEqual({ ok: true });
});

describe("a step inside an editor", () => {
  test("runs after a tap, and is proven by what is there", async () => {
    const { operator, need, tap, kept } = setUp();
    const run = operator.run(need);
    await tap("done");
    expect(await run).toMatchObject({ status: "verified", consent: { via: "card" } });
    // A proven step leaves no record behind, or a later run would look for it again.
    expect(kept.size).toBe(0);
  });

  test("is not proven by steps that all ran", async () => {
    const { operator, need, clock, tap, evidence } = setUp();
    evidence.mockReturnValue({ dir: folder(), file: null });
    const run = operator.run(need);
    await tap("done");
    // Room for all three checks that LIMITS.strikes allows, which are recheckMs (5 seconds) apart.
    await clock.advance(20_000);
    expect(await run).toMatchObject({ status: "blocked", why: "no-file" });
    expect(evidence).toHaveBeenCalledTimes(3);
    // All three checks share one time budget. With a new one for each check, a movie that never
    // comes could be waited for three times over.
    expect(new Set(evidence.mock.calls.map(([, { time }]) => time)).size).toBe(1);
  });

  test("that the user declines runs nothing", async () => {
    const { operator, need, clock, offered } = setUp();
    const run = operator.run(need);
    // No sessionId is given, so the offer never gets a session and its end is looked up in NOT_RUN
    // by the card's word.
    operator.ended({ offerId: await offered(), outcome: "declined" });
    await clock.advance(500);
    expect(await run).toMatchObject({ status: "declined", consent: null });
  });

  // Ten minutes is offerMs, after which the offer's "timeout" reaches the caller as blocked with
  // "no-answer". A stop needs no wait beyond the one poll added below.
  test.each([
    ["no tap", 10 * 60_000, { status: "blocked", why: "no-answer" }],
    ["a stop", 0, { status: "stopped" }],
  ])("ends with its card down after %s", async (how, ms, end) => {
    const { operator, need, clock, offered, withdrawn } = setUp();
    const run = operator.run(need);
    const offerId = await offered();
    if (how === "a stop") operator.stop();
    await clock.advance(ms + 500);
    expect(await run).toMatchObject(end);
    // Looks for the id instead of an exact list, since a stop withdraws the card twice: at the
    // abort, and again when the poll sees it.
    expect(withdrawn).toContain(offerId);
    // The next need is not held back.
    void operator.run(need);
    await offered(2);
  });

  test("keeps its card over a night's sleep", async () => {
    const { operator, need, clock, offered, withdrawn, tap } = setUp();
    const run = operator.run(need);
    await offered();
    // The wall clock jumps eight hours while the monotonic one stands still, as in sleep. Counted
    // by wall time, the ten minutes for a tap would be long gone.
    const morning = clock.now() - clock.monotonic() + 8 * 3_600_000;
    clock.now = () => morning + clock.monotonic();
    await clock.advance(500);
    expect(withdrawn).toEqual([]);
    await tap("done");
    expect(await run).toMatchObject({ status: "verified" });
  });

  test("that is stopped while the screen is read puts up no card", async () => {
    const { operator, need, sent } = setUp({
      // The stop comes after the run has begun but before there is a plan, so the signal has to be
      // looked at again before a card is sent.
      observe() {
        operator.stop();
        return { running: true, sheet: false, idle: true, project: NAME };
      },
    });
    expect(await operator.run(need)).toMatchObject({ status: "stopped" });
    expect(sent).toEqual([]);
  });

  test("that broke off is offered again, without waiting for a movie that may never come", async () => {
    const { operator, need, clock, tap, offered, evidence } = setUp();
    // With `once` the answer comes at once; without it, never. If the full wait were used after a
    // failed session, the second card would not appear.
    evidence.mockImplementation((_post, { once }) =>
      once ? { dir: folder(), file: null } : new Promise(() => {}),
    );
    void operator.run(need);
    await tap("failed");
    await clock.advance(5000);
    await offered(2);
  });

  test("that runs for too long is stopped", async () => {
    const { operator, need, clock, tap, vetoed } = setUp();
    void operator.run(need);
    await tap("running");
    // Equals runMs. The session still says "running", so the offer vetoes it and ends.
    await clock.advance(5 * 60_000);
    expect(vetoed).toEqual(["s1"]);
  });

  test("is looked for after a quit before it is offered again", async () => {
    const first = setUp();
    void first.operator.run(first.need);
    await first.offered();
    // The second operator reads what the first one kept, as after a restart, but can't change it.
    // The need's id differs too, so the record has to be found without the same id.
    const store = { get: (key: string) => first.kept.get(key), set: () => {} };
    const { operator, need, sent } = setUp({ store });
    expect(await operator.run({ ...need, id: "edit-1-x9" })).toMatchObject({ status: "verified" });
    expect(sent).toEqual([]);
  });

  // A catalog that rejects counts as no catalog and doesn't throw. In the last row `sheet` is
  // missing, and a fact that was not read is not met, hence "sheet-open".
  test.each([
    [{ agentMode: () => false }, "agent-mode-off"],
    [{ catalog: () => Promise.reject(new Error("no")) }, "command-unverified"],
    [
      { observe: () => ({ running: true, sheet: false, idle: true, project: "Other" }) },
      "project-not-open",
    ],
    [{ observe: () => ({ running: true, idle: true, project: NAME }) }, "sheet-open"],
  ] as [Partial<OperatorDeps & EditorView>, string][])("is not offered: %#", async (deps, why) => {
    const { operator, need, sent } = setUp(deps);
    expect(await operator.check(need)).toMatchObject({ ok: false, why });
    expect(await operator.run(need)).toMatchObject({ status: "blocked", why });
    expect(sent).toEqual([]);
  });
});

test.each([
  { name: "waits for Moxel's work in another app", isBusy: true, cards: 2 },
  { name: "is given up when the user goes elsewhere", isBusy: false, cards: 1 },
])("the second part of an import $name", async ({ isBusy, cards }) => {
  const premiere = "com.adobe.PremierePro.26";
  const menus = [{ path: "File > Import…", shortcut: "⌘I", enabled: true }];
  const scene = { app: premiere, menus, targets: [] };
  const screen = { idle: true, scene };
  const { operator, clock, sent, offered, tap, evidence } = setUp({
    // A copy for each read, so changes to `screen` below show up in the next read and not in one
    // already taken.
    observe: () => ({ ...screen }),
    catalog: () =>
      partOf({
        editor: "premiere",
        installed: true,
        bundle: premiere,
        lang: "en",
        delivery: { project: ["xmeml"] },
      }),
  });
  const jobDir = "/Users/ada/Movies/Trip";
  const captions = [`${jobDir}/Trip.en.srt`, `${jobDir}/Trip.de.srt`];
  const args = { jobDir, project: `${jobDir}/${NAME}.xml`, captions, sequence: NAME };
  const end = operator.run({
    id: "i1",
    recipe: "premiere.import-files",
    args,
    expect: {},
    evidence,
  });
  await offered();
  // The user is now in another app. Both rows spend the second minute idle there; they differ in
  // the first, which is busy in one and idle in the other. One idle minute away is still waited
  // out, two are not.
  Object.assign(screen, { idle: !isBusy, scene: { ...scene, app: "com.apple.mail" } });
  await tap("done");
  await clock.advance(60_000);
  screen.idle = true;
  await clock.advance(60_000);
  screen.scene = scene; // the user comes back
  await clock.advance(5000);
  expect(sent).toHaveLength(cards);
  // The busy row has a second card up that nobody taps, so its run would not end by itself.
  operator.stop();
  await clock.advance(500);
  await end;
});

// One frame at 25 a second lasts 0.04 seconds: 10.04 is still accepted for 10, and 10.041 is not.
// What can't be read is "unverified", not "failed". The last row shows that a verdict written into
// the evidence counts for nothing.
test.each([
  [{}, "verified", null],
  [{ probe: { ...PROBE, duration_s: 10.04 } }, "verified", null],
  [{ probe: { ...PROBE, duration_s: 10.041 } }, "failed", "duration-mismatch"],
  [{ probe: { ...PROBE, fps: "29.97" } }, "failed", "fps-not-rational"],
  [{ probe: { ...PROBE, fps: null } }, "unverified", "fps-unread"],
  [{ probe: { ...PROBE, audio_tracks: 0 } }, "failed", "no-sound"],
  [{ sizes: [0, 0] }, "unverified", "still-writing"],
  [{ mtimeMs: 1 }, "failed", "stale"],
  [{ dir: "/elsewhere" }, "failed", "outside"],
  [{ verdict: "verified", status: "done", probe: null }, "unverified", "not-probed"],
])("a movie with %j", (changes, verdict, why) => {
  const movie = { ...setUp().movie(), since: 5000, expect: EXPECT, ...changes };
  expect(judge("movieRendered", movie)).toMatchObject({ verdict, why });
});

test("a movie is read once its size has held, and again when its writer had paused", async () => {
  const file = folder("Long.mov");
  writeFileSync(file, "half");
  const probe = vi
    .fn(async () => PROBE)
    .mockImplementationOnce(async () => {
      // The file grows from 4 bytes to 19 during the first read, which reports 4 seconds of 10.
      // The new size starts the hold afresh, and the second read finds the full length.
      writeFileSync(file, "and the whole of it");
      return { ...PROBE, duration_s: 4 };
    });
  const wanted = { dir: folder(), name: "Long", since: 0, expect: EXPECT };
  const movie = await gatherMovie(wanted, { clock: createHastyClock(), probe });
  expect(movieRendered(movie)).toMatchObject({ verdict: "verified" });
  expect(probe).toHaveBeenCalledTimes(2);
});

// Ten seconds allow appearMs plus twice the length, 620 seconds or about 10.3 minutes; ten minutes
// allow 30, and an unknown length renderMs, 60. Each row expects about a minute less, which is all
// that the eight hours asleep use up.
test.each([
  { length: "an unknown length", expect: {}, minutes: 59 },
  { length: "ten seconds", expect: EXPECT, minutes: 9 },
  { length: "ten minutes", expect: { ...EXPECT, duration: "600/1" }, minutes: 29 },
])("a movie of $length that never comes is waited for without the time asleep", async (row) => {
  const awake = createHastyClock();
  let slept = 0;
  const clock = { ...awake, now: () => awake.now() + slept };
  const time = startAwakeTime(clock, 3_600_000);
  const wanted = { dir: folder(), name: "None", since: 0, expect: row.expect };
  const watch = async () => {
    const since = awake.now();
    expect(await gatherMovie(wanted, { clock, probe: async () => null, time })).toMatchObject({
      file: null,
    });
    return Math.round((awake.now() - since) / 60_000);
  };
  slept = 8 * 3_600_000;
  // The second watch shares the spent budget, so it returns at once.
  expect([await watch(), await watch()]).toEqual([row.minutes, 0]);
});

test("a card that follows at once is shown, though the window still watches the steps before", async () => {
  const cards: ReviewCard[] = [];
  const ends: ((result: { ok: true }) => void)[] = [];
  const { operator, clock, sessions } = setUp({ send: (offer) => void bridge.offer(offer) });
  const bridge = new VideoOperatorBridge({
    showReview: async (card) => cards.push(card),
    before: async () => ({ ok: true }),
    runApprovedPlan(_task, _plan, { onSession }) {
      onSession({ id: "s1" });
      return new Promise((end) => ends.push(end));
    },
    execVeto() {},
    started: operator.started,
    ended: operator.ended,
    closeReview() {},
  });
  const plan = {
    recipe: "fcp.export-xml",
    task: "Export the XML",
    steps: [{ verb: "press", keys: "cmd+e", why: "Export" }],
  };
  // The second offer follows in the same turn as the first one's end, when the window is most
  // likely to be still busy.
  void operator.offerPlan(plan).then(() => operator.offerPlan(plan));
  await vi.waitFor(() => expect(cards).toHaveLength(1));
  cards[0]?.onApprove();
  await vi.waitFor(() => expect(ends).toHaveLength(1));
  sessions.set("s1", "done");
  // The session is done, but the window has not reported it. The offer holds on for up to reportMs
  // (3 seconds), or the next card would go to a window that can't take it.
  await clock.advance(500);
  ends[0]?.({ ok: true }); // the window looks twice a second, too
  await clock.advance(500);
  expect(cards).toHaveLength(2);
});
