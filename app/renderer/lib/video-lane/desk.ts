/**
 * NAME     desk: joins the video edits at Team Moxel's office to the editing lane
 * PURPOSE  Every event leads to a fresh read of its edit, and every button of an edit's card to one call.
 * SCOPE    VideoDesk. Pure: the bridges and the feed are handed in.
 */
import { attempt } from "../common/attempt.ts";
import { cutText } from "../common/cut-text.ts";
import { isRecord, type UnknownRecord } from "../common/records.ts";
import type { TeamFeed } from "../team-world/feed.ts";
import type { DeskAction } from "../team-world/video-team/run-words.ts";

/** The calls of the lane that the desk makes. */
export interface EditingCalls {
  list(): Promise<unknown>;
  status(run: { runId: string }): Promise<unknown>;
  stop(run: { runId: string }): Promise<unknown>;
  resume(run: { runId: string }): Promise<unknown>;
  budgetAnswer(answer: { runId: string; yes: boolean }): Promise<unknown>;
  openMovie(run: { runId: string }): Promise<unknown>;
  revise(change: { runId: string; words: string }): Promise<unknown>;
  audit(run: { runId: string }): Promise<unknown>;
}

export interface DeskDeps {
  editing: EditingCalls;
  jobs: { status(jobId: string): Promise<unknown> };
  feed: Pick<TeamFeed, "videoTeam" | "isVideoJob" | "videoJobOf">;
}

const RUN_ID = /^[\w-]{1,64}$/;
const MAX_CHANGE = 2000;
/** Events that arrive during a read lead to one more. One burst reads this often at most. */
const MAX_READS = 5;
const SEEDED_RUNS = 6;
/** The states after which a job's summary does not change. */
const OVER = new Set(["delivered", "delivered-with-gaps", "stopped", "failed", "blocked"]);

/** What each button of an edit's card asks of the lane. */
const ACTION_CALLS: Readonly<
  Record<DeskAction, (editing: EditingCalls, runId: string, words: string) => Promise<unknown>>
> = {
  stop: (editing, runId) => editing.stop({ runId }),
  "carry-on": (editing, runId) => editing.resume({ runId }),
  "approve-more": (editing, runId) => editing.budgetAnswer({ runId, yes: true }),
  "open-movie": (editing, runId) => editing.openMovie({ runId }),
  changes: (editing, runId, words) => editing.revise({ runId, words }),
  what: (editing, runId) => editing.audit({ runId }),
};

export class VideoDesk {
  readonly #deps: DeskDeps;
  readonly #reads = new Map<string, { again: boolean; done: Promise<void> }>();

  constructor(deps: DeskDeps) {
    this.#deps = deps;
  }

  /** Hands over the edits that the lane already holds. */
  async seed(): Promise<void> {
    const answer = await settled(this.#deps.editing.list());
    const runs: unknown[] = Array.isArray(answer?.["runs"]) ? answer["runs"] : [];
    // The list comes newest first.
    for (const run of runs.slice(0, SEEDED_RUNS).toReversed())
      if (isRecord(run)) this.#takeRun(run);
  }

  editingEvent(event: unknown): void {
    // The account was known only some time after the start.
    if (isRecord(event) && event["type"] === "runs-read") return void this.seed();
    const runId = isRecord(event) ? event["runId"] : null;
    if (typeof runId !== "string" || !RUN_ID.test(runId)) return;
    this.#deps.feed.videoTeam(event);
    void this.readRun(runId);
  }

  /** Told of every event of a job, after the feed. */
  jobEvent(event: unknown): void {
    const jobId = isRecord(event) ? event["jobId"] : null;
    if (typeof jobId === "string" && this.#deps.feed.isVideoJob(event)) void this.#readJob(jobId);
  }

  readRun(runId: string): Promise<void> {
    const { editing } = this.#deps;
    return this.#read(
      `run:${runId}`,
      () => editing.status({ runId }),
      ({ run }) => isRecord(run) && this.#takeRun(run),
    );
  }

  /** `text` holds the user's words for a change. `error` is the lane's word for a refusal. */
  async action(
    runId: string,
    id: DeskAction,
    text = "",
  ): Promise<{ ok: boolean; error?: unknown }> {
    if (!RUN_ID.test(runId)) return { ok: false };
    const words = cutText(text.replace(/\s+/g, " ").trim(), MAX_CHANGE);
    if (id === "changes" && !words) return { ok: false };
    const given = await ACTION_CALLS[id](this.#deps.editing, runId, words).catch(() => null);
    const answer = isRecord(given) ? given : {};
    const ok = answer["ok"] === true;
    if (id === "what") {
      this.#tellStory(runId, ok ? answer : null);
      return { ok: true }; // the card tells a failure in the story's place
    }
    void this.readRun(runId);
    return { ok, error: answer["error"] };
  }

  #tellStory(runId: string, answer: UnknownRecord | null): void {
    const records = answer?.["records"];
    this.#deps.feed.videoTeam({ type: "audit", runId, records, unavailable: answer === null });
  }

  #takeRun(run: UnknownRecord): void {
    const { feed } = this.#deps;
    const runId = String(run["runId"]);
    const before = feed.videoJobOf(runId);
    feed.videoTeam({ type: "run", run });
    const jobId = feed.videoJobOf(runId);
    if (jobId && (jobId !== before || !OVER.has(String(run["state"])))) void this.#readJob(jobId);
  }

  #readJob(jobId: string): Promise<void> {
    const { jobs, feed } = this.#deps;
    return this.#read(
      `job:${jobId}`,
      () => jobs.status(jobId),
      ({ job: summary }) => feed.videoTeam({ type: "summary", jobId, summary }),
    );
  }

  /** One read at a time. Only the last answer is applied. */
  #read(
    key: string,
    ask: () => Promise<unknown>,
    apply: (answer: UnknownRecord) => unknown,
  ): Promise<void> {
    const running = this.#reads.get(key);
    if (running) {
      running.again = true;
      return running.done;
    }
    const read = { again: false, done: Promise.resolve() };
    this.#reads.set(key, read);
    read.done = (async () => {
      let answer: UnknownRecord | null = null;
      for (let count = 0; count < MAX_READS; count++) {
        read.again = false;
        answer = await settled(ask());
        if (!read.again) break;
      }
      this.#reads.delete(key);
      const last = answer;
      if (last) attempt(() => apply(last));
    })();
    return read.done;
  }
}

/** Returns null for a call that failed or was refused. */
async function settled(call: Promise<unknown>): Promise<UnknownRecord | null> {
  const answer = await call.catch(() => null);
  return isRecord(answer) && answer["ok"] === true ? answer : null;
}
