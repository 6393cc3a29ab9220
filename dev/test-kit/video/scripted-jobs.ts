/**
 * NAME     scripted-jobs: the app's job runner on an engine that a test can change at any step
 */
import { createHash } from "node:crypto";
import { mkdirSync, readdirSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { vi } from "vitest";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";
import type { Backend, RunnerDeps } from "#main/jobs/runner/types.ts";
import type { VideoEngine } from "#main/services/gateway/video-engine.ts";
import type { Need, StepRequest } from "#main/shared/video-wire.ts";
import { createTestRunner, UNPAID_RUNS } from "./job-runner.ts";

/** What the engine writes. */
export const FILES = [
  { name: "Edit.fcpxml", role: "project", text: "<fcpxml/>".repeat(50) },
  { name: "Edit.srt", role: "captions", text: "1\n" },
];

/** Its whole memory travels in the sealed state, as with the real one. */
interface Memory {
  at: number;
  approved: number;
  spent: number;
  hasRun: boolean;
  heard: boolean;
  hasChoice?: boolean;
  /** The next file, and where its next piece begins. */
  file: { i: number; at: number };
}

/** An engine that hears the recording, spends three messages and writes two files in small pieces. */
function createEngine(recording: string, price: number, needs: readonly Need[]) {
  const charges = new Map<string, number>();
  const seen: StepRequest[] = [];
  const packed = FILES.map(({ text }) => gzipSync(text));
  const summaryOf = (memory: Memory) => ({
    title: "Boats",
    stages: [
      { id: "listen", status: memory.heard ? "done" : "running", attempts: 1, cost: 0 },
      {
        id: "export",
        status: memory.file.i >= FILES.length ? "done" : "pending",
        attempts: 1,
        cost: 0,
      },
    ],
    done: Number(memory.heard),
    spent: memory.spent,
    budget: memory.approved,
  });
  const answer = (memory: Memory, more: object) => ({
    state: JSON.stringify({ ...memory, at: memory.at + 1 }),
    summary: summaryOf(memory),
    ...more,
  });

  const engine: VideoEngine = {
    plan: async () => {
      const memory: Memory = {
        at: 0,
        approved: 0,
        spent: 0,
        hasRun: false,
        heard: false,
        file: { i: 0, at: 0 },
      };
      return {
        state: JSON.stringify(memory),
        summary: summaryOf(memory),
        estimate: { budget: price },
      };
    },
    async step(given) {
      const body = given as StepRequest;
      seen.push(structuredClone(body));
      const memory: Memory = JSON.parse(body.state);
      if (body.approve) memory.approved = body.approve.credits;
      if (body.restart) memory.file.at = 0;
      if (body.facts?.transcript && body.facts.features) memory.heard = true;
      const [extra] = needs;
      if (body.facts?.broll_choices) memory.hasChoice = true;
      const isOpen = extra?.kind === "broll-choice" ? !memory.hasChoice : memory.at === 0;
      if (extra && isOpen) return answer(memory, { status: "need", needs });
      if (!memory.heard) {
        const sound = { key: "main", file: recording };
        return answer(memory, {
          status: "need",
          needs: [
            { kind: "transcript", ...sound },
            { kind: "features", ...sound },
          ],
        });
      }
      if (memory.spent === 0) {
        if (!body.run_id) return answer(memory, { status: "need", needs: [{ kind: "run" }] });
        if (memory.approved < 3) {
          return answer(memory, {
            status: "stopped",
            reason: "budget",
            needs: [{ kind: "approve", credits: 3 }],
          });
        }
        memory.spent = 3;
        charges.set(createHash("sha256").update(body.state).digest("hex"), 3);
        return answer(memory, { status: "working", calls: 2, messages: 3 });
      }
      if (body.facts?.written) memory.file = body.facts.written.next;
      const { i, at } = memory.file;
      const [file, whole] = [FILES[i], packed[i]];
      if (!file || !whole) return answer(memory, { status: "done" });
      const piece = whole.subarray(at, at + 30);
      const { name, role } = file;
      const pieces = [{ i, name, role, at, size: whole.length, gz: piece.toString("base64") }];
      return answer(memory, {
        status: "need",
        needs: [{ kind: "write", id: "page", of: FILES.length, pieces }],
      });
    },
    audio: async (_wav, { key, index }) => ({ key, index, duration_s: 60, levels: [-20] }),
    style: async () => ({}),
  };
  return { engine, seen, spent: () => [...charges.values()].reduce((sum, it) => sum + it, 0) };
}

interface Options {
  /** Agent messages that the plan costs. */
  price?: number;
  /** What the engine asks for first. */
  needs?: readonly Need[];
  runs?: Backend["runs"];
  deps?: Partial<RunnerDeps>;
}

/** The job runner on a scripted engine. It edits `talk.mov` into the folder `out`. */
export function createTestJobs(
  folder: (...names: string[]) => string,
  { price = 2, needs = [], ...more }: Options = {},
) {
  return runOn(folder, createEngine(folder("talk.mov"), price, needs), new Map(), more);
}

function runOn(
  folder: (...names: string[]) => string,
  engine: ReturnType<typeof createEngine>,
  saved: Map<string, string>,
  { deps, runs = UNPAID_RUNS }: Pick<Options, "deps" | "runs"> = {},
) {
  const transcribe = vi.fn(async () => ({ language: "en", chunks: [] }));
  const { runner, events, ended } = createTestRunner(
    { kind: "gateway", engine: engine.engine, runs, transcribe },
    { saved, decode: async () => bufferSource(new Uint8Array(125 * 32_000)), ...deps },
  );
  const plan = (more: object = {}) => {
    mkdirSync(folder("out"), { recursive: true });
    return runner.planVideo({ file: folder("talk.mov"), outDir: folder("out"), ...more });
  };
  const planned = async (more?: object) => Object(await plan(more)).plan.jobId as string;
  return {
    ...engine,
    runner,
    events,
    saved,
    transcribe,
    plan,
    planned,
    /** Plans a job, and says yes to so many messages. */
    started: async (credits: number, more?: object) => {
      const jobId = await planned(more);
      await runner.start({ jobId, approve: { via: "click", credits } });
      return jobId;
    },
    ended,
    /** The files that were written. */
    results: () => readdirSync(folder("out")).toSorted(),
    /** Starts the app again, over what was saved. */
    restart: async () => {
      const next = runOn(folder, engine, saved);
      await next.runner.reconciled();
      return next;
    },
  };
}
