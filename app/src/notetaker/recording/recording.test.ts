/*
 * Tests the parts that carry a recording from start to end: the listen state, the watchdog and the
 * wait for the microphone. Each group has a rig that builds one of them with stubs around it and a
 * test clock, so hours pass at once. The listen state's stubs write to a shared log, and its tests
 * read from that log what happened and in which order. The other two rigs note which of their
 * callbacks ran.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import type { MediaGrant } from "#main/platform/types.ts";
import { NOTES_LINES } from "../words.ts";
import { createDiscussions, type Discussion } from "./discussion.ts";
import { createListenState } from "./listen-state.ts";
import { createMicWait } from "./mic-wait.ts";
import { createWatchdog } from "./watchdog.ts";

const MINUTE = 60_000;

describe("starting and stopping", () => {
  // The log also steers a stub: ntInvitedNames answers Ana only while "call known" is in it. It is
  // emptied in place, because the stubs hold on to this one array.
  const log: string[] = [];
  /** Each recording's engine finishes when its promise resolves. */
  const engines: ReturnType<typeof deferred<void>>[] = [];
  /** What ends a recording from outside. */
  const refuse = { session: (_isFirst: boolean) => {}, transcription: () => {} };
  beforeEach(() => {
    log.length = 0;
    engines.length = 0;
  });

  function rig({ refusal = null as string | null, summary = Promise.resolve() } = {}) {
    const clock = createTestClock();
    const discussions = createDiscussions({
      clock,
      send: () => {},
      newId: () => "call",
      micKeys: () => [],
      // Two meetings are under way; the call tells which one it is.
      ntInvitedNames: () => (log.includes("call known") ? ["Ana"] : ["Somebody Else"]),
    });
    // Read when the summary is asked for, so the log shows the words that the transcript held at
    // that moment.
    const wordsOf = ({ transcript }: Discussion) => transcript.recent().map(({ text }) => text);
    const listening = createListenState({
      discussions,
      records: { changed: () => {}, save: () => true, remove: () => true },
      refusal: () => refusal,
      send: (channel, ...payload) => void log.push(`${channel} ${JSON.stringify(payload[0])}`),
      startEars(discussion, gaveUp) {
        refuse.transcription = gaveUp;
        const last = deferred<void>();
        // push returns the new length, so the engine at index 0 is called "recording 1".
        const name = `recording ${engines.push(last)}`;
        return {
          mode: "hosted",
          async finish() {
            // The test decides when the last words come. Until it resolves this promise, the ended
            // recording stays in finishing.
            await last.promise;
            discussion.transcript.add({ text: `last words of ${name}` });
          },
          disable: () => log.push(`${name} disabled`),
          stop: () => log.push(`${name} dropped`),
        };
      },
      meeting: {
        start(refused = () => {}) {
          refuse.session = refused;
          log.push("session on");
        },
        stop: async () => void log.push("session off"),
      },
      native: {
        startNativeMicCapture: () => false,
        startNativeSystemCapture: () => false,
        stop: () => {},
      },
      micWait: { begin: () => {}, cancel: () => {} },
      watchdog: { reset: () => {} },
      recap(discussion) {
        log.push(`summary of ${wordsOf(discussion).join()}`);
        return summary;
      },
      neighbours: {
        // A start calls this before it asks for the invited names, so by then the log makes the
        // stub answer Ana. In the opposite order the discussion would get "Somebody Else".
        started: () => log.push("call known"),
        digest: () => "",
        stopped: () => {},
      },
    });
    return { clock, discussions, listening };
  }

  test("a new recording neither cuts off the previous one's last words nor closes its session", async () => {
    const { clock, discussions, listening } = rig();
    expect(listening.applyListenState(true)).toBe(true);
    // A start during a recording changes nothing and still returns true, since the result tells
    // whether a recording runs.
    expect(listening.applyListenState(true)).toBe(true);
    expect(discussions.current().invited).toEqual(["Ana"]);
    listening.applyListenState(false);
    listening.applyListenState(true);
    expect(discussions.current().transcript).toHaveLength(0);
    void listening.lastWords().then(() => log.push("last words"));
    // No time passes here. Awaiting the clock lets the promise callbacks that are due run first.
    await clock.advance(0);
    expect(log).not.toContain("last words");
    engines[0]?.resolve();
    await clock.advance(0);
    expect(log).toContain("last words");
    expect(log.filter((line) => line.startsWith("summary"))).toEqual([
      "summary of last words of recording 1",
    ]);
    // The late words went to the discussion that recording 1 was started with, although another
    // one is current by now.
    expect(discussions.current().transcript).toHaveLength(0);

    listening.applyListenState(false);
    engines[1]?.resolve();
    await clock.advance(0);
    // The session closes only when no recording runs and none is being finished, so its line comes
    // after the second summary.
    expect(log.slice(-2)).toEqual(["summary of last words of recording 2", "session off"]);
    expect(listening.isBusy()).toBe(false);
  });

  test("a start that nobody could transcribe says so, and keeps the discussion on screen", () => {
    const { discussions, listening } = rig({ refusal: NOTES_LINES.signIn });
    const shown = discussions.current();
    expect(listening.applyListenState(true)).toBe(false);
    expect(log).toEqual(['notice {"message":"Sign in to take notes.","kind":"error"}']);
    // The refusal is checked before a new discussion is opened, so the one on screen is still the
    // same object.
    expect(discussions.current()).toBe(shown);
  });

  test("a start that is undone leaves nothing, and tells the page to forget it", async () => {
    const { clock, discussions, listening } = rig();
    listening.applyListenState(true);
    discussions.current().transcript.add({ text: "heard while waiting" });
    listening.undo();
    expect(discussions.current().transcript).toHaveLength(0);
    // No waiting is needed: an undone recording has no last words to await, so the session is
    // closed before undo returns.
    expect(log.slice(-3)).toEqual([
      "recording 1 dropped",
      'listen:state {"active":false,"wipe":true}',
      "session off",
    ]);
    // An undone recording's finish is never called, so resolving its engine must lead to no
    // summary.
    engines[0]?.resolve();
    await clock.advance(0);
    expect(log.filter((line) => line.startsWith("summary"))).toEqual([]);
  });

  test("a start whose session is refused at once brings back the discussion before it", async () => {
    const { clock, discussions, listening } = rig();
    listening.applyListenState(true);
    const earlier = discussions.current();
    earlier.transcript.add({ text: "noted" });
    listening.applyListenState(false);
    listening.applyListenState(true);
    // This is the second start's callback. The session had none before and the second discussion
    // is empty, so the stop wipes that discussion and reopens the first.
    refuse.session(true);
    await clock.advance(0);
    expect(log).toContain('listen:state {"active":false,"wipe":true,"isRefused":true}');
    expect(discussions.current()).toBe(earlier);
    // The engine of recording 1 is never resolved here, so "noted" is its only turn.
    expect(earlier.transcript).toHaveLength(1);
  });

  test.each([
    { by: "session", asksNoMore: ["recording 1 disabled"] },
    { by: "transcription", asksNoMore: [] },
  ] as const)(
    "a $by that is refused for good ends the recording, and keeps what was noted",
    async ({ by, asksNoMore }) => {
      const { clock, discussions, listening } = rig();
      listening.applyListenState(true);
      // This turn is what keeps the recording. With an empty transcript, a session refused with
      // true would be wiped as a start that never was.
      discussions.current().transcript.add({ text: "noted" });
      log.length = 0;
      // A refused session stops the recording first and then disables the engines in finishing,
      // which by now include this one. The transcription's callback only stops, and ignores the
      // argument.
      refuse[by](true);
      expect(listening.capturing()).toBe(false);
      engines[0]?.resolve();
      await clock.advance(0);
      expect(log).toEqual([
        'listen:state {"active":false}',
        ...asksNoMore,
        "summary of noted,last words of recording 1",
        "session off",
      ]);
    },
  );

  test("an account change ends the recording, and drops the one that was still being finished", async () => {
    const { clock, listening } = rig();
    listening.applyListenState(true);
    listening.applyListenState(false);
    listening.applyListenState(true);
    listening.forget();
    expect(listening.capturing()).toBe(false);
    // Both finishes go on from here, but forget has emptied the map that they check before a
    // summary. A summary would show up after the two dropped lines.
    for (const engine of engines) engine.resolve();
    await clock.advance(0);
    // Each of the two finishes finds nothing else under way and closes the session, so "session
    // off" comes twice at the end and is filtered out.
    expect(log.filter((line) => !line.startsWith("session")).slice(-3)).toEqual([
      'listen:state {"active":false}',
      "recording 1 dropped",
      "recording 2 dropped",
    ]);
  });

  test.each([
    { name: "before its last words have come", haveCome: false },
    { name: "during its summary", haveCome: true },
  ])("a change of account $name tells whether words are lost", async ({ haveCome }) => {
    // A summary that never settles keeps the recording in finishing after its words have come. So
    // forget has to answer from isWhole, not from whether anything is left to finish.
    const { clock, listening } = rig({ summary: new Promise(() => {}) });
    listening.applyListenState(true);
    listening.applyListenState(false);
    if (haveCome) engines[0]?.resolve();
    await clock.advance(0);
    expect(listening.isBusy()).toBe(true);
    expect(listening.forget()).toBe(!haveCome);
  });
});

describe("the watchdog", () => {
  function rig() {
    const clock = createTestClock();
    const ended: string[] = [];
    const state = { capturing: true };
    const watchdog = createWatchdog({
      clock,
      capturing: () => state.capturing,
      end(reason) {
        ended.push(`${reason} after ${clock.monotonic() / MINUTE} min`);
        // The same order as in a real stop: the recording no longer counts as running when the
        // watchdog is reset.
        state.capturing = false;
        watchdog.reset();
      },
    });
    return { clock, ended, state, watchdog };
  }

  test("ends a recording after 8 minutes without speech", async () => {
    const { clock, ended, watchdog } = rig();
    await clock.advance(5 * MINUTE);
    watchdog.noteSpeech();
    await clock.advance(30 * MINUTE);
    // Speech at minute 5 puts the limit at minute 13. The end comes with a later check, at 13.5.
    expect(ended).toEqual(["silence after 13.5 min"]);
  });

  test("ends a recording in which people keep talking after two hours", async () => {
    const { clock, ended, watchdog } = rig();
    // Speech every minute keeps the silence far below 8 minutes, so only the length can end this
    // recording.
    clock.every(MINUTE, () => watchdog.noteSpeech());
    await clock.advance(180 * MINUTE);
    expect(ended).toEqual(["max-length after 120.5 min"]);
  });

  test("a recording that starts between two checks does not inherit the previous one's times", async () => {
    const { clock, ended, watchdog } = rig();
    watchdog.noteSpeech();
    await clock.advance(8 * MINUTE);
    watchdog.reset(); // a stop and a start
    // 16 minutes have passed since the speech, but only 8 since the reset. Times kept from before
    // would have ended the recording by now.
    await clock.advance(8 * MINUTE);
    expect(ended).toEqual([]);
  });
});

describe("the wait for the microphone", () => {
  function rig(grant: MediaGrant) {
    const clock = createTestClock();
    const state = { grant };
    const didNotStart = vi.fn();
    const began = vi.fn();
    const hearsOnlyCall = vi.fn();
    const wait = createMicWait({
      clock,
      began,
      hearsOnlyCall,
      didNotStart,
      grant: () => state.grant,
      platform: () => "windows",
      isLent: () => false,
      deadline: (ms) => ms,
    });
    // begin looks at the grant at once, so each test starts with a timer already running.
    wait.begin();
    return { clock, state, began, hearsOnlyCall, didNotStart, wait };
  }

  test.each([
    { grant: "denied", line: /privacy settings/, kind: "error" },
    { grant: "restricted", line: /off for this PC/, kind: "error" },
    { grant: "not-determined", line: NOTES_LINES.lateAsk, kind: "warning" },
    { grant: "granted", line: NOTES_LINES.noMicrophone, kind: "warning" },
  ] as const)(
    "undoes a start whose microphone is $grant and silent",
    async ({ grant, line, kind }) => {
      const { clock, didNotStart } = rig(grant);
      expect(didNotStart).not.toHaveBeenCalled();
      // A minute outlasts each of these waits: 2 seconds when refused, 10 when granted, and 30 of
      // polling while the system's question is open.
      await clock.advance(MINUTE);
      expect(didNotStart.mock.calls).toEqual([[expect.stringMatching(line), kind]]);
    },
  );

  test.each(["denied", "granted"] as const)(
    "goes on with the call's sound if the microphone is %s and silent",
    async (grant) => {
      const { clock, hearsOnlyCall, didNotStart, wait } = rig(grant);
      // This only sets a flag and leaves the timer running. Which callback is called is decided
      // when the wait ends.
      wait.farFrame();
      await clock.advance(MINUTE);
      expect([hearsOnlyCall.mock.calls.length, didNotStart.mock.calls.length]).toEqual([1, 0]);
    },
  );

  test("begins anew once the user has answered the system, and ends at the first frame", async () => {
    const { clock, state, began, didNotStart, wait } = rig("not-determined");
    await clock.advance(25_000);
    state.grant = "granted";
    // The answer is seen within one poll of half a second, and a full 10 seconds begin there, so
    // the wait lasts until 35 seconds at least. This reaches 34.
    await clock.advance(9_000);
    expect(began).not.toHaveBeenCalled();
    wait.frame();
    // The first frame has cancelled the timer, so this one returns early and began is not called
    // again.
    wait.frame();
    await clock.advance(MINUTE);
    expect([began.mock.calls.length, didNotStart.mock.calls.length]).toEqual([1, 0]);
  });
});
