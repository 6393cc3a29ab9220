/**
 * NAME     final-cut-edit: an edit that waits to be added to Final Cut Pro, for tests
 * NOTES    Apart from editing-lane, since the stand-in for Final Cut Pro runs only on a Mac or Linux.
 */
import { createFinalCut, type FinalCutState } from "#dev/editors/final-cut.ts";
import type { ScriptedLane } from "./editing-lane.ts";

/** Has an edit made for the library “Films”, up to the question whether to add it. */
export async function madeForFinalCut(
  folder: (...names: string[]) => string,
  { deps, started, until, writeProject, finishJob }: ScriptedLane,
  { text, ...given }: { text?: string } & Partial<FinalCutState> = {},
) {
  const { apps, state: finalCut } = createFinalCut(folder(), { emptyReads: 0, ...given });
  const found = await deps.intake({ text: "" });
  const library = folder("Movies", "Films.fcpbundle");
  Object.assign(deps, { finalCut: { apps }, intake: async () => ({ ...found, library }) });
  const runId = await started(text);
  const file = writeProject();
  finishJob(file);
  await until(runId, "waiting-for-you");
  return { runId, file, finalCut };
}
