/**
 * NAME     feed: turns what the app is doing into tasks for the office
 * PURPOSE  A recording, its summary, the agent's runs and long jobs are each seen as a Moxel at work.
 * SCOPE    TeamWorldFeed. Pure: its callers hand in every event, and a tick about once a second.
 */
import { attempt } from "../common/attempt.ts";
import type { TaskFields, TaskPatch, TaskResult } from "./sim/index.ts";

/** Where the tasks go. */
export interface Sink {
  addTask(task: TaskFields): unknown;
  updateTask(id: string, patch: TaskPatch): unknown;
  finishTask(id: string, result: TaskResult): unknown;
  dropTask(id: string): unknown;
}

export interface FeedOptions {
  /** In milliseconds. */
  now?: () => number;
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
  create: (sink: Sink, options?: FeedOptions) => new TeamFeed(sink, options),
  clock,
  shortTitle,
});

export class TeamFeed {
  readonly #sink: Sink;
  readonly #now: () => number;
  #recording: { id: string; since: number; name: string } | null = null;
  #summary: { id: string; since: number } | null = null;
  readonly #runs = new Map<string, string>();
  #count = 0;

  constructor(sink: Sink, { now = Date.now }: FeedOptions = {}) {
    this.#sink = sink;
    this.#now = now;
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

  tick(): void {
    const now = this.#now();
    if (this.#recording) {
      const { id, since } = this.#recording;
      this.#update(id, { note: `Recording ${clock(now - since)}` });
    }
    if (this.#summary && now - this.#summary.since >= SUMMARY_MS) this.summaryReady(false);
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

const notesTitle = (name: string) => (name ? `Taking notes: ${name}` : "Taking notes");

/** Returns "1:02:05" or "12:40". */
function clock(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000) || 0);
  const [h, m, s] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  const two = (part: number) => String(part).padStart(2, "0");
  return h > 0 ? `${h}:${two(m)}:${two(s)}` : `${m}:${two(s)}`;
}

function shortTitle(text: string | null | undefined, fallback: string): string {
  const line = (text ?? "").replace(/\s+/g, " ").trim();
  if (!line) return fallback;
  return line.length > TITLE_MAX ? `${line.slice(0, TITLE_MAX - 1).trimEnd()}…` : line;
}
