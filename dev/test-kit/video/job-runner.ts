/**
 * NAME     job-runner: the app's job runner for tests, with its jobs kept in memory
 * SCOPE    The base of scripted-jobs, jobs-without-http and jobs-over-http, which differ in their engine.
 */
import { mkdirSync } from "node:fs";
import { expect, vi } from "vitest";
import type { Snapshot } from "#main/jobs/runner/changes/snapshots.ts";
import { createJobRunner } from "#main/jobs/runner/index.ts";
import type { JobView } from "#main/jobs/runner/job-view.ts";
import type { Backend, JobEvent, PlanJob, RunnerDeps } from "#main/jobs/runner/types.ts";
import { systemClock } from "#main/shared/clock.ts";
import type { JobSummary, TimelineSnapshot, TranscriptSnapshot } from "#main/shared/video-wire.ts";

/** Runs that no account pays for. */
export const UNPAID_RUNS = {
  open: async () => "run-1",
  start: async () => {},
  extend: async () => {},
  settle: async () => {},
} satisfies Backend["runs"];

interface Options extends Partial<RunnerDeps> {
  /** The saved jobs, as text. */
  saved?: Map<string, string>;
}

export function createTestRunner(backend: Backend, { saved = new Map(), ...deps }: Options = {}) {
  const events: JobEvent[] = [];
  const runner = createJobRunner({
    backendNow: () => backend,
    store: {
      save: async (id, record) => void saved.set(id, JSON.stringify(record)),
      load: async (id) => JSON.parse(saved.get(id) ?? "null"),
      list: async () => [...saved.keys()],
    },
    clock: systemClock,
    isWindows: false,
    renderSpec: 3,
    emit: (event) => events.push(event),
    decode: null,
    probe: null,
    probeSound: null,
    savedStyle: null,
    resolveAsks: null,
    laneNeeds: {},
    ...deps,
  });
  /** Waits until a job has ended or waits for the user, and returns that event. */
  const ended = (from = 0) =>
    vi.waitUntil(
      () => events.slice(from).find(({ type }) => /^job-(?:done|failed|stopped|gate)$/.test(type)),
      { timeout: 300_000 }, // some jobs make movies
    );
  return {
    runner,
    events,
    saved,
    ended,
    /** Plans a job that can be made, and returns its price. */
    planned: async (params: PlanJob & { outDir: string }) => {
      mkdirSync(params.outDir, { recursive: true });
      const answer = await runner.planVideo(params);
      if (!answer.ok) return expect.fail(JSON.stringify(answer));
      return { jobId: answer.plan.jobId, price: answer.estimate.budget ?? 0 };
    },
    /** Says yes to so many messages. Returns why that was refused, or how the job went on. */
    agreed: async (jobId: string, credits: number, plan_hash?: string) => {
      const seen = events.length;
      const approve = { via: "click", credits, ...(plan_hash && { plan_hash }) } as const;
      const answer = await runner.start({ jobId, approve });
      return answer.ok ? ended(seen) : answer;
    },
    /** The job as the window sees it, with all that the development engine says. */
    view: async (jobId: string) => {
      const answer = await runner.status(jobId);
      return (answer.ok ? answer.job : expect.fail(answer.error)) as JobSummary & JobView;
    },
    timeline: async (jobId: string) =>
      snapshotOf(await runner.timeline(jobId)) as unknown as TimelineSnapshot,
    transcript: async (jobId: string) =>
      snapshotOf(await runner.transcript(jobId)) as unknown as TranscriptSnapshot,
  };
}

const snapshotOf = (answer: Snapshot) => (answer.ok ? answer.snapshot : expect.fail(answer.error));
