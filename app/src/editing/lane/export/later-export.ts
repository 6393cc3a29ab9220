/**
 * NAME     later-export: exports the movie of an edit that was delivered without one
 * NOTES    The edit stays delivered, however the export ends. The tap on the export's own card is the consent.
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { isLive, transition } from "#main/editing/gates/run/lane-transition.ts";
import { createLog } from "#main/shared/log.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { timelineAnswer } from "../delivery/timeline-wait.ts";
import { isDelivered } from "../revision/versions.ts";
import type { EditRun } from "../run/run-record.ts";
import { guardOf, step } from "../run/run-steps.ts";
import { awaitMovie, offerExport, setAsideExport } from "./export.ts";
import { addGap, finish } from "./finish.ts";

const log = createLog("editing");
const EXPORT_GAP = /^(?:export-|render-)/;

/** It is in Final Cut Pro, whose steps can be taken here. */
export function canExportLater({ state, delivery, editor = "finalcut", mode }: EditRun): boolean {
  const isIn = editor === "finalcut" && delivery?.import?.status === "verified";
  return isDelivered({ state }) && isIn && !delivery.movie && !mode;
}

export function exportLater(lane: Lane, run: EditRun): void {
  const { operator, flags } = lane.deps;
  const { delivery } = run;
  const lines = linesFor(run.lang);
  if (!delivery || !operator || !flags().agentMode) {
    return tell(lane, run, lines.exportNeedsAgent);
  }
  if (operator.isBusy()) return tell(lane, run, lines.exportNotice(delivery.project ?? ""));
  if (!step(lane, run, { type: "export-later" }).ok) return;
  run.exportStep = "operator"; // also after a quit
  delivery.gaps = delivery.gaps.filter((gap) => !EXPORT_GAP.test(gap));
  offerExport(lane, run).catch((error: unknown) => {
    log.warn("a movie was not exported:", error);
    if (run.state === "delivering") finish(lane, run);
  });
}

/** The edit was delivered before. */
export const isLaterExport = ({ deliveredAt, state }: EditRun): boolean =>
  deliveredAt !== undefined && isLive(state);

/** Cut short by a quit. The edit stays delivered, and its movie may still be there. */
export function settleLaterExport(lane: Lane, run: EditRun): void {
  const delivery = (run.delivery ??= { gaps: [] });
  addGap(delivery, "render-unverified");
  for (const type of ["operate-no", "rendered", "qc-done"])
    if (transition(run.state, { type }, guardOf(run)).ok) step(lane, run, { type });
  step(lane, run, { type: "finish", gaps: delivery.gaps.length });
  awaitMovie(lane, run);
}

/** Takes its card down, or ends its steps. Returns false for an edit that was not delivered before. */
export function endLaterExport(lane: Lane, run: EditRun): boolean {
  if (!isLaterExport(run)) return false;
  timelineAnswer(lane, run.id, "click");
  const { sessionId } = run.operator ?? {};
  if (!setAsideExport(lane, run) && sessionId) lane.deps.operator?.vetoSession(sessionId);
  return true;
}
