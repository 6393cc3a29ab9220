/**
 * NAME     kept-watch: a watch of the input helper that outlives the helper
 * PURPOSE  the helper may end and come back; who asked to be told of changes goes on being told
 * SCOPE    createKeptWatch, for the app in front and for the apps on the microphone
 * NOTES    the helper's watch is on or off for everybody, so all listeners share one
 */
import { attempt } from "#main/shared/errors.ts";
import type { PlatformIo } from "../io.ts";
import type { PlatformEnvelope } from "../types.ts";
import type { Hold, InputHelper } from "./input-helper.ts";

const SWITCH_MS = 1500;
/** In a row: a watch that stayed up for a while has them all again. */
const RESTARTS = 3;
export const STEADY_MS = 60_000;

export interface WatchPlan<Told> {
  /** Takes `{ on }`. */
  verb: string;
  event: string;
  /** Null for what nobody should hear of. */
  read(data: unknown): Told | null;
  /** The n-th restart in a row waits n times as long. */
  restartMs: number;
}
/** Answers what ends the listening; the last one out turns the watch off. */
export type KeptWatch<Told> = (heard: (told: Told) => void) => () => void;

export function createKeptWatch<Told>(
  helper: InputHelper,
  clock: Pick<PlatformIo["clock"], "after">,
  plan: WatchPlan<Told>,
): KeptWatch<Told> {
  const listeners = new Set<{ heard: (told: Told) => void }>();
  let turnOff: (() => void) | null = null;
  const hear = (data: unknown) => {
    const told = plan.read(data);
    if (told === null) return;
    for (const { heard } of listeners) attempt(() => heard(told));
  };
  return (heard) => {
    const listener = { heard };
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
  { verb, event, restartMs }: Omit<WatchPlan<unknown>, "read">,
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
    if (!on.ok) hold.letGo();
    return on;
  }

  async function arm(): Promise<void> {
    arming = true;
    const on = await turnOn();
    arming = false;
    if (!live) return;
    if (on.ok) cancelTimer = clock.after(STEADY_MS, () => void (restarts = 0));
    else armAgain();
  }

  function armAgain(): void {
    if (restarts === RESTARTS) return;
    restarts += 1;
    cancelTimer = clock.after(restartMs * restarts, () => void arm());
  }

  const stopHearing = helper.on(event, hear);
  const stopWaiting = helper.onGone(() => {
    if (arming) return; // that try answers for itself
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
    held?.letGo();
  };
}
