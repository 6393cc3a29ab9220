/**
 * NAME     front-app: keeps the run's app in front, and asks when the user has gone elsewhere
 * PURPOSE  The run never types into another app, and never brings its own over something that the user is doing.
 * SCOPE    ensureFront
 */
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import { systemApp } from "#main/agents/gates/system-surface/index.ts";
import { systemName } from "#main/shared/system.ts";
import { pauseCardText } from "../screen-control/computer-cards.ts";
import { withCard } from "./acting/hover-and-release.ts";
import { CU_LIMITS } from "./limits.ts";
import { bringForward, isAlive, pause, readOr, type Run, settleIn } from "./run-state.ts";
import type { FrontApp } from "../screen-checks/front-read.ts";

export type InFront =
  | { ok: true }
  /** The app was closed, which the task may have asked for. */
  | { isClosed: true }
  | { stop: string };

/** Idle time may come in whole seconds, so the user's input counts as later only beyond one of them. */
const LATER_MS = 1500;

const OK = { ok: true } as const;

export async function ensureFront(run: Run): Promise<InFront> {
  const { cards, clock } = run.options;
  while (isAlive(run)) {
    if (isTarget(run, await readFront(run))) return OK;
    // The app leaves the front for a moment while the talk keys are held or a notice shows.
    const grace = await waitForTarget(run, CU_LIMITS.frontGraceMs);
    if (grace !== "away") return settle(grace);

    const front = await readFront(run);
    if (isTarget(run, front)) return OK;
    // Without the permission no app is ever seen in front, however often the user wants to carry on.
    if (!front && run.options.accessibilityOff()) return { stop: "accessibility-off" };
    if (front && !front.self && isPrompt(front)) return { stop: "needs-you" };
    if (front && (await hasArrived(run, front))) return OK;
    if (await isClosed(run)) return { isClosed: true };
    if (front && (front.self || !broughtByUser(run)) && (await bringBack(run, front.self))) {
      const back = await waitForTarget(run, CU_LIMITS.frontGraceMs);
      if (back !== "away") return settle(back);
    }
    const askedAt = clock.now();
    const answer = await withCard(run, () => askToCarryOn(run), "stop" as const);
    if (!isAlive(run)) break;
    if (answer === "stop") return { stop: "stopped" };
    if (answer === "continue") {
      if (await bringBack(run, true)) await waitForTarget(run, CU_LIMITS.frontGraceMs);
      continue;
    }
    cards.dismiss();
    // A long job brings its app back by itself then, which it must not do while the user works in another.
    if (answer === "away")
      return { stop: hasUserActed(run, askedAt) ? "stopped" : "target-not-frontmost" };
  }
  return { stop: "stopped" };
}

const settle = (seen: "back" | "stop"): InFront => (seen === "back" ? OK : { stop: "stopped" });

const readFront = (run: Run): Promise<FrontApp | null> =>
  readOr(run, () => run.options.capture.frontmost());

const isTarget = (run: Run, front: FrontApp | null): boolean => front?.pid === run.target.pid;

async function waitForTarget(run: Run, ms: number): Promise<"back" | "away" | "stop"> {
  const { clock } = run.options;
  const until = clock.monotonic() + ms;
  while (clock.monotonic() < until) {
    if (!(await pause(run, CU_LIMITS.frontPollMs))) return "stop";
    if (isTarget(run, await readFront(run))) return "back";
  }
  return isAlive(run) ? "away" : "stop";
}

/** A password app or a prompt of the system. */
const isPrompt = ({ bundle, name }: FrontApp): boolean => systemApp(bundle) || systemApp(name);

/** An app that the run has opened can take long to start. It is the run's own then. */
async function hasArrived(run: Run, { bundle, name }: FrontApp): Promise<boolean> {
  const { opening: app, options } = run;
  if (!app || !(sameApp(bundle, app) || sameApp(name, app))) return false;
  const moved = await readOr(run, () => options.retarget({ app }));
  if (moved?.ok) settleIn(run, moved.target);
  return moved?.ok === true;
}

/** To bring a closed app forward would open it again. */
async function isClosed(run: Run): Promise<boolean> {
  const { capture, isRunning } = run.options;
  const { pid } = run.target;
  const windows = await readOr(run, () => capture.windows());
  if (!windows || windows.some((window) => window.pid === pid)) return false;
  // On Windows, an app ends with its last window, but can leave a process in the taskbar's corner.
  return !isRunning(pid) || (systemName() === "win32" && !broughtByUser(run));
}

/** Whether the user acted after the run's own last input. */
function broughtByUser(run: Run): boolean {
  const { clock, lastInputAt } = run.options;
  const last = lastInputAt(clock.now());
  if (last === null) return !run.inputSinceShot;
  return run.ownInputAt === null || last > run.ownInputAt + LATER_MS;
}

const hasUserActed = ({ options: { clock, lastInputAt } }: Run, since: number): boolean =>
  (lastInputAt(clock.now()) ?? 0) > since + LATER_MS;

/** `isFree`: the user asked for it, or one of Ottervale's own cards had taken the keyboard. */
async function bringBack(run: Run, isFree: boolean): Promise<boolean> {
  if (!isFree) {
    if (run.refrontsOther >= CU_LIMITS.refrontsOther) return false;
    run.refrontsOther++;
  }
  return bringForward(run, run.target.bundle);
}

/** Waits for an answer, or for the app to come back by itself. */
async function askToCarryOn(run: Run): Promise<"continue" | "stop" | "back" | "away"> {
  const { cards, clock } = run.options;
  let isOver = false;
  const back = (async () => {
    const until = clock.monotonic() + CU_LIMITS.awayWaitMs;
    while (!isOver && clock.monotonic() < until) {
      if (!(await pause(run, CU_LIMITS.frontPollMs))) return "stop";
      if (!isOver && isTarget(run, await readFront(run))) return "back";
    }
    return "away";
  })();
  const asked = cards.askPause(pauseCardText(run.target.app));
  const answer = await Promise.race([asked, back]).catch(() => "stop" as const);
  isOver = true;
  return answer;
}
