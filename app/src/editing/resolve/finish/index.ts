/**
 * NAME     finish: has DaVinci Resolve Studio finish an edit on the timeline that was just imported
 * PURPOSE  The edit's LUT, the tools that were asked for and the render run as one script, after the import card's tap.
 * SCOPE    runFinish, which never throws. It only talks to a Resolve that is open.
 */
import { readFile } from "node:fs/promises";
import { writeLut } from "#main/editing/analysis/colour/match.ts";
import { runScript } from "#main/editing/catalog/resolve/python.ts";
import { isPlainPath } from "#main/editing/operator-flows/job-file.ts";
import { systemRoot } from "#main/platform/io.ts";
import type { Runner } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import { FEATURES } from "../features/index.ts";
import { type FinishRequest, finishArgs, NO_LUT, parseFinish, type StepAnswer } from "./args.ts";
import { composeLuts, type EditLuts, installLut, isInFolder } from "./luts.ts";
import { FINISH_SCRIPT } from "./script.ts";

export { finishArgs, parseFinish } from "./args.ts";
export { composeLuts, type EditLuts, finishLuts, installLut } from "./luts.ts";
export { FINISH_SCRIPT } from "./script.ts";

/** The render is only started, but Resolve's tools can take minutes. */
export const FINISH_MS = 10 * 60_000;
const MAX_ARGS = 16 * 1024;
const MAX_OUTPUT = 256 * 1024;
const JOINED = "ottervale-grade-and-look";
const NO_COMPOSE = {
  why: "no-compose",
  line: "the film look could not be joined to the grade; its LUT is in the edit's folder",
} as const;

const log = createLog("resolve");

export type FeatureOutcome =
  | { status: "done"; n?: number }
  /** Resolve said no. */
  | { status: "failed"; why: string }
  /** It may not run here. `line`: the card's words for it. */
  | { status: "skipped"; why: string; line?: string };
export interface FinishResult {
  /** The script ran and reached Resolve. */
  ran: boolean;
  why: string | null;
  outcome: Record<string, FeatureOutcome>;
  /** The LUT that was used. */
  lut?: string;
  /** A render was started. */
  render: boolean;
}

export interface FinishDeps {
  run: Runner | null;
  /** A Python to prefer. */
  python?: string | null;
  home?: string | null;
  /** Where the system's folders are. */
  root?: string;
}

export async function runFinish(
  request: FinishRequest & { luts?: EditLuts },
  deps: FinishDeps,
): Promise<FinishResult> {
  const { catalog, dir, luts = {}, signal } = request;
  const { run, root = systemRoot() } = deps;
  const wanted = request.features.filter((feature) => FEATURES.has(feature));
  const outcome: Record<string, FeatureOutcome> = {};
  const open = () => wanted.filter((feature) => !outcome[feature]);
  const stop = (why: string): FinishResult => {
    for (const feature of open()) outcome[feature] = { status: "skipped", why };
    return { ran: false, why, outcome, render: false };
  };
  if (!run) return stop("unavailable");
  if (!isPlainPath(dir)) return stop("bad-folder");

  const its = (feature: "grade" | "look") =>
    wanted.includes(feature) && isInFolder(luts[feature], dir) ? luts[feature] : undefined;
  const [grade, look] = [its("grade"), its("look")];
  const joined = grade && look ? await joinLuts(dir, grade, look) : null;
  const lut = joined ?? grade ?? look;
  if (grade && look && !joined) outcome["look"] = { status: "skipped", ...NO_COMPOSE };
  for (const [feature, file] of [
    ["grade", grade],
    ["look", look],
  ] as const) {
    if (lut && !file && wanted.includes(feature))
      outcome[feature] = { status: "skipped", ...NO_LUT };
  }

  const made = finishArgs({ ...request, features: open(), lut: lut ?? null });
  if (!made.ok) return stop(made.why);
  const { args, runs, skipped } = made;
  for (const { feature, why, line } of skipped) outcome[feature] = { status: "skipped", why, line };
  const used = lut ? { lut } : {};
  if (args.steps.length === 0)
    return { ran: false, why: "nothing", outcome, ...used, render: false };

  const appPath = isRecord(catalog) && isRecord(catalog["app"]) ? catalog["app"]["path"] : null;
  if (typeof appPath !== "string" || !appPath) return stop("unavailable");
  for (const step of args.steps) {
    if ("path" in step) step.path = (await installLut(step.path, root)) ?? step.path;
  }
  const text = JSON.stringify(args);
  if (Buffer.byteLength(text) > MAX_ARGS) return stop("too-long");
  const limits = { timeout: FINISH_MS, maxBuffer: MAX_OUTPUT, ...(signal && { signal }) };
  const ended = await runScript(FINISH_SCRIPT, [text], limits, { ...deps, run, root, appPath });
  if (!ended.ok) return stop(ended.why === "failed" ? "run-failed" : ended.why);
  const answer = parseFinish(ended.stdout);
  if (!answer) return stop("unreadable");
  if (!answer.connected || answer.why) return stop(answer.why ?? "not-connected");
  for (const feature of runs) {
    const step = FEATURES.get(feature)?.lut ? "lut" : feature;
    outcome[feature] = outcomeOf(answer.steps.find((one) => one.feature === step));
  }
  return { ran: true, why: null, outcome, ...used, render: outcome["render"]?.status === "done" };
}

function outcomeOf(step: StepAnswer | undefined): FeatureOutcome {
  if (!step) return { status: "failed", why: "not-run" };
  if (!step.ok) return { status: "failed", why: step.why ?? "refused" };
  return { status: "done", ...(step.n !== undefined && { n: step.n }) };
}

/** Returns null where the two can't be one table, or it can't be written. */
async function joinLuts(dir: string, grade: string, look: string): Promise<string | null> {
  try {
    const texts = await Promise.all([readFile(grade, "utf8"), readFile(look, "utf8")]);
    return writeLut(dir, composeLuts(...texts), {}, JOINED);
  } catch (error) {
    log.warn("the grade and the look were not joined:", error);
    return null;
  }
}
