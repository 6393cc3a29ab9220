/**
 * NAME     kept-watch: a watch on the input helper that survives helper restarts
 * PURPOSE  Listeners keep receiving changes when the helper exits and restarts.
 * SCOPE    createKeptWatch, for the app in front and for the apps on the microphone
 * NOTES    The helper's watch is on or off for everybody, so all listeners share one.
 */
import { attempt } from "#main/shared/errors.ts";
import type { PlatformIo } from "../../io.ts";
import type { PlatformEnvelope } from "../../types.ts";
import type { Hold, InputHelper } from "./input-helper.ts";

const SWITCH_MS = 1500;
/** Consecutive restarts allowed. The count resets once a watch has stayed up for a while. */
const RESTARTS = 3;
export const STEADY_MS = 60_000;

export interface WatchPlan<Change> {
  /** Takes `{ on }`. */
  verb: string;
  event: string;
  /** Returns the present state, in the event's form. The helper itself reports only changes. */
  stateVerb?: string;
  /** Parses an event. Returns null to ignore it. */
  read(data: unknown): Change | null;
  /** The n-th restart in a row waits n times as long. */
  restartMs: number;
}
/** Returns an unsubscribe function. Removing the last listener turns the watch off. */
export type KeptWatch<Change> = (onChange: (change: Change) => void) => () => void;

export function createKeptWatch<Change>(
  helper: InputHelper,
  clock: Pick<PlatformIo["clock"], "after">,
  plan: WatchPlan<Change>,
): KeptWatch<Change> {
  const listeners = new Set<{ onChange: (change: Change) => void }>();
  let turnOff: (() => void) | null = null;
  const hear = (data: unknown) => {
    const change = plan.read(data);
    if (change === null) return;
    for (const { onChange } of listeners) attempt(() => onChange(change));
  };
  return (onChange) => {
    const listener = { onChange };
    listeners.add(listener);
    turnOff ??= keepOn(helper, clock, plan, hear);
    return () => {
      if (!listeners.delete(listener) || listeners.size > 0) return;
      turnOff?.();
      turnOff = null;
    };
  };
}

function keepOn(
  helper: InputHelper,
  clock: Pick<PlatformIo["clock"], "after">,
  { verb, event, stateVerb, restartMs }: Omit<WatchPlan<unknown>, "read">,
  hear: (data: unknown) => void,
): () => void {
  let live = true;
  let held: Hold | null = null;
  let arming = false;
  let restarts = 0;
  let cancelTimer = () => {};

  async function turnOn(): Promise<PlatformEnvelope> {
    const hold = helper.hold();
    if (!hold.ok) return hold;
    held = hold;
    const ready = await hold.ready;
    if (!ready.ok || !live) return ready;
    const on = await helper.request(verb, { on: true }, { deadlineMs: SWITCH_MS });
    if (!on.ok) hold.release();
    return on;
  }

  async function arm(): Promise<void> {
    arming = true;
    const on = await turnOn();
    arming = false;
    if (!live) return;
    if (!on.ok) return armAgain();
    cancelTimer = clock.after(STEADY_MS, () => void (restarts = 0));
    if (!stateVerb) return;
    const state = await helper.request(stateVerb, {}, { deadlineMs: SWITCH_MS });
    if (state.ok && live) hear(state.data);
  }

  function armAgain(): void {
    if (restarts === RESTARTS) return;
    restarts += 1;
    cancelTimer = clock.after(restartMs * restarts, () => void arm());
  }

  const stopHearing = helper.on(event, hear);
  const stopWaiting = helper.onGone(() => {
    if (arming) return; // the attempt in progress handles its own failure
    cancelTimer();
    armAgain();
  });
  void arm();
  return () => {
    live = false;
    stopHearing();
    stopWaiting();
    cancelTimer();
    void helper.request(verb, { on: false }, { deadlineMs: SWITCH_MS });
    held?.release();
  };
}
