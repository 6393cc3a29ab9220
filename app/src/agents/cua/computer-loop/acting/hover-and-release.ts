/**
 * NAME     hover-and-release: lets a held button go, and hovers again after a card
 * PURPOSE  A run never leaves the mouse button down.
 * SCOPE    letGo, freeButton, rehover
 */
import type { Point } from "#page/lib/common/geometry.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { text } from "../../screen-control/said.ts";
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

/**
 * Lets the button go for a card, which nobody could answer while it is down. A drag that was about to end goes back to
 * where it began. Returns the action as it is taken after a yes: for that drag, the whole of it again.
 */
export async function freeButton(run: Run, action: MappedAction): Promise<MappedAction> {
  const { pressAt: from, target } = run;
  if (!run.pressed) return action;
  const endsDrag = from !== null && action.member === "left_mouse_up" && action.point;
  const common = {
    pid: target.pid,
    scope: "window",
    bounds: run.lastShot?.displayBounds ?? null,
    delivery: "pointer",
  } as const;
  if (endsDrag)
    await runSteps(
      run,
      [{ verb: "point_move", ...from, ...common, held: true, __cu: { approved: true } }],
      { holdMs: 0, onAction: null },
    );
  await letGo(run);
  run.releaseNote = endsDrag ? "" : text.RUN.released;
  return endsDrag
    ? { ...action, steps: [{ verb: "point_drag", ...endsDrag.dip, from, ...common }] }
    : action;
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
          held: false,
          pid: run.target.pid,
          scope: "window",
          bounds: run.lastShot?.displayBounds ?? null,
          delivery: "pointer",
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
