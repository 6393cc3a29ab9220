/**
 * NAME     args: what the finish script is asked to do, and what it answered
 * SCOPE    finishArgs and parseFinish. Both are pure.
 */
import { isPlainPath } from "#main/editing/operator-flows/job-file.ts";
import { isCount, isRecord, parseRecord } from "#main/shared/values.ts";
import { FEATURES, featureStatus, ORDER } from "../features/index.ts";
import { timelineName } from "../names.ts";
import { isInFolder } from "./luts.ts";

const VOICE_ISOLATION_AMOUNT = 50;
const MAX_STEPS = 16;
const CODE = /^[a-z][a-z-]{0,31}$/;
export const NO_LUT = { why: "no-lut", line: "its LUT was not in the edit's folder" } as const;

export type FinishStep =
  | { do: "lut"; path: string; by: "graph" | "item" }
  | { do: "render"; dir: string; name: string }
  | { do: string; amount?: number; voices?: readonly string[] };
export interface Skipped {
  feature: string;
  why: string;
  line: string;
}
export interface FinishRequest {
  /** Resolve's catalog, as read now. */
  catalog: unknown;
  timeline: string;
  /** The edit's folder. */
  dir: string;
  features: readonly string[];
  /** The recordings that hold the voice. Without any, every track counts as one of them. */
  voices?: readonly string[];
  /** Of the movie, without its extension. The timeline's, if absent. */
  name?: string;
  /** Ends the script. A render that it has started goes on in Resolve. */
  signal?: AbortSignal;
}

export function finishArgs(request: FinishRequest & { lut?: string | null }):
  | {
      ok: true;
      args: { timeline: string; steps: FinishStep[] };
      runs: string[];
      skipped: Skipped[];
    }
  | { ok: false; why: "bad-timeline" | "bad-folder" } {
  const { catalog, dir, features, lut, voices = [] } = request;
  const timeline = timelineName(request.timeline);
  if (timeline === null) return { ok: false, why: "bad-timeline" };
  if (!isPlainPath(dir)) return { ok: false, why: "bad-folder" };
  const steps: FinishStep[] = [];
  const runs: string[] = [];
  const skipped: Skipped[] = [];
  for (const feature of ORDER.filter((one) => features.includes(one))) {
    const status = featureStatus(catalog, feature);
    if (!status.ok) {
      skipped.push({ feature, why: status.why, line: status.line });
      continue;
    }
    if (status.via === "recipe") continue; // the Operator's own steps do it
    if (FEATURES.get(feature)?.lut) {
      if (!isInFolder(lut, dir) || !/\.cube$/i.test(lut)) {
        skipped.push({ feature, ...NO_LUT });
        continue;
      }
      if (!steps.some((step) => step.do === "lut")) {
        steps.push({ do: "lut", path: lut, by: status.by ?? "item" });
      }
    } else if (feature === "render") {
      steps.push({ do: "render", dir, name: timelineName(request.name) ?? timeline });
    } else if (feature === "voice-isolation") {
      steps.push({ do: feature, amount: VOICE_ISOLATION_AMOUNT, voices });
    } else steps.push({ do: feature });
    runs.push(feature);
  }
  return { ok: true, args: { timeline, steps }, runs, skipped };
}

export interface StepAnswer {
  feature: string;
  ok: boolean;
  why?: string;
  n?: number;
}
export interface FinishAnswer {
  connected: boolean;
  why?: string;
  steps: StepAnswer[];
}

const isCode = (value: unknown): value is string => typeof value === "string" && CODE.test(value);

/** The script's answer is the last line that it printed. */
export function parseFinish(stdout: string): FinishAnswer | null {
  const { connected, why, steps } = parseRecord(stdout.trim().split("\n").at(-1) ?? "") ?? {};
  if (typeof connected !== "boolean") return null;
  const read = (Array.isArray(steps) ? steps : []).slice(0, MAX_STEPS).flatMap((step) => {
    const { feature, ok, why: reason, n } = isRecord(step) ? step : {};
    if (!isCode(feature)) return [];
    const count = isCount(n) ? { n } : {};
    if (ok === true) return [{ feature, ok, ...count }];
    return [{ feature, ok: false, ...(isCode(reason) && { why: reason }), ...count }];
  });
  return { connected, ...(isCode(why) && { why }), steps: read };
}
