/**
 * NAME     request: from the user's words to a priced plan on a card
 * PURPOSE  Nothing is spent before the yes.
 * SCOPE    enter for words from outside; request for a new edit
 */
import { isAbsolute } from "node:path";
import { cleanName, linesFor } from "#main/editing/cards/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { asksForSeveral } from "#main/editing/intake/several-ask.ts";
import { attempt } from "#main/shared/errors.ts";
import { showReading } from "../cards/activity.ts";
import type { Lane } from "../context.ts";
import { setAsideExport } from "../export/export.ts";
import type { EditRun } from "../run/run-record.ts";
import { end, newRun, step } from "../run/run-steps.ts";
import { command } from "../spoken-turns/run-words.ts";
import { enterStory } from "../story/entry.ts";
import { waitsForYes } from "./approval.ts";
import { planSeveral } from "./batch.ts";
import { planAgain, planBefore } from "./changed-plan.ts";
import { type EditRequest, type Entered, makePlan } from "./plan.ts";
import { showPlan } from "./show-plan.ts";
import { takeRecording } from "./take-recording.ts";

export async function enter(lane: Lane, request: EditRequest): Promise<Entered> {
  if (lane.deps.flags().parked) {
    return { ok: false, why: "parked", line: linesFor(request.language).parked };
  }
  if (request.entry === "voice" && (await command(lane, request.text, request.language)).handled) {
    return { ok: false, why: "run-word", line: "" };
  }
  const mode = attempt(() => lane.deps.storyAsk(request.text, { app: request.app ?? null }));
  if (!mode) return requestEdit(lane, request);
  const entered = await enterStory(lane, mode, request);
  if (!("edit" in entered)) return entered;
  return planRequest(lane, entered.edit, { ...request, file: entered.file });
}

export async function requestEdit(lane: Lane, request: EditRequest): Promise<Entered> {
  const { entry, language } = request;
  if (!lane.deps.flags().enabled) {
    return { ok: false, why: "off", line: linesFor(language).off };
  }
  const before = planBefore(lane, request);
  const waiting = before ? null : waitsForYes(lane, entry, language);
  if (waiting) return waiting;
  for (const earlier of lane.runs.values()) setAsideExport(lane, earlier);
  if (before) return planAgain(lane, before, request);
  const run = newRun(lane, entry, language);
  step(lane, run, { type: "request" });
  const isSeveral = !request.file && !request.spec && asksForSeveral(request.text);
  return (isSeveral ? planSeveral : planRequest)(lane, run, request);
}

async function planRequest(lane: Lane, run: EditRun, request: EditRequest): Promise<Entered> {
  const ended = (line: string): Entered => ({ ok: false, why: run.reason ?? "stopped", line });
  const refusal = await intakeOf(lane, run, request);
  if (refusal !== null) return ended(refusal);
  // The account may have changed while the user chose.
  if (!isLive(run.state)) return ended("");
  const problem = await makePlan(lane, run, request);
  if (problem !== null) return ended(problem);
  if (!isLive(run.state)) return ended("");
  return { ok: true, runId: run.id, line: showPlan(lane, run) };
}

/** Returns null to go on, or the line that the run ended with. */
export async function intakeOf(
  lane: Lane,
  run: EditRun,
  { text, scene, file }: EditRequest,
): Promise<string | null> {
  const lines = linesFor(run.lang);
  const found = await lane.deps
    .intake({
      text,
      scene: scene ?? null,
      ...(file && isAbsolute(file) && { file }),
      onReading: showReading(lane, run),
    })
    .catch((): null => null);
  if (!isLive(run.state)) return null;
  if (!found?.ok) {
    if (found?.why === "cancelled") return end(lane, run, "stop", "cancelled", lines.cancelled);
    if (found?.why === "moved-on") return end(lane, run, "stop", "moved-on");
    const line = cleanName(found?.line, 200) || lines.blocked("I couldn't find the recording.");
    return end(lane, run, "block", "no-recording", line);
  }
  takeRecording(lane, run, found, scene);
  return null;
}
