/**
 * NAME     after-import: what follows once Final Cut has an edit, or was not given it
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { record } from "../run/run-steps.ts";
import { offerExport } from "../export/export.ts";
import { runNativeRecipes } from "./final-cut-own.ts";
import { addGap, finish } from "../export/finish.ts";

export async function afterImport(lane: Lane, run: EditRun): Promise<void> {
  const { delivery, importStep, exportStep, native = [] } = run;
  if (!delivery || run.state !== "delivering") return;
  const status = delivery.import?.status;
  const isIn = status === "verified";
  if (isIn && lane.deps.flags().ownStepsOff) holdNative(delivery, native);
  else if (isIn) await runNativeRecipes(lane, run, delivery);
  if (run.state !== "delivering") return;
  // An edit that stays in the app's own editor has its movie made there.
  const wantsMovie = importStep !== "editor" && exportStep === "operator";
  if (isIn && importStep !== "editor" && exportStep === "hand") addGap(delivery, "export-yours");
  if (!wantsMovie || status === "declined") return finish(lane, run);
  if (!isIn) {
    addGap(delivery, "export-skipped");
    return finish(lane, run);
  }
  if (!lane.deps.flags().agentMode) {
    delivery.export = { status: "blocked", why: "agent-mode" };
    addGap(delivery, "export-agent-mode");
    record(lane, run, { type: "session", outcome: "blocked", why: "agent-mode" });
    tell(lane, run, linesFor(run.lang).exportNeedsAgent, true);
    return finish(lane, run);
  }
  if (!lane.deps.operator || lane.deps.operator.isBusy()) {
    delivery.export = { status: "blocked", why: "busy" };
    addGap(delivery, "export-busy");
    return finish(lane, run);
  }
  return offerExport(lane, run);
}

/** This version runs none of Final Cut's own features. An edit of an earlier one may still ask for them. */
function holdNative(delivery: NonNullable<EditRun["delivery"]>, recipes: readonly string[]): void {
  const ended = (delivery.native ??= []);
  for (const recipe of recipes) {
    if (ended.some((feature) => feature.recipe === recipe)) continue;
    ended.push({ recipe, status: "blocked", why: "not-in-version" });
    addGap(delivery, "native-blocked");
  }
}
