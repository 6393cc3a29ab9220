/**
 * NAME     feed: turns what the app is doing into tasks for the office
 * PURPOSE  A recording, its summary, the agent's runs and long jobs are each seen as a Moxel at work.
 * SCOPE    TeamWorldFeed. Pure: its callers hand in every event, and a tick about once a second.
 */
import { attempt } from "../common/attempt.ts";
import { isRecord, type UnknownRecord } from "../common/records.ts";
import { clockTime } from "../common/wording.ts";
import type { TaskPatch } from "./sim/index.ts";
import type { Sink, TeamOptions } from "./sink.ts";
import { STOP_NOTES } from "./stop-notes.ts";
import { VideoTeam } from "./video-team/index.ts";
import { finiteOf, textOf } from "./video-team/reading.ts";
import { timeLeft } from "./video-team/run-words.ts";

/** A long job at a desk of its own. */
interface Job {
  task: string;
  total: number | null;
  done: number;
  finished: Set<string>;
  /** Finished stages that came without an id. */
  unnamed: number;
}

/** What is known of one of the agent's runs. Runs without a key share one place. */
export type AgentEvent =
  | { phase: "running"; key?: string; task: string; steps: number }
  | { phase: "step"; key?: string; done: number }
  | { phase: "done"; key?: string; ok: boolean; reason?: string | undefined };

const TITLE_MAX = 80;
/** No summary comes after a recording of a few words, or if writing it failed. */
const SUMMARY_MS = 3 * 60_000;

export const TeamWorldFeed = Object.freeze({
  create: (sink: Sink, options?: TeamOptions) => new TeamFeed(sink, options),
  clock,
  shortTitle,
});

export class TeamFeed {
  readonly #sink: Sink;
  readonly #now: () => number;
  #recording: { id: string; since: number; name: string } | null = null;
  #summary: { id: string; since: number } | null = null;
  readonly #runs = new Map<string, string>();
  readonly #jobs = new Map<string, Job>();
  readonly #options: TeamOptions;
  #team: VideoTeam;
  #count = 0;

  constructor(sink: Sink, options: TeamOptions = {}) {
    this.#sink = sink;
    this.#now = options.now ?? Date.now;
    this.#options = options;
    this.#team = new VideoTeam(sink, options);
  }

  /** Starts anew. The caller empties the office. */
  forget(): void {
    this.#recording = null;
    this.#summary = null;
    this.#runs.clear();
    this.#jobs.clear();
    this.#team = new VideoTeam(this.#sink, this.#options);
  }

  /** Whether notes are being taken. The title is the meeting's name, once it is known. */
  recording(active: boolean, title?: string): void {
    const now = this.#now();
    if (active && !this.#recording) {
      const id = `recording-${now}`;
      this.#recording = { id, since: now, name: shortTitle(title, "") };
      this.#endSummary(false, "A new recording started");
      const name = notesTitle(this.#recording.name);
      attempt(() => this.#sink.addTask({ id, kind: "notes", title: name, note: "Recording 0:00" }));
    } else if (!active && this.#recording) {
      const { id, since } = this.#recording;
      this.#recording = null;
      const note = `Recorded ${clock(now - since)}`;
      attempt(() => this.#sink.finishTask(id, { ok: true, note }));
      const summary = { id: `summary-${now}`, since: now };
      this.#summary = summary;
      const title = "Writing the summary";
      attempt(() => this.#sink.addTask({ id: summary.id, kind: "summary", title }));
    }
  }

  recordingTitle(title: string): void {
    if (!this.#recording) return;
    this.#recording.name = shortTitle(title, this.#recording.name);
    this.#update(this.#recording.id, { title: notesTitle(this.#recording.name) });
  }

  /** Whether the recording's summary was written. */
  summaryReady(ok = true): void {
    this.#endSummary(ok, ok ? undefined : "No summary this time");
  }

  agent(event: AgentEvent): void {
    const key = event.key ?? "agent";
    const id = this.#runs.get(key);
    if (event.phase === "running") {
      if (id) return;
      const started = `agent-${++this.#count}`;
      this.#runs.set(key, started);
      const title = shortTitle(event.task, "A task for Moxel");
      const total = event.steps > 0 ? event.steps : null;
      attempt(() => this.#sink.addTask({ id: started, kind: "agent", title, total }));
      return;
    }
    if (!id) return;
    if (event.phase === "step") return this.#update(id, { done: event.done });
    this.#runs.delete(key);
    const { ok, reason } = event;
    const note = reason === "stopped" ? "You stopped it" : "It did not finish";
    attempt(() => this.#sink.finishTask(id, ok ? { ok } : { ok, note }));
  }

  /** Told of every event of a long job. */
  job(event: unknown): void {
    const jobId = isRecord(event) ? textOf(event["jobId"]) : null;
    if (!isRecord(event) || !jobId) return;
    if (this.#team.isVideoJob(event)) return this.videoTeam(event);
    const job = this.#jobs.get(jobId);
    if (event["type"] !== "job-start") {
      if (job) this.#followJob(jobId, job, event);
      return;
    }
    const done = finiteOf(event["done"]);
    const note = noteOf(event);
    if (job) {
      job.done = done ?? job.done;
      return this.#update(job.task, { ...note, ...(done !== null && { done: shownOf(job) }) });
    }
    const task = `job-${++this.#count}`;
    const started: Job = {
      task,
      total: finiteOf(event["total"]),
      done: done ?? 0,
      finished: new Set(),
      unnamed: 0,
    };
    this.#jobs.set(jobId, started);
    const title = shortTitle(textOf(event["title"]), "A long task");
    const counts = { total: started.total, done: shownOf(started) };
    attempt(() => this.#sink.addTask({ id: task, kind: "agent", title, ...counts, ...note }));
  }

  /** Told of everything that is heard of a video edit. */
  videoTeam(event: unknown): void {
    attempt(() => this.#team.videoTeam(event));
    // A job that was shown at a desk of its own may turn out to be an edit's.
    for (const [jobId, { task }] of this.#jobs) {
      if (!this.#team.isVideoJob({ jobId })) continue;
      this.#jobs.delete(jobId);
      attempt(() => this.#sink.dropTask(task));
    }
  }

  isVideoJob(event: unknown): boolean {
    return this.#team.isVideoJob(event);
  }

  /** The job that an edit works through. */
  videoJobOf(runId: string): string | null {
    return this.#team.jobOf(runId);
  }

  tick(): void {
    const now = this.#now();
    if (this.#recording) {
      const { id, since } = this.#recording;
      this.#update(id, { note: `Recording ${clock(now - since)}` });
    }
    if (this.#summary && now - this.#summary.since >= SUMMARY_MS) this.summaryReady(false);
  }

  #followJob(jobId: string, job: Job, event: UnknownRecord): void {
    const type = textOf(event["type"]) ?? "";
    const asked = JOB_NOTES.get(type);
    if (asked) return this.#update(job.task, { note: asked });
    if (type.startsWith("stage-")) {
      const before = job.done;
      recount(job, event);
      const isOver = type === "stage-done" || type === "stage-skipped";
      if (isOver) this.#update(job.task, { done: shownOf(job), ...noteOf(event) });
      else if (job.done !== before) this.#update(job.task, { done: shownOf(job) });
      return;
    }
    const note = endNoteOf(type, event);
    if (note === undefined) return;
    this.#jobs.delete(jobId);
    const end = note === null ? { ok: true } : { ok: false, note };
    attempt(() => this.#sink.finishTask(job.task, end));
  }

  #endSummary(ok: boolean, note?: string): void {
    const summary = this.#summary;
    this.#summary = null;
    if (summary) attempt(() => this.#sink.finishTask(summary.id, { ok, ...(note && { note }) }));
  }

  #update(id: string, patch: TaskPatch): void {
    attempt(() => this.#sink.updateTask(id, patch));
  }
}

const JOB_NOTES: ReadonlyMap<string, string> = new Map([
  ["stage-waiting", "Waiting for you"],
  ["stage-asking", "Asking before it changes something"],
  ["action-question", "Asking before it changes something"],
  ["budget-question", "Asking before spending more"],
]);

/** The job's own count wins: a stage that is done again after a review must not count twice. */
function recount(job: Job, event: UnknownRecord): void {
  const type = event["type"];
  const stage = textOf(event["stageId"]);
  if (type === "stage-done" || type === "stage-skipped") {
    if (stage) job.finished.add(stage);
    else job.unnamed++;
  } else if (stage) job.finished.delete(stage);
  job.done = finiteOf(event["done"]) ?? job.finished.size + job.unnamed;
}

function shownOf({ total, done }: Job): number {
  return Math.max(0, Math.min(done, total ?? Infinity));
}

function noteOf({ eta }: UnknownRecord): { note?: string } {
  const seconds = isRecord(eta) ? finiteOf(eta["p50_s"]) : null;
  return seconds === null ? {} : { note: timeLeft(seconds) };
}

/** Returns null for a job that succeeded, and undefined for one that goes on. */
function endNoteOf(type: string, { reason }: UnknownRecord): string | null | undefined {
  if (type === "job-done") return null;
  if (type === "job-failed") return "It did not finish";
  return type === "job-stopped"
    ? (STOP_NOTES.get(textOf(reason) ?? "") ?? "It stopped")
    : undefined;
}

const notesTitle = (name: string) => (name ? `Taking notes: ${name}` : "Taking notes");

function clock(ms: number): string {
  return clockTime(Math.max(0, ms / 1000 || 0));
}

function shortTitle(text: string | null | undefined, fallback: string): string {
  const line = (text ?? "").replace(/\s+/g, " ").trim();
  if (!line) return fallback;
  return line.length > TITLE_MAX ? `${line.slice(0, TITLE_MAX - 1).trimEnd()}…` : line;
}
