/**
 * NAME     hotkeys: the held chords and the run-stop watch of Windows
 * PURPOSE  Only a chord's state and the watch's leave this area, never a key that the user types.
 * SCOPE    createHotkeys
 * NOTES    System-wide shortcuts are not supported here: a tap registers none and reports that.
 */
import { deferred, type Deferred } from "#main/shared/async.ts";
import { isRecord } from "#main/shared/values.ts";
import { helperDeadline, type PlatformIo } from "../io.ts";
import { tapEmitter, WATCH_ACK_MS } from "../tap-events.ts";
import type { Chord, HotkeysArea, PlatformEnvelope, Tap, TapRequest } from "../types.ts";
import { HELPER, type Hold, type InputHelper } from "./helpers/input-helper.ts";

/** Neutral key names; the Windows key stands where fn is on a Mac. */
const CHORDS = new Map<Chord, readonly string[]>([
  ["talk", ["ctrl", "win"]],
  ["dictation", ["alt", "win"]],
  ["mark", ["shift", "win"]],
]);
/** Why a hold ended without a turn. Unknown values become `missed-up`. */
const CANCEL_WHY = ["third-key", "focus-lost", "missed-up", "locked"] as const;
const MAX_HOLD_MS = 24 * 60 * 60 * 1000;
const CHORDS_MS = 1500;

/**
 * Keeps at most one open tap.
 */
export function createHotkeys(
  helper: InputHelper,
  clock: Pick<PlatformIo["clock"], "after">,
): HotkeysArea {
  let open: Tap | null = null;
  return {
    tapBinaryPath: helper.binaryPath,
    tapReady: helper.ready,
    // Copies the key lists, so a caller that changes its result cannot alter the chords sent to
    // the helper.
    chordKeys: () => ({
      talk: [...(CHORDS.get("talk") ?? [])],
      dictation: [...(CHORDS.get("dictation") ?? [])],
      mark: [...(CHORDS.get("mark") ?? [])],
    }),
    openTap({ onEvent }) {
      // The old tap must stop first: its `stop` asks the helper for an empty chord set, which
      // would wipe the new tap's chords if it were sent after them.
      open?.stop();
      open = null;
      const hold = helper.hold();
      if (!hold.ok) return hold;
      open = Object.freeze(createTap(helper, clock, hold, onEvent));
      return { ok: true, tap: open };
    },
  };
}

function createTap(
  helper: InputHelper,
  clock: Pick<PlatformIo["clock"], "after">,
  hold: Hold,
  onEvent: TapRequest["onEvent"],
): Tap {
  let alive = true;
  // Set before the reply arrives, so that `stop` also clears chords whose request is still under
  // way.
  let chordsSent = false;
  // Stays true after the tap ends, which is why `canWatch` tests `alive` too.
  let offered = false;
  let watching = false;
  /** Waits for the helper to say that the watch is on. */
  let turningOn: Deferred<PlatformEnvelope> | null = null;
  // Chords whose hold was emitted and not yet ended. A release or cancel is passed on only for
  // these, so a listener never gets an end without a beginning.
  const held = new Set<Chord>();

  const emit = tapEmitter(onEvent);
  const diagnose = (words: string) => emit({ type: "diagnostic", text: `${HELPER}: ${words}` });
  const cancelHeld = (why: (typeof CANCEL_WHY)[number]) => {
    for (const chord of held) emit({ type: "chord", chord, phase: "cancel", why });
    held.clear();
  };
  // Clears the state before emitting, because the listener may call `watch` again from inside the
  // event. It sends nothing to the helper; `stop` does that itself beforehand.
  const loseWatch = () => {
    watching = false;
    turningOn?.resolve({ ok: false, reason: "aborted" });
    turningOn = null;
    emit({ type: "watch-lost" });
  };
  const turnOff = () => {
    watching = false;
    void helper.request("run.watch", { on: false, exempt: ["talk"] }, { deadlineMs: WATCH_ACK_MS });
  };

  const listening = [
    helper.on("chord", chordEvent),
    helper.on("unavailable", (data) => {
      // Releases cannot be seen while input is unavailable, and a hold reported just afterwards
      // began unseen.
      cancelHeld("focus-lost");
      emit({ type: "unavailable", on: isRecord(data) && data["on"] === true });
    }),
    helper.on("user.input", () => watching && emit({ type: "user-input" })),
    helper.on("run.watch.lost", (data) => {
      if (!watching && !turningOn) return;
      const why = isRecord(data) ? data["why"] : null;
      // The helper's text reaches the diagnostic only as a short lower-case word: `desk-switch`
      // would pass, while `Ctrl pressed` is reported as `unknown`.
      const isWord = typeof why === "string" && /^[a-z][a-z0-9-]{0,40}$/.test(why);
      diagnose(`watch lost (${isWord ? why : "unknown"})`);
      loseWatch();
    }),
    helper.onGone(() => end()),
  ];

  /** Runs before the final events, whose listener may stop this tap or open the next. */
  function close(): void {
    alive = false;
    for (const stop of listening) stop();
    hold.release();
  }

  // Ends the tap from the helper's side or after a failed start. Only the first call counts. The
  // order is fixed: the error if there is one, cancels for held chords, `watch-lost` if the watch
  // was on offer, even when it was off, and `gone` last.
  function end(failure?: { reason: "not-permitted" | "failed"; words: string }): void {
    if (!alive) return;
    close();
    if (failure) {
      diagnose(failure.words);
      emit({ type: "error", reason: failure.reason });
    }
    cancelHeld("missed-up");
    if (offered) loseWatch();
    emit({ type: "gone" });
  }

  async function begin(): Promise<void> {
    const ready = await hold.ready;
    // The tap may have been stopped during either await, so `alive` is tested again after both.
    if (!alive) return;
    if (!ready.ok) return end({ reason: "failed", words: ready.detail ?? "no-hello" });
    const chords = [...CHORDS].map(([name, keys]) => ({ name, keys }));
    chordsSent = true;
    const set = await helper.request(
      "chords.set",
      { chords, mask: true },
      { deadlineMs: CHORDS_MS },
    );
    if (!alive) return;
    if (!set.ok) {
      const reason = set.reason === "not-permitted" ? set.reason : "failed";
      return end({ reason, words: `chords ${set.reason}` });
    }
    // Comes last, so the watch is on offer only once the helper has accepted the chords.
    offered = helper.caps().includes("run.watch");
  }

  // Repeated holds are dropped. After `cancelHeld` has emptied the set, a late release of the same
  // chord is dropped as well.
  function chordEvent(data: unknown): void {
    const { chord: name, phase, ms, why } = isRecord(data) ? data : {};
    const chord = [...CHORDS.keys()].find((one) => one === name);
    if (!chord) return;
    if (phase === "hold" && !held.has(chord)) {
      held.add(chord);
      emit({ type: "chord", chord, phase });
    }
    if (phase === "release" && held.delete(chord)) {
      // A length of 86,400,000 ms still passes; 86,400,001, -1, 1.5 or a string becomes 0, and the
      // release is emitted all the same.
      const isLength = Number.isInteger(ms) && Number(ms) >= 0 && Number(ms) <= MAX_HOLD_MS;
      emit({ type: "chord", chord, phase, ms: isLength ? Number(ms) : 0 });
    }
    if (phase === "cancel" && held.delete(chord)) {
      const known = CANCEL_WHY.find((one) => one === why) ?? "missed-up";
      emit({ type: "chord", chord, phase, why: known });
    }
  }

  void begin();
  return {
    shortcuts: 0,
    tellsClicks: false,
    alive: () => alive,
    canWatch: () => alive && offered,
    // The latest call wins. Turning off answers at once without waiting for the helper; turning on
    // waits for its confirmation.
    async watch(on) {
      if (on !== true) {
        // Also for an "on" still under way, which may yet turn it on in the helper.
        if (watching || turningOn) turnOff();
        turningOn?.resolve({ ok: false, reason: "aborted" });
        turningOn = null;
        return { ok: true };
      }
      if (!alive || !offered) return { ok: false, reason: "unsupported" };
      // The earlier caller gets `aborted`. Its reply or timer may still fire, but `settle` then
      // sees that `turningOn` is no longer its own and does nothing, so it cannot switch off the
      // newer watch.
      turningOn?.resolve({ ok: false, reason: "aborted" });
      const mine = deferred<PlatformEnvelope>();
      turningOn = mine;
      const settle = (answer: PlatformEnvelope) => {
        if (turningOn !== mine) return;
        turningOn = null;
        if (answer.ok) watching = true;
        else turnOff();
        mine.resolve(answer);
      };
      const cancel = clock.after(helperDeadline(WATCH_ACK_MS), () =>
        settle({ ok: false, reason: "timeout" }),
      );
      void helper
        .request("run.watch", { on: true, exempt: ["talk"] }, { deadlineMs: WATCH_ACK_MS })
        .then((reply) => {
          if (!reply.ok) return settle({ ok: false, reason: reply.reason });
          // A successful reply is not enough: its data must say `on: true`, or the watch counts as
          // refused.
          const isOn = isRecord(reply.data) && reply.data["on"] === true;
          settle(isOn ? { ok: true } : { ok: false, reason: "bad-reply" });
        });
      return mine.promise.finally(cancel);
    },
    // Ends the tap from the caller's side, without the `gone` that `end` emits. The requests go
    // out before `close` gives up the hold on the helper. A second call does nothing.
    stop() {
      if (!alive) return;
      if (chordsSent) {
        turnOff();
        const none = { chords: [], mask: false };
        void helper.request("chords.set", none, { deadlineMs: CHORDS_MS });
      }
      close();
      if (offered) loseWatch();
    },
  };
}
