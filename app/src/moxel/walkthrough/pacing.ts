/**
 * NAME     pacing: how long this user takes over a step
 * PURPOSE  A walkthrough goes at its user's own pace, and remembers what they have been shown
 *          before.
 * SCOPE    PacingProfile; one for the whole app
 */
import { join } from "node:path";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";

export const DEFAULT_PACE_MS = 4000;
export const MIN_PACE_MS = 1500;
export const MAX_PACE_MS = 12_000;
/** The weight of each new step. */
export const SMOOTHING = 0.3;
export const MAX_HISTORY = 50;
const HISTORY_FILE = "pacing-profile.json";
const VERSION = 1;
/** Steps needed in one app before it gets its own pace. */
const OWN_PACE_FROM = 3;
const GOAL_MAX = 200;
const WORDS_WEIGHT = 10;
const SAME_APP = 5;
const RECALL_FLOOR = 3;

interface AppPace {
  avg: number;
  count: number;
}

export interface WalkthroughSummary {
  goal: string;
  app: string;
  stepCount: number;
  avgStepMs: number;
  /** Epoch milliseconds. */
  completedAt: number;
}

export interface PacingContext {
  priorGoal: string;
  priorApp: string;
  priorStepCount: number;
  completedAt: number;
  score: number;
}

export class PacingProfile {
  readonly #userDataPath: string;
  readonly #clock: Pick<Clock, "now">;
  /** Step times of this run only. */
  #stepTimes: number[] = [];
  #avgPaceMs = DEFAULT_PACE_MS;
  #appPace = new Map<string, AppPace>();
  #history: WalkthroughSummary[] = [];
  /** The stored profile could not be read. It is read again before it is overwritten. */
  #isUnread = false;

  /** Without a path nothing is read or written. */
  constructor({
    userDataPath = "",
    clock = systemClock,
  }: { userDataPath?: string; clock?: Pick<Clock, "now"> } = {}) {
    this.#userDataPath = userDataPath;
    this.#clock = clock;
  }

  recordStepCompletion(durationMs: number, app: string): void {
    if (!Number.isFinite(durationMs) || durationMs < 0) return;
    const took = Math.min(MAX_PACE_MS, Math.max(MIN_PACE_MS, durationMs));
    this.#stepTimes.push(took);
    this.#avgPaceMs = smoothed(this.#avgPaceMs, took);
    if (!app) return;
    const { avg, count } = this.#appPace.get(app) ?? { avg: DEFAULT_PACE_MS, count: 0 };
    this.#appPace.set(app, { avg: smoothed(avg, took), count: count + 1 });
  }

  getPaceMs(app: string): number {
    const own = this.#appPace.get(app);
    return Math.round(own && own.count >= OWN_PACE_FROM ? own.avg : this.#avgPaceMs);
  }

  recordSession(summary: Partial<Omit<WalkthroughSummary, "completedAt">>): void {
    const { goal = "", app = "", stepCount = 0, avgStepMs = 0 } = summary;
    const completedAt = this.#clock.now();
    this.#history.push({ goal: cutText(goal, GOAL_MAX), app, stepCount, avgStepMs, completedAt });
    this.#history = this.#history.slice(-MAX_HISTORY);
  }

  /** Returns the most similar earlier walkthrough, or null. */
  getContextForGoal(goal: string, app: string): PacingContext | null {
    if (!goal) return null;
    let best: { past: WalkthroughSummary; score: number } | null = null;
    for (const past of this.#history) {
      const isSameApp = app !== "" && app.toLowerCase() === past.app.toLowerCase();
      const score = WORDS_WEIGHT * overlapOf(goal, past.goal) + (isSameApp ? SAME_APP : 0);
      if (score >= RECALL_FLOOR && score > (best?.score ?? 0)) best = { past, score };
    }
    return (
      best && {
        priorGoal: best.past.goal,
        priorApp: best.past.app,
        priorStepCount: best.past.stepCount,
        completedAt: best.past.completedAt,
        score: best.score,
      }
    );
  }

  get stats() {
    return {
      avgPaceMs: Math.round(this.#avgPaceMs),
      totalSteps: this.#stepTimes.length,
      totalSessions: this.#history.length,
      appsTracked: this.#appPace.size,
    };
  }

  toJSON() {
    return {
      version: VERSION,
      avgPaceMs: this.#avgPaceMs,
      appPace: Object.fromEntries(this.#appPace),
      sessionHistory: [...this.#history],
      stepCount: this.#stepTimes.length,
    };
  }

  static fromJSON(data: unknown): PacingProfile | null {
    if (!isRecord(data) || data["version"] !== VERSION) return null;
    const profile = new PacingProfile();
    profile.#avgPaceMs = Number(data["avgPaceMs"]) || DEFAULT_PACE_MS;
    const paces = isRecord(data["appPace"]) ? data["appPace"] : {};
    profile.#appPace = new Map(
      Object.entries(paces).flatMap(([app, pace]) =>
        isRecord(pace) ? [[app, { avg: amount(pace, "avg"), count: amount(pace, "count") }]] : [],
      ),
    );
    const history: unknown = data["sessionHistory"];
    profile.#history = Array.isArray(history)
      ? history.filter(isRecord).slice(0, MAX_HISTORY).map(readSummary)
      : [];
    return profile;
  }

  /** Returns the file's path, or null if nothing was written. */
  save(): string | null {
    if (!this.#userDataPath) return null;
    const path = join(this.#userDataPath, HISTORY_FILE);
    if (this.#isUnread && !this.#loadBeneath()) return null;
    try {
      writeFileAtomicSync(path, JSON.stringify(this, null, 2));
      return path;
    } catch {
      return null;
    }
  }

  /** Returns false, changing nothing, when there is no readable file. */
  load(): boolean {
    if (!this.#userDataPath) return false;
    this.#isUnread = true;
    try {
      const text = readTextIfExists(join(this.#userDataPath, HISTORY_FILE));
      this.#isUnread = false;
      const saved = PacingProfile.fromJSON(JSON.parse(text ?? "null"));
      if (!saved) return false;
      this.#avgPaceMs = saved.#avgPaceMs;
      this.#appPace = saved.#appPace;
      this.#history = saved.#history;
      return true;
    } catch {
      return false;
    }
  }

  /** Loads the stored profile and adds this run's walkthroughs to it. Returns false if it is still unreadable. */
  #loadBeneath(): boolean {
    const [own, ownPace] = [this.#history, this.#appPace];
    if (this.load()) {
      this.#history = [...this.#history, ...own].slice(-MAX_HISTORY);
      this.#appPace = new Map([...ownPace, ...this.#appPace]);
    }
    return !this.#isUnread;
  }
}

function smoothed(average: number, next: number): number {
  return (1 - SMOOTHING) * average + SMOOTHING * next;
}

/** Word overlap relative to the longer goal, from 0 to 1. */
function overlapOf(goal: string, past: string): number {
  const [words, known] = [wordsOf(goal), new Set(wordsOf(past))];
  if (words.length === 0 || known.size === 0) return 0;
  return words.filter((word) => known.has(word)).length / Math.max(words.length, known.size);
}

function wordsOf(goal: string): string[] {
  return goal.toLowerCase().match(/[a-z0-9]+/g) ?? [];
}

function readSummary(summary: UnknownRecord): WalkthroughSummary {
  return {
    goal: toText(summary["goal"]),
    app: toText(summary["app"]),
    stepCount: amount(summary, "stepCount"),
    avgStepMs: amount(summary, "avgStepMs"),
    completedAt: amount(summary, "completedAt"),
  };
}

function amount(record: UnknownRecord, field: string): number {
  return Number(record[field]) || 0;
}
