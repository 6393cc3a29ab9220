/**
 * NAME     acting: carries out a rated action and answers the model
 * PURPOSE  One action is one run of the plan runner, with its row on the tape, its line in the log and its audit record.
 * SCOPE    actOn
 */
import { attempt } from "#main/shared/errors.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { ActInfo } from "../../progress/act-layer.ts";
import { text } from "../../screen-control/said.ts";
import type { Rated } from "../rating/index.ts";
import { actsOnFocus, pointsOf, type StepReads } from "../rating/step-reads.ts";
import { errorResult, okResult, type ToolAnswer, type ToolCall } from "../results.ts";
import { audit, isAlive, type Run, type RunEnd, STOPPED, watchHand } from "../run-state.ts";
import { raceAbort } from "../race-abort.ts";
import { CU_LIMITS } from "../limits.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { checkTyping, keepBooks } from "./after-success.ts";
import { watchCopy } from "./copying.ts";
import { answerFailure } from "./failures.ts";
import { postedFor, settleReturns } from "./guard-verbs.ts";
import { letGo, rehover } from "./hover-and-release.ts";
import { postedSteps } from "./posted-steps.ts";
import { runSteps } from "./run-steps.ts";

interface Step {
  action: MappedAction;
  reads: StepReads;
  rated: Rated;
  /** The user said yes to it on a card. */
  wasAsked: boolean;
}

export async function actOn(run: Run, call: ToolCall, step: Step): Promise<ToolAnswer> {
  const { action, reads, rated } = step;
  const { onStep, onAction } = run.options;
  const ready = await readyHand(run, action);
  if (ready) return { end: ready };

  const isLasting = step.wasAsked || ["asked-once", "job-permit"].includes(rated.decision.why);
  const pressed = isLasting && reads.axHit?.label ? ` “${reads.axHit.label}”` : "";
  const line = `${action.label}${pressed}`;
  if (isLasting) {
    run.record.begin(line);
    saveJob(run);
  }

  const row = run.stats.actions + run.stats.opens;
  onStep(row, "running", action.label);
  const show = async (info: ActInfo) => {
    // The run tells its end itself, so that the character glides between steps instead of going home.
    if (info.phase === "end") return null;
    const shown = onAction({ ...info, bounds: reads.standOn });
    return raceAbort(shown, run.signal, null);
  };
  const noteCopy = await watchCopy(run, action, reads);
  const done = await runSteps(
    run,
    postedSteps(run, action, reads).map((one) => ({ ...one, __cu: { approved: true } })),
    {
      holdMs: CU_LIMITS.actionHoldMs,
      onAction: show,
      inner: (verbs) => postedFor(run, verbs, action),
      outer: (verbs) => settleReturns(run, verbs, action),
    },
  );

  if (!done.ok) return failed(run, call, { ...step, row, results: done.results });
  await keepBooks(run, { action, reads, ...rated });
  await noteCopy();
  onStep(row, "done", action.label);
  audit(run, { ...rated.rec, decision: step.wasAsked ? "confirmed" : "covered", result: "ok" });
  run.record.end(line, "done", { isAllowed: isLasting });
  if (isLasting) saveJob(run);
  const typing =
    action.member === "type" ? await checkTyping(run, action.text ?? "") : { note: "" };
  if ("end" in typing) return typing;

  const { role, label, bounds } = reads.axHit ?? {};
  const display = run.lastShot?.displayBounds;
  const notes = [
    action.note ?? "",
    text.clickedNote(action.member, { role, label, bounds }, display),
    typing.note,
    run.releaseNote,
  ];
  run.releaseNote = "";
  return okResult(call, text.done(notes.filter(Boolean)));
}

/** A job that a crash cuts off must know that it has sent or deleted something, or it would do so again. */
function saveJob({ options: { segment } }: Run): void {
  attempt(() => segment?.save());
}

/** Sees to it that the user can take the computer back during the step. Returns how the run ends, or null. */
async function readyHand(run: Run, action: MappedAction): Promise<RunEnd | null> {
  const { hid, pointerHold } = run.options;
  const movesPointer = hid && !actsOnFocus(action) && pointsOf(action).at !== null;
  if (movesPointer && !pointerHold?.held()) {
    if (!run.hand.handOver()) return { outcome: "aborted", reason: "user-input" };
    run.handFreeAt = Infinity;
    if ((await pointerHold?.take()) !== true) {
      if (!isAlive(run)) return STOPPED;
      return pointerHold?.tookByUser()
        ? { outcome: "aborted", reason: "user-input" }
        : { outcome: "failed", reason: "pointer-unavailable" };
    }
  } else if (!pointerHold?.held()) watchHand(run);
  if (run.hoverDip && run.cardSinceHover) {
    run.cardSinceHover = false;
    return rehover(run, run.hoverDip);
  }
  return isAlive(run) ? null : STOPPED;
}

async function failed(
  run: Run,
  call: ToolCall,
  failure: Step & { row: number; results: Parameters<typeof answerFailure>[0]["results"] },
): Promise<ToolAnswer> {
  const { action, rated, row, results } = failure;
  const { pointerHold, hid } = run.options;
  const last = results.at(-1);
  const reason = last?.reason ?? "";
  if (action.member === "left_mouse_down") {
    // The press may have come through all the same.
    run.pressed = true;
    await letGo(run);
    run.releaseNote = text.RUN.released;
  }
  run.options.onStep(row, "vetoed", action.label);
  const { owner, layer, w, h } = last?.surface ?? {};
  audit(run, {
    ...rated.rec,
    decision: "run",
    result: cutText(reason, 40) || "failed",
    surface_owner: owner,
    surface_layer: layer,
    surface_w: w,
    surface_h: h,
  });
  run.record.end(action.label, "failed");
  if (hid && reason === "user-moved") {
    pointerHold?.userInput();
    return { end: STOPPED };
  }
  const answer = answerFailure({ action, results, isStopped: !isAlive(run) });
  return "end" in answer ? answer : errorResult(call, answer.line);
}
