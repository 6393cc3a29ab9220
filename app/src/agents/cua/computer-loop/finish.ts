/**
 * NAME     finish: ends a screen-control run
 * PURPOSE  A held button is let go before anything that may wait, and every run ends once, in one order.
 * SCOPE    finish
 */
import { attempt } from "#main/shared/errors.ts";
import { LIMIT_REASONS } from "#main/shared/gates/run-ends.ts";
import { OPEN_NOT_INSTALLED } from "#main/platform/contract.ts";
import { RUN_LIMIT } from "../screen-control/computer-cards.ts";
import { TARGET_UNSEEN } from "../screen-checks/shot-windows.ts";
import { letGo } from "./acting/hover-and-release.ts";
import { audit, type Run, type RunEnd } from "./run-state.ts";
import type { ComputerRunResult } from "./types.ts";

export async function finish(run: Run, ending: RunEnd): Promise<ComputerRunResult> {
  if (run.ended) return run.ended;
  const { segment, pointerHold, cards, onAction } = run.options;
  const { outcome, summary, refusal } = toldEnding(run, ending);
  let { reason } = ending;

  await letGo(run);
  // Only the job's runner ends the job: one that is cut off between two segments can be offered again.
  attempt(() => segment?.save());
  if (outcome !== "succeeded") attempt(() => cards.dismiss());

  const wasTaken = run.hand.took() || pointerHold?.tookByUser() === true;
  if (outcome === "aborted" && wasTaken) reason = "user-input";
  // Gliding the pointer away from a hand that has just taken it would be a fight.
  await pointerHold?.release({ restore: !wasTaken }).catch(() => {});
  run.hand.end();

  const { images, actions, turns, modelCalls } = run.stats;
  audit(run, { type: "end", outcome, reason, images, actions, turns });
  const ok = outcome === "succeeded";
  attempt(() => void onAction({ phase: "end", ok }).catch(() => {}));
  run.ended = {
    ok,
    outcome,
    ...(reason && { reason }),
    ...(summary && { summary }),
    actions,
    images,
    turns,
    modelCalls,
    ...(run.switchTo && { switchTo: run.switchTo }),
    ...(segment && { misses: run.misses }),
    ...(run.movedByOpen && { target: { ...run.target } }),
    ...(refusal && outcome === "failed" && { refusal }),
  };
  return run.ended;
}

/** Some endings are told by a line of their own, which the refusal names. */
function toldEnding(run: Run, ending: RunEnd): RunEnd {
  const { reason = "", refusal } = ending;
  const { app } = run.target;
  if (reason === TARGET_UNSEEN) return { outcome: "failed", refusal: { told: reason, app } };
  if (reason === OPEN_NOT_INSTALLED)
    return { outcome: "failed", refusal: { told: reason, app: run.notInstalled || app } };
  if (!run.options.segment && LIMIT_REASONS.has(reason) && !refusal)
    return { ...ending, outcome: "failed", refusal: { told: RUN_LIMIT, app } };
  return ending;
}
