/**
 * NAME     finish: hands a finished edit over, and says what is left to do
 * NOTES    No editor takes the project by itself yet: it stays a file, which the user opens.
 */
import { readFile } from "node:fs/promises";
import { basename, dirname, extname } from "node:path";
import { doneCard, gapWords, linesFor } from "#main/editing/cards/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { isRecord } from "#main/shared/values.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { deliveryView } from "../run/run-view.ts";
import { projectFacts, sequenceFacts } from "./project-facts.ts";

/** After the job has ended. */
export async function deliver(lane: Lane, run: EditRun): Promise<void> {
  const status = await answerOf(() => lane.deps.jobs.status(run.jobId));
  const job = isRecord(status?.["job"]) ? status["job"] : {};
  const files = (Array.isArray(job["files"]) ? job["files"] : []).filter(
    (file) => typeof file === "string",
  );
  const isOurs = (file: string) => dirname(file) === run.outDir;
  const file = files.find((path) => isOurs(path) && /\.(?:fcpxml|xml)$/i.test(path));
  const text = file ? await readFile(file, "utf8").catch(() => "") : "";
  const facts = projectFacts(text) ?? sequenceFacts(text);
  const gaps = file ? (facts ? [] : ["project-unread"]) : ["no-project"];
  run.delivery = {
    ...(file && { file }),
    project: facts?.project ?? run.project ?? "your edit",
    gaps,
  };
  if (run.state === "delivering") finish(lane, run);
}

export function finish(lane: Lane, run: EditRun): void {
  const { delivery, editor = "finalcut", outDir = "" } = run;
  const gaps = delivery?.gaps ?? [];
  if (!step(lane, run, { type: "finish", gaps: gaps.length, unverified: 0 }).ok) return;
  run.deliveredAt = lane.deps.clock.now();
  const lines = linesFor(run.lang);
  const folder = basename(outDir);
  const open = gaps.length > 0 ? ` ${lines.gaps(gapWords(gaps, lines))}` : "";
  tell(lane, run, lines.deliveredFile(folder) + open, true);
  const label = EDITOR_LABELS[editor];
  const file = delivery?.file ? { folder, editor: label } : null;
  const card = doneCard({
    project: delivery?.project ?? run.project ?? null,
    file,
    blocked: run.cant ?? [],
    gaps,
  });
  showCard(lane, run, file ? "done-file" : "done-project", card);
  lane.deps.send({
    type: "delivered",
    runId: run.id,
    state: run.state,
    gaps: [...gaps],
    import: null,
    movie: delivery ? (deliveryView(delivery)["movie"] ?? null) : null,
  });
}

/** Only a project file that lies in the edit's own folder is ever opened. */
export async function projectFileAction(
  lane: Lane,
  runId: string,
  how: "open" | "reveal",
): Promise<{ ok: boolean; error?: string }> {
  const run = lane.runs.get(runId);
  const file = run?.delivery?.file;
  if (!run || !file || dirname(file) !== run.outDir || !/^\.(?:fcpxml|xml)$/i.test(extname(file))) {
    return { ok: false, error: "no-file" };
  }
  const ok = await (how === "open" ? lane.deps.openFile(file) : lane.deps.revealFile(file));
  record(lane, run, { type: "fact", fact: `${how}-project`, met: ok });
  if (ok && how === "open") dropCards(lane, runId, "done-file");
  return { ok };
}
