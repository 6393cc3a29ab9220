/**
 * NAME     premiere-open: waits until Premiere Pro shows what an edit's next steps work on
 * PURPOSE  Its steps act on whatever is open. They are offered only for the edit's own sequence.
 */
import { editorCard, linesFor, sequenceCard } from "#main/editing/cards/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import type { Lane } from "../context.ts";
import type { StepArgs } from "../operator.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { type OpenAsk, type TimelineEnd, waitFor } from "./timeline-wait.ts";

const NOT_IN_FRONT = ["not-frontmost", "premiere-not-running"];
const NO_PROJECT: ReadonlySet<unknown> = new Set([...NOT_IN_FRONT, "import-disabled"]);
const NO_SEQUENCE: ReadonlySet<unknown> = new Set([
  ...NOT_IN_FRONT,
  "project-not-open",
  "export-disabled",
]);
export const PREMIERE_EXPORT = "premiere.export-media";

/** Before an import: the user's project is open, and in front. */
export function untilProjectOpen(
  lane: Lane,
  run: EditRun,
  need: { recipe: string; args: StepArgs },
  {
    project = run.delivery?.project ?? null,
    ...ask
  }: { project?: string | null } & Partial<Pick<OpenAsk, "line" | "during">> = {},
): Promise<TimelineEnd> {
  const label = EDITOR_LABELS.premiere;
  return waitFor(lane, run, {
    need: { ...need, bundleId: undefined },
    closed: NO_PROJECT,
    card: editorCard({ label, project }),
    line: linesFor(run.lang).editorAsk(label),
    ...ask,
  });
}

/**
 * Before any step on the imported sequence. The export tells whether it is open: a command for clips can also
 * be off because none is selected.
 */
export function untilSequenceOpen(
  lane: Lane,
  run: EditRun,
  { file, project = "" }: Delivery,
): Promise<TimelineEnd> {
  const args = { jobDir: run.outDir, project: file, sequence: project };
  return waitFor(lane, run, {
    need: { recipe: PREMIERE_EXPORT, args, bundleId: undefined },
    closed: NO_SEQUENCE,
    card: sequenceCard({ project }),
    line: linesFor(run.lang).sequenceAsk(project),
  });
}
