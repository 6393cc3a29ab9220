/**
 * NAME     deliver: takes a finished edit to its editor
 * NOTES    Only Final Cut Pro takes a project by itself yet. Elsewhere it stays a file, which the user opens.
 */
import { readFile } from "node:fs/promises";
import { dirname } from "node:path";
import { isRecord } from "#main/shared/values.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { findSent, offerImport } from "./final-cut-import.ts";
import { finish } from "./finish.ts";
import { projectFacts, sequenceFacts } from "./project-facts.ts";

/** After the job has ended. */
export async function deliver(lane: Lane, run: EditRun): Promise<void> {
  if (await findSent(lane, run)) return;
  const status = await answerOf(() => lane.deps.jobs.status(run.jobId));
  const job = isRecord(status?.["job"]) ? status["job"] : {};
  const files = (Array.isArray(job["files"]) ? job["files"] : []).filter(
    (file) => typeof file === "string",
  );
  const isOurs = (file: string) => dirname(file) === run.outDir;
  const file = files.find((path) => isOurs(path) && /\.(?:fcpxml|xml)$/i.test(path));
  const text = file ? await readFile(file, "utf8").catch(() => "") : "";
  const project = projectFacts(text);
  const facts = project ?? sequenceFacts(text);
  const gaps = file ? (facts ? [] : ["project-unread"]) : ["no-project"];
  run.delivery = {
    ...(file && { file }),
    project: facts?.project ?? run.project ?? "your edit",
    gaps,
  };
  if (file && project && run.importable) {
    const gap = await offerImport(lane, run, { file, facts: project });
    if (!gap) return;
    gaps.push(gap);
  }
  if (run.state === "delivering") finish(lane, run);
}
