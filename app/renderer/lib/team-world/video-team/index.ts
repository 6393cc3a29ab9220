/**
 * NAME     video-team: shows a video edit as the five Moxels at work
 * PURPOSE  Everything that is heard of an edit, in any order, ends up in one picture of it.
 * SCOPE    TeamWorldVideoTeam. Pure: its callers hand in every event.
 */
import { isRecord, type UnknownRecord } from "../../common/records.ts";
import { roleOfStage, type TeamRole } from "../../common/team-stages.ts";
import { MoxelPerform } from "../../moxel/character/perform/index.ts";
import { MoxelWorld } from "../../moxel/character/world/index.ts";
import type { Sink, TeamOptions } from "../sink.ts";
import {
  type Entry,
  JOB_EVENTS,
  newEntry,
  readJobEvent,
  readLaneEvent,
  readRun,
  readSummary,
  startAfresh,
} from "./entries.ts";
import { Painter } from "./paint.ts";
import { textOf } from "./reading.ts";
import { isEnded } from "./roles.ts";
import { deskActions } from "./run-words.ts";
import { teamStory } from "./story.ts";

export const TeamWorldVideoTeam = Object.freeze({
  create: (sink: Sink, options?: TeamOptions) => new VideoTeam(sink, options),
  roleOfStage,
  deskActions,
  teamStory,
});

const RUN_ID = /^[\w-]{1,64}$/;
const JOB_ID = RUN_ID;
/** The edits that have ended whose cards stay. */
const KEEP_ENDED = 4;

export class VideoTeam {
  readonly #sink: Sink;
  readonly #painter: Painter;
  /** In the order of creation. */
  readonly #entries = new Map<string, Entry>();
  /** The key of the edit that works through a job. */
  readonly #byJob = new Map<string, string>();
  #count = 0;

  constructor(sink: Sink, { life = () => false, can = () => true }: TeamOptions = {}) {
    MoxelPerform.install(MoxelWorld);
    this.#sink = sink;
    this.#painter = new Painter(sink, { life, can });
  }

  videoTeam(event: unknown): void {
    if (!isRecord(event)) return;
    const entry = this.#read(event);
    if (!entry) return;
    this.#painter.paint(entry);
    this.#trim();
    if (entry.runId === null && isEnded(entry.state)) this.#forget(entry);
  }

  /** True for an event of a job that works on an edit. */
  isVideoJob(event: unknown): boolean {
    const jobId = isRecord(event) && textOf(event["jobId"]);
    return !!jobId && (Object(event).lane === "video" || this.#byJob.has(jobId));
  }

  jobOf(runId: string): string | null {
    return this.#entries.get(runId)?.jobId ?? null;
  }

  state(): { key: string; runId: string | null; jobId: string | null; open: TeamRole[] }[] {
    return [...this.#entries.values()].map(({ key, runId, jobId, tasks }) => {
      const open = [...tasks].filter(([, { isOpen }]) => isOpen).map(([role]) => role);
      return { key, runId, jobId, open };
    });
  }

  /** Returns the edit that is to be painted, or null. */
  #read(event: UnknownRecord): Entry | null {
    switch (event["type"]) {
      case "run":
        return isRecord(event["run"]) ? this.#readRun(event["run"]) : null;
      case "summary":
        return this.#readSummary(event);
      case "operator":
        return this.#readOperator(event);
      case "audit":
        return this.#readAudit(event);
    }
    if (JOB_EVENTS.has(event["type"])) return this.#readJobEvent(event);
    const entry = this.#entryOf(event["runId"]);
    return entry && readLaneEvent(entry, event) ? entry : null;
  }

  #readRun(run: UnknownRecord): Entry | null {
    const entry = this.#entryOf(run["runId"]);
    if (!entry) return null;
    readRun(entry, run);
    const jobId = textOf(run["jobId"]);
    if (jobId && JOB_ID.test(jobId)) this.#link(entry, jobId);
    return entry;
  }

  #readSummary({ jobId, summary }: UnknownRecord): Entry | null {
    const entry = this.#entryByJob(textOf(jobId));
    if (!entry || !isRecord(summary)) return null;
    readSummary(entry, summary);
    return entry;
  }

  /** Without a run's id, the newest edit that can have an operator is meant. */
  #readOperator({ runId, phase, ok }: UnknownRecord): Entry | null {
    const entry = textOf(runId)
      ? this.#entries.get(textOf(runId) ?? "")
      : [...this.#entries.values()].findLast(
          (it) => it.runId && (it.state === "awaiting-operator" || it.operator === "running"),
        );
    if (!entry || (phase !== "running" && phase !== "done")) return null;
    entry.operator = phase === "running" ? "running" : ok === true ? "done" : "ended";
    return entry;
  }

  /** Changes only the card. */
  #readAudit({ runId, records, unavailable }: UnknownRecord): null {
    const entry = this.#entries.get(textOf(runId) ?? "");
    if (!entry) return null;
    const nothing =
      unavailable === true
        ? "The team’s record can’t be read right now"
        : "Nothing is recorded for this edit yet";
    const story = teamStory(records);
    entry.story = story.length > 0 ? story : [nothing];
    this.#painter.showCard(entry);
    return null;
  }

  #readJobEvent(event: UnknownRecord): Entry | null {
    const jobId = textOf(event["jobId"]);
    if (!jobId || !JOB_ID.test(jobId) || !this.isVideoJob(event)) return null;
    let entry = this.#entryByJob(jobId);
    if (!entry) {
      entry = this.#add(`job:${jobId}`, null);
      entry.jobId = jobId;
      this.#byJob.set(jobId, entry.key);
    }
    readJobEvent(entry, event);
    return entry;
  }

  #entryOf(runId: unknown): Entry | null {
    if (typeof runId !== "string" || !RUN_ID.test(runId)) return null;
    return this.#entries.get(runId) ?? this.#add(runId, runId);
  }

  #entryByJob(jobId: string | null): Entry | null {
    return this.#entries.get(this.#byJob.get(jobId ?? "") ?? "") ?? null;
  }

  #add(key: string, runId: string | null): Entry {
    const entry = newEntry(key, runId, ++this.#count);
    this.#entries.set(key, entry);
    return entry;
  }

  /** A change to an edit is a new run of the same job, which then belongs to the newest revision. */
  #link(entry: Entry, jobId: string): void {
    const other = this.#entryByJob(jobId);
    if (other === entry) return;
    if (other?.runId && isNewer(other, entry)) return;
    if (entry.jobId !== null && entry.jobId !== jobId) {
      if (this.#byJob.get(entry.jobId) === entry.key) this.#byJob.delete(entry.jobId);
      startAfresh(entry);
    }
    entry.jobId = jobId;
    this.#byJob.set(jobId, entry.key);
    if (other?.runId === null) this.#takeOver(entry, other);
  }

  /** The job was heard of before its run. */
  #takeOver(entry: Entry, early: Entry): void {
    for (const [id, stage] of early.stages) if (!entry.stages.has(id)) entry.stages.set(id, stage);
    entry.total ??= early.total;
    entry.done ??= early.done;
    entry.jobDone ||= early.jobDone;
    this.#painter.dropTasks(early);
    this.#entries.delete(early.key);
  }

  #trim(): void {
    const ended = [...this.#entries.values()].filter(({ runId, state }) => runId && isEnded(state));
    for (const entry of ended.slice(0, -KEEP_ENDED)) {
      this.#forget(entry);
      this.#sink.dropRun(entry.key);
    }
  }

  #forget({ key, jobId }: Entry): void {
    this.#entries.delete(key);
    if (jobId !== null && this.#byJob.get(jobId) === key) this.#byJob.delete(jobId);
  }
}

function isNewer(a: Entry, b: Entry): boolean {
  return a.revision === b.revision ? a.number > b.number : a.revision > b.revision;
}
