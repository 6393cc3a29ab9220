/**
 * NAME     hover-and-release: lets a held button go for a card, and hovers again after it
 * PURPOSE  A run never leaves the mouse button down.
 * SCOPE    withCard for every card of a run; letGo, freeButton, rehover
 */
import { attempt } from "#main/shared/errors.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { text } from "../../screen-control/said.ts";
import { raceAbort } from "../race-abort.ts";
import { audit, isAlive, readOr, type Run, type RunEnd, STOPPED } from "../run-state.ts";
import type { ActVerbs, StepRunResult } from "../types.ts";
import { runSteps } from "./run-steps.ts";

/** Works after a stop too. One release too many does no harm. */
export async function letGo(run: Run): Promise<void> {
  if (!run.pressed) return;
  run.pressed = false;
  run.pressAt = null;
  const { releaseHeld }: ActVerbs = run.options.verbs;
  // The pointer hold lets go as well, at every end of a run.
  await releaseHeld().catch(() => false);
}

/** How long a hand may go on moving after it has answered a card. */
const HAND_GRACE_MS = 1000;

/**
 * Shows a card. The user's hand on it must not stop the run, and Moxel lets the pointer go for it. Nobody could answer it
 * while the button is down.
 */
export async function withCard<T, A>(run: Run, ask: () => Promise<T>, onStop: A): Promise<T | A> {
  const { pointerHold, cards, clock } = run.options;
  await takeBack(run);
  run.hand.pause();
  run.handFreeAt = Infinity;
  await pointerHold?.pause();
  run.cardSinceHover = true;
  const answer = await raceAbort(
    Promise.resolve().then(() => ask()),
    run.signal,
    onStop,
  );
  run.handFreeAt = clock.monotonic() + HAND_GRACE_MS;
  if (!isAlive(run)) attempt(() => cards.dismiss());
  return answer;
}

/** Lets the button go where it went down, so that nothing is dropped on the way. */
async function takeBack(run: Run): Promise<void> {
  const { pressAt: from } = run;
  if (!run.pressed) return;
  if (from) {
    const back = { verb: "point_move", ...from, ...commonOf(run), held: true } as const;
    await runSteps(run, [{ ...back, __cu: { approved: true } }], { holdMs: 0, onAction: null });
  }
  await letGo(run);
  run.releaseNote = text.RUN.released;
}

const commonOf = ({ target, lastShot }: Run) =>
  ({
    pid: target.pid,
    scope: "window",
    bounds: lastShot?.displayBounds ?? null,
    delivery: "pointer",
  }) as const;

/** Lets the button go for a card. Returns the action as it is taken after a yes: the whole drag again, if it was ending one. */
export async function freeButton(run: Run, action: MappedAction): Promise<MappedAction> {
  const { pressAt: from } = run;
  const endsDrag = run.pressed && from && action.member === "left_mouse_up" ? action.point : null;
  await takeBack(run);
  if (!from || !endsDrag) return action;
  run.releaseNote = "";
  return { ...action, steps: [{ verb: "point_drag", ...endsDrag.dip, from, ...commonOf(run) }] };
}

/** Moves the pointer back to a hover that a card has ended. Returns how the run ends, or null. */
export async function rehover(run: Run, point: Point): Promise<RunEnd | null> {
  if (!run.options.members.includes("mouse_move")) return null;
  const done = await readOr<StepRunResult>(run, () =>
    runSteps(
      run,
      [
        {
          verb: "point_move",
          ...point,
          ...commonOf(run),
          held: false,
          __cu: { approved: true },
        },
      ],
      { holdMs: 0, onAction: null },
    ),
  );
  audit(run, {
    member: "mouse_move",
    verb: "point_move",
    point_dip: point,
    tier: "covered",
    why: "rehover",
    decision: "covered",
    result: done?.ok ? "ok" : "failed",
  });
  return isAlive(run) ? null : STOPPED;
}
