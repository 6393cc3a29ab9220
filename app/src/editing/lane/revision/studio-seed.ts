/**
 * NAME     studio-seed: what the Edit Studio opens a plan or a delivered edit from
 * PURPOSE  The files named here are the only ones that an export of the edit may read.
 * NOTES    Never sent to a page.
 */
import { basename, isAbsolute } from "node:path";
import { type EditSpec, setField, validateSpec } from "#main/jobs/edit-spec/index.ts";
import { isNumber } from "#main/shared/values.ts";
import type { Lane } from "../context.ts";
import { runsOnCard } from "../plan/batch.ts";
import { specBefore } from "../plan/changed-plan.ts";
import { type EditRun, MAX_USED, type UsedFiles } from "../run/run-record.ts";
import { ancestryOf, isDelivered, versionOf } from "./versions.ts";

const absolute = (path: string | null | undefined): string | null =>
  path && isAbsolute(path) ? path : null;
const allAbsolute = (paths: readonly string[] = []): string[] =>
  paths.filter((path) => isAbsolute(path)).slice(0, MAX_USED);
const filesOf = ({ music, cameras, broll }: UsedFiles = {}) => ({
  music: absolute(music),
  cameras: allAbsolute(cameras),
  broll: allAbsolute(broll),
});

/** Returns the seed of a plan that waits for its yes. */
export function studioSeed(lane: Lane, runId: string) {
  const run = lane.runs.get(runId);
  const isPlan = run?.state === "awaiting-approval" && !run.parent && isAbsolute(run.file ?? "");
  return isPlan ? seedOf(lane, run) : { ok: false as const, why: "no-plan" };
}

export function studioEditorSeed(lane: Lane, runId: string) {
  const run = lane.runs.get(runId);
  const { file = "", studio, importStep, asked } = run ?? {};
  const isIn = importStep === "editor" && studio && isAbsolute(file) && asked;
  if (!run || !isIn || !isDelivered(run)) return { ok: false as const, why: "not-in-editor" };
  if (run.undone) return { ok: false as const, why: "undone" };
  const seed = seedOf(lane, run);
  if (!seed.ok) return seed;
  const { delivery, finalCut, importable, outDir, companion, used, picks, wrote } = run;
  const status = delivery?.import?.status;
  return {
    ...seed,
    spec: madeSpec(lane, run, seed.spec),
    revision: versionOf(run),
    finalCutReady: Boolean(
      importable && finalCut && delivery?.verdict && (!status || status === "refused"),
    ),
    inFinalCut: status === "verified" || status === "unverified" || status === "failed",
    finalCutFailed: status === "refused",
    outDir: absolute(outDir),
    companion: absolute(companion?.file),
    used: filesOf(used),
    picks: filesOf(picks),
    wrote: allAbsolute(wrote),
  };
}

/** The Studio says what was made. Short clips that the plan named as not possible yet were not. */
function madeSpec(lane: Lane, run: EditRun, spec: EditSpec): EditSpec {
  const isLeftOut = [run, ...ancestryOf(lane, run)].some(({ plan }) =>
    plan?.blocked.some(({ kind }) => kind === "engine-clips"),
  );
  const made = isLeftOut ? setField(spec, "outputs.clips.count", 0) : spec;
  return run.captionLook ? setField(made, "captions.look", run.captionLook) : made;
}

function seedOf(lane: Lane, run: EditRun) {
  const { spec } = validateSpec(specBefore(run));
  if (!spec) return { ok: false as const, why: "no-spec" };
  const { file = "", source, editor = "finalcut", asked, finalCut, picks, used } = run;
  const positive = (size: unknown) => (isNumber(size) && size > 0 ? size : null);
  return {
    ok: true as const,
    runId: run.id,
    file,
    name: run.name ?? basename(file),
    /** How many other recordings the plan's card prices. */
    others: run.state === "awaiting-approval" ? runsOnCard(lane, run).length - 1 : 0,
    editor,
    source: {
      width: positive(source?.width),
      height: positive(source?.height),
      duration_s: positive(source?.duration_s),
      fps: typeof source?.fps === "string" ? source.fps : null,
    },
    words: asked?.words ?? "",
    spec,
    /** The choices were made in the Studio. */
    isFromStudio: run.spec !== undefined,
    song: absolute(picks?.music),
    cameras: allAbsolute(used?.cameras),
    reference: absolute(picks?.reference),
    folders: allAbsolute(picks?.broll),
    subtitles: absolute(picks?.subtitles),
    finalCut: finalCut ?? null,
    editorOnly: lane.deps.flags().pc,
  };
}
