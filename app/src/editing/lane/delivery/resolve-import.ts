/**
 * NAME     resolve-import: what DaVinci Resolve is asked to take in, and to do by itself after
 * PURPOSE  The plan card and the import's own card promise only what this Resolve can do.
 * SCOPE    planResolve for the plan; refusedByResolve, resolveArgs, untilResolveOpen and resolveLuts for the delivery
 */
import { readdir, stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { editorCard, linesFor } from "#main/editing/cards/index.ts";
import type { EditorCatalog } from "#main/editing/catalog/record/index.ts";
import { OWNER_RULING } from "#main/editing/catalog/resolve/places.ts";
import { planDelivery } from "#main/editing/resolve/delivery.ts";
import { finishLine, planFinish } from "#main/editing/resolve/features/index.ts";
import { type EditLuts, finishLuts } from "#main/editing/resolve/finish/luts.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import type { NotDone, VideoOptions } from "#main/jobs/video-options/types.ts";
import type { Lane } from "../context.ts";
import type { StepArgs } from "../operator.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { type TimelineEnd, waitFor } from "./timeline-wait.ts";

const MAX_LUTS = 200;
/** Resolve isn't in front with a project, so its menus can't be read. */
const NOT_OPEN: ReadonlySet<unknown> = new Set([
  "resolve-not-running",
  "no-project-open",
  "command-unverified",
]);

/** For a Resolve that can't be read now: what it does depends on its edition. */
const UNREAD = { editor: "resolve", installed: true, features: { owner_ruling: OWNER_RULING } };

/** What Resolve finishes by itself, and the asks that it can't. */
export async function planResolve(
  lane: Lane,
  {
    options,
    words,
    notDone,
  }: { options: VideoOptions; words: string; notDone: readonly NotDone[] },
): Promise<{
  finish: NonNullable<EditRun["resolveFinish"]>;
  /** With what it can't do. */
  asked: string[];
  blocked: NotDone[];
}> {
  const plan = planFinish({ options: withoutLostColour(options, notDone), words });
  const catalog = await catalogNow(lane);
  const isRead = catalog && (catalog.installed || catalog.why !== "lookup-failed");
  const { line, blocked } = finishLine(plan, isRead ? catalog : UNREAD);
  const left = blocked.map(({ kind }) => kind);
  const features = plan.features.filter((feature) => !left.includes(`resolve-${feature}`));
  return { finish: { features, line }, asked: plan.features, blocked };
}

/** Resolve can't apply a LUT, or match a video, that could not be read. */
function withoutLostColour(options: VideoOptions, notDone: readonly NotDone[]): VideoOptions {
  const lost = new Set(notDone.map(({ kind }) => kind));
  const { grade, reference, ...rest } = options;
  const isGradeLost =
    (grade === "lut" && lost.has("colour")) || (grade === "reference" && lost.has("reference"));
  return {
    ...rest,
    ...(grade && !isGradeLost && { grade }),
    ...(reference && !lost.has("reference") && { reference }),
  };
}

/** Null where it can't be read. */
export const catalogNow = async ({ deps }: Lane): Promise<EditorCatalog | null> =>
  (await deps.resolveCatalog?.().catch(() => null)) ?? null;

/** Returns why the edit can't go in, or null. A Resolve that can't be read now may still take it. */
export async function refusedByResolve(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
): Promise<{ why: string; line: string } | null> {
  const catalog = await catalogNow(lane);
  if (!catalog) return null;
  const stem = (file = "") => file.slice(0, file.length - extname(file).length);
  const { import: earlier, format = null } = lane.runs.get(run.parent ?? "")?.delivery ?? {};
  const plan = planDelivery({
    catalog,
    dir: run.outDir,
    // The folder keeps the files of earlier versions.
    files: (run.wrote ?? []).filter((file) => stem(file) === stem(delivery.file)),
    timeline: delivery.project,
    companion: Boolean(run.companion),
    agent: lane.deps.flags().agentMode,
    previous: earlier?.why === "no-sound" ? { status: "failed", why: earlier.why, format } : null,
  });
  if (!plan.ok) return plan.why === "unchecked" ? null : plan;
  Object.assign(delivery, { file: plan.file, format: plan.format });
  return null;
}

export function resolveArgs({ resolveFinish }: EditRun, { file, project }: Delivery): StepArgs {
  const { features = [] } = resolveFinish ?? {};
  return {
    file,
    timeline: project,
    // eslint-disable-next-line unicorn/no-thenable -- a list, as the recipe names it
    then: features.filter((name) => name !== "render"),
    ...(features.includes("render") && { render: "auto" }),
  };
}

/** The steps are offered once the user's project is in front. */
export function untilResolveOpen(
  lane: Lane,
  run: EditRun,
  need: { recipe: string; args: StepArgs },
): Promise<TimelineEnd> {
  const label = EDITOR_LABELS.resolve;
  return waitFor(lane, run, {
    need: { ...need, bundleId: undefined },
    closed: NOT_OPEN,
    card: editorCard({ label, project: run.delivery?.project ?? null }),
    line: linesFor(run.lang).editorAsk(label),
  });
}

/** The edit's own LUTs, in its folder. */
export async function resolveLuts(run: EditRun, files: readonly string[]): Promise<EditLuts> {
  const { outDir: dir = "", resolveFinish, approval } = run;
  const isColoured = resolveFinish?.features.some((one) => one === "grade" || one === "look");
  if (!isColoured) return {};
  return finishLuts({
    files,
    entries: await folderEntries(dir),
    dir,
    since: approval?.at ?? null,
  });
}

export async function folderEntries(dir: string): Promise<{ name: string; mtimeMs: number }[]> {
  const names = await readdir(dir).catch(() => []);
  const luts = names.filter((name) => /\.cube$/i.test(name)).slice(0, MAX_LUTS);
  const entries = await Promise.all(
    luts.map(async (name) => {
      const found = await stat(join(dir, name)).catch(() => null);
      return found?.isFile() ? { name, mtimeMs: found.mtimeMs } : null;
    }),
  );
  return entries.filter((entry) => entry !== null);
}
