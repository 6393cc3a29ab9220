/**
 * NAME     call-watch: notices calls, offers notes on them, and ends a recording with its call
 * PURPOSE  The microphone's users are reported only when they change, so this also looks again in between.
 * SCOPE    createCallWatch, for the Notetaker's wiring. The decisions are in gates/call-watch.ts.
 */
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import type { FrontApp } from "../call-apps/index.ts";
import {
  CALL_END_GRACE_MS,
  type CallOffer,
  type CallWatchInput,
  callWatchStep,
  captureStarted,
  needsFront,
  NO_CALLS,
  offerNotShown,
  recheckDelay,
} from "../gates/call-watch.ts";
import { type MicApp, parseMicUse } from "../gates/mic-apps.ts";

const log = createLog("notetaker");

/** A timer can fire a moment early. The call would then be a moment too short for an offer, or not yet over. */
const TIMER_MARGIN_MS = 250;

export interface FrontRead {
  front: FrontApp;
  /** The apps, with those marked that belong to the app in front. */
  apps: readonly MicApp[];
}

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  capturing: () => boolean;
  offerOn: () => boolean;
  /** Reads the app in front. Resolves null if that fails. */
  readFront: (apps: readonly MicApp[]) => Promise<FrontRead | null>;
  /** Resolves false if the call is over. */
  showCallOffer: (offer: CallOffer) => Promise<boolean>;
  /** Stops the recording. `callKey` still names its call. */
  callEnded: () => void;
}

export interface CallWatch {
  /** An empty text: the surface that reports it has failed. */
  readonly micUse: (report: string) => void;
  readonly micApps: () => readonly MicApp[];
  /** The call that the running recording began from. */
  readonly callKey: () => string | null;
  /** The meeting site of that call, or "". */
  readonly callHost: () => string;
  readonly captureStarted: (call: string | null) => void;
  /** Forgets who uses the microphone, because it is no longer reported. */
  readonly forget: () => void;
}

export function createCallWatch(deps: Deps): CallWatch {
  const { clock, capturing } = deps;
  let apps: readonly MicApp[] = [];
  let state = NO_CALLS;
  let ending: string | null = null;
  let keysSeen = "";
  let delay = 0;
  let isRunning = false;
  let isAskedAgain = false;
  let cancelRecheck = () => {};
  let cancelEnd = () => {};

  /** A pass that is requested during another makes that one loop once more. */
  async function runCallWatch(): Promise<void> {
    isAskedAgain = true;
    if (isRunning) return;
    isRunning = true;
    try {
      while (isAskedAgain) {
        isAskedAgain = false;
        await pass();
      }
    } catch (error) {
      log.error("the call watch failed:", error);
    } finally {
      isRunning = false;
    }
  }

  async function pass(): Promise<void> {
    const input = await look();
    const step = callWatchStep(state, input);
    const { callKey } = state;
    ({ state } = step);
    const keys = apps.map(({ key }) => key).toSorted();
    const changed = keys.join("\n") !== keysSeen || step.offer !== null || step.ended;
    keysSeen = keys.join("\n");

    let recheck = step.recheck;
    if (step.offer && !(await deps.showCallOffer(step.offer).catch(() => false))) {
      state = offerNotShown(state, step.offer.key);
      recheck = true;
    }
    if (step.ended) endWith(callKey);
    schedule(recheck, changed);
  }

  async function look(): Promise<CallWatchInput> {
    const now = () => ({
      apps,
      capturing: capturing(),
      offerOn: deps.offerOn(),
      now: clock.now(),
      front: null,
    });
    const input = now();
    if (!needsFront(state, input)) return input;
    const read = await deps.readFront(apps).catch(() => null);
    // Much can change during the read, also who uses the microphone.
    const current = apps === input.apps && read;
    return { ...now(), ...(current && { front: current.front, apps: current.apps }) };
  }

  function endWith(callKey: string | null): void {
    ending = callKey;
    try {
      deps.callEnded();
    } finally {
      ending = null;
    }
  }

  function schedule(recheck: boolean, changed: boolean): void {
    const again = () => void runCallWatch();
    cancelRecheck();
    delay = recheck ? recheckDelay(delay, changed) : 0;
    if (recheck) cancelRecheck = clock.after(delay + TIMER_MARGIN_MS, again);
    cancelEnd();
    if (state.endArmedAt > 0) cancelEnd = clock.after(CALL_END_GRACE_MS + TIMER_MARGIN_MS, again);
  }

  const callKey = () => ending ?? state.callKey;
  return {
    callKey,
    callHost: () => state.calls.get(callKey() ?? "")?.host ?? "",
    micApps: () => apps,
    micUse(report) {
      if (report === "" && capturing()) return; // the recorded call may go on
      apps = parseMicUse(report);
      void runCallWatch();
    },
    captureStarted: (call) => void (state = captureStarted(state, call)),
    forget() {
      apps = [];
      void runCallWatch();
    },
  };
}
