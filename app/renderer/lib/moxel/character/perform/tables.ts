/**
 * NAME     tables: which performance each signal of a video job calls for
 * PURPOSE  The resident and the office act out only what the job has really reported.
 * SCOPE    Exports performanceFor, its tables and the stage's timings. Pure.
 */
import type { JobSignal } from "#bridge/types/resident.ts";
import type { GestureId } from "../life/index.ts";

export type Work = "film" | "listen" | "cut" | "project";
export type End = "done" | "failed" | "stopped";
export type PerformanceKey = Work | "ask" | End;
export type PerformedId = `pf-${Work | "ask"}`;
export type JobInput = (JobSignal & { v?: number }) | null | undefined;

export interface Performance {
  perf: PerformanceKey;
  /** The world state. Null for an end. */
  state: PerformedId | null;
  /** An end's gesture. */
  gesture: GestureId | null;
}

/** The least time for which a performance shows before other work replaces it. */
export const MIN_MS = 4000;
/** The rest between a performance that stops and the day. */
export const IDLE_MS = 1500;
export const END_LINGER_MS = 900;
/** How long the job has been quiet at the first glance, at the second, and between later ones. */
export const VARIANT = Object.freeze({ firstMs: 20_000, calmMs: 45_000, everyMs: 30_000 });
export const NOTCH_LOOK = Object.freeze({ left: { x: -1.6, y: -1.5 }, right: { x: 1.6, y: -1.5 } });
export const PANEL_LOOK = Object.freeze({ left: { x: -1.6, y: 1.3 }, right: { x: 1.6, y: 1.3 } });

export const ENDS: ReadonlySet<PerformanceKey> = new Set(["done", "failed", "stopped"]);

/** Null is a known state that shows nothing of its own. */
export const LANE_PERF: ReadonlyMap<string, PerformanceKey | null> = new Map(
  Object.entries<PerformanceKey | null>({
    idle: null,
    intake: null,
    planned: null,
    running: null,
    stopping: null,
    analysing: "film",
    reading: "film",
    revising: "film",
    verifying: "film",
    qc: "film",
    delivering: "project",
    importing: "project",
    rendering: "project",
    asking: "ask",
    budget: "ask",
    "waiting-for-you": "ask",
    delivered: "done",
    "delivered-with-gaps": "done",
    failed: "failed",
    blocked: "failed",
    stopped: "stopped",
    interrupted: "stopped",
  }),
);

/** A stage id matches a word that is all of it, or its start up to a hyphen. */
const STAGE_WORDS: readonly (readonly [Work, readonly string[]])[] = [
  [
    "listen",
    [
      "sync-audio",
      "listen",
      "level",
      "loudness",
      "music",
      "duck",
      "captions",
      "subtitles",
      "translate",
    ],
  ],
  [
    "film",
    [
      "cameras",
      "analyse",
      "analyze",
      "features",
      "shots",
      "frames",
      "probe",
      "locate",
      "index-clips",
      "looks",
      "styles",
      "zooms",
      "qc",
      "review",
      "accept",
      "critic",
    ],
  ],
  ["cut", ["draft", "clarity", "refine", "clips", "revise"]],
  ["project", ["chapters", "write", "export", "deliver", "import", "operate", "render"]],
];

export function stagePerf(id: string): Work | null {
  const matches = (word: string) => id === word || id.startsWith(`${word}-`);
  return STAGE_WORDS.find(([, words]) => words.some(matches))?.[0] ?? null;
}

/** Returns undefined for a state that is not listed. */
export function laneKey(state: unknown): PerformanceKey | null | undefined {
  if (typeof state !== "string") return undefined;
  if (LANE_PERF.has(state)) return LANE_PERF.get(state);
  return /^awaiting-[a-z0-9-]+$/.test(state) ? "ask" : undefined;
}

export function isJobMessage(message: JobInput): message is JobSignal {
  return typeof message === "object" && message !== null && (message.v ?? 1) === 1;
}

/** The performance that one message calls for, regardless of what came before. */
export function performanceFor(message: JobInput): Performance | null {
  if (!isJobMessage(message)) return null;
  if (message.kind === "stage") {
    const id = message.stage?.step === "start" ? message.stage.id : null;
    const key = typeof id === "string" ? stagePerf(id) : null;
    return key && performanceOf(key);
  }
  if (message.kind === "state") {
    const key = laneKey(message.state);
    return key ? performanceOf(key, message.state === "delivered") : null;
  }
  if (message.kind !== "delivered") return null;
  return performanceOf("done", message.gaps === false && message.state !== "delivered-with-gaps");
}

/** Only a delivery that the lane has verified is cheered. */
export function performanceOf(perf: PerformanceKey, verified = false): Performance {
  if (perf === "done") return { perf, state: null, gesture: verified ? "cheer" : "nod" };
  if (perf === "failed") return { perf, state: null, gesture: "shrug" };
  if (perf === "stopped") return { perf, state: null, gesture: "nod-small" };
  return { perf, state: `pf-${perf}`, gesture: null };
}
