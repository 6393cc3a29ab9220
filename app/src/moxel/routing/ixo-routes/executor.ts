/**
 * NAME     executor: asks whether a task needs screen control or only accessibility
 * PURPOSE  An accessibility plan is faster and cheaper, but cannot work on a canvas.
 * SCOPE    decideComputerUseLane and cuAxSummary, for the computer-use agent
 */
import { sanitizeAxLabel, sanitizeAxRole } from "#main/moxel/grounding/ax-ground/label-hygiene.ts";
import { choice, pickConfident, sanitizeDecisionText } from "#main/providers/ixo/index.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { asksRoutingLanes, askWithin, type DecisionOptions } from "./ask.ts";
import { CU_LANE_CRITERIA, CU_LANE_INSTRUCTIONS } from "./questions.ts";

const CU_LANES = ["ax", "computer"] as const;
const IXO_CU_TIMEOUT_MS = 800;
const IXO_CU_FLOOR = 0.8;
const CU_SUMMARY_LINE_MAX = 120;
const CU_SUMMARY_LABELS = 30;

interface Counts {
  controls?: number;
  labelled?: number;
  labels?: string[];
}
export type AccessibilitySummary =
  | { lines: string[] }
  | (Counts & { canvas?: boolean; web?: boolean })
  | "unavailable";

export async function decideComputerUseLane(
  input: { task: string; app?: string | null; axSummary?: unknown },
  options: DecisionOptions,
): Promise<(typeof CU_LANES)[number] | null> {
  const task = sanitizeDecisionText(input.task);
  if (!task || !asksRoutingLanes(options)) return null;
  const app = sanitizeAxLabel(input.app) || null;
  const state = { task, app, accessibility: cuAxSummary(input.axSummary) };
  const questions = { lane: choice(CU_LANE_INSTRUCTIONS, CU_LANE_CRITERIA) };
  const answers = await askWithin({ state, questions }, IXO_CU_TIMEOUT_MS, options);
  const picked = pickConfident(answers, "lane", IXO_CU_FLOOR);
  return CU_LANES.find((lane) => lane === picked) ?? null;
}

/** Takes text, an accessibility read, or a record of counts. Labels that address the model are withheld. */
export function cuAxSummary(summary: unknown): AccessibilitySummary {
  if (typeof summary === "string") {
    const lines = summary
      .split(/\r?\n/)
      .map((line) => sanitizeAxLabel(line, CU_SUMMARY_LINE_MAX))
      .filter(Boolean);
    return lines.length ? { lines: lines.slice(0, CU_SUMMARY_LABELS) } : "unavailable";
  }
  if (!isRecord(summary)) return "unavailable";
  const { targets, canvas, web } = summary;
  const { labels, ...counts } = Array.isArray(targets)
    ? countTargets(targets.filter(isRecord))
    : readCounts(summary);
  const record = {
    ...counts,
    ...(labels?.length ? { labels: labels.slice(0, CU_SUMMARY_LABELS) } : {}),
    ...(typeof canvas === "boolean" && { canvas }),
    ...(typeof web === "boolean" && { web }),
  };
  return Object.keys(record).length ? record : "unavailable";
}

function countTargets(targets: readonly UnknownRecord[]): Counts {
  const labels = targets.flatMap(({ role, label }) => {
    const name = sanitizeAxLabel(label);
    return name ? `${sanitizeAxRole(role)} ${name}`.trim() : [];
  });
  return { controls: targets.length, labelled: labels.length, labels };
}

function readCounts({ controls, labelled, labels }: UnknownRecord): Counts {
  const isCount = (value: unknown): value is number =>
    typeof value === "number" && Number.isFinite(value) && value >= 0;
  return {
    ...(isCount(controls) && { controls: Math.round(controls) }),
    ...(isCount(labelled) && { labelled: Math.round(labelled) }),
    labels: Array.isArray(labels) ? labels.map((it) => sanitizeAxLabel(it)).filter(Boolean) : [],
  };
}
