/**
 * NAME     replay: what a walkthrough showed, step by step
 * PURPOSE  Afterwards anyone can see how it went.
 * SCOPE    ReplayLog, stepFingerprint
 * NOTES    Kept in memory with its session.
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { StepScene } from "./types.ts";
import { labelOfStep } from "./self-heal.ts";

/**
 * Bounds both record and fromJSON. The earliest entries are the ones kept; a full log drops new
 * ones and doesn't push out old ones.
 */
export const MAX_LOG_SIZE = 200;
const VERSION = 1;

export interface ReplayEntry {
  stepIndex: number;
  action: "advance" | "restate";
  scene: { title: string; targetLabel: string } | null;
  observationHash: string;
  targetLabel: string;
  /** Epoch milliseconds. */
  at: number;
}

export interface SerializedReplay {
  version: number;
  sessionId: string;
  goal: string;
  startedAt: number;
  entries: ReplayEntry[];
}

/**
 * Holds one session's log at a time. The id, goal and start time stay empty or 0 until init or
 * fromJSON sets them; record itself doesn't check that init has run.
 */
export class ReplayLog {
  sessionId = "";
  goal = "";
  startedAt = 0;
  readonly #clock: Pick<Clock, "now">;
  #entries: ReplayEntry[] = [];

  constructor(clock: Pick<Clock, "now"> = systemClock) {
    this.#clock = clock;
  }

  /**
   * Also empties the log, so calling it again starts over for another session.
   */
  init(sessionId: string, goal: string): void {
    this.sessionId = sessionId;
    this.goal = goal;
    this.startedAt = this.#clock.now();
    this.#entries = [];
  }

  /** Ignored once the log is full. */
  record(entry: {
    stepIndex?: number;
    action?: ReplayEntry["action"];
    scene?: StepScene | null;
    observationHash?: string | null;
    targetLabel?: string;
  }): void {
    if (this.#entries.length >= MAX_LOG_SIZE) return;
    const { stepIndex = 0, action = "advance", scene, observationHash, targetLabel = "" } = entry;
    // Keeps a scene's title and label but not its beats, which leaves entries small and plain
    // enough for JSON. Missing values become defaults, so an entry has no undefined fields.
    this.#entries.push({
      stepIndex,
      action,
      scene: scene ? { title: scene.title, targetLabel: labelOfStep(scene) } : null,
      observationHash: observationHash ?? "",
      targetLabel,
      at: this.#clock.now(),
    });
  }

  get entries(): ReplayEntry[] {
    // Copies the list, so a caller can't add to or reorder the log. The entries themselves are
    // shared.
    return [...this.#entries];
  }

  get length(): number {
    return this.#entries.length;
  }

  /**
   * Looks up the step's number, not a place in the log. Several entries can carry the same number,
   * for instance after a restatement, and the earliest one is returned.
   */
  stepAt(index: number): ReplayEntry | null {
    return this.#entries.find(({ stepIndex }) => stepIndex === index) ?? null;
  }

  serialize(): SerializedReplay {
    const { sessionId, goal, startedAt, entries } = this;
    return { version: VERSION, sessionId, goal, startedAt, entries };
  }

  static fromJSON(data: unknown): ReplayLog | null {
    if (!isRecord(data) || data["version"] !== VERSION) return null;
    const log = new ReplayLog();
    log.sessionId = toText(data["sessionId"]);
    log.goal = toText(data["goal"]);
    log.startedAt = Number(data["startedAt"]) || 0;
    const entries: unknown[] = Array.isArray(data["entries"]) ? data["entries"] : [];
    // The slice comes first, so items that aren't records still count towards the 200 before they
    // are filtered out.
    log.#entries = entries.slice(0, MAX_LOG_SIZE).filter(isRecord).map(readEntry);
    return log;
  }
}

/**
 * Restores an entry from untyped data. An action other than "restate" is read as "advance", and
 * numbers that can't be read become 0.
 */
function readEntry(entry: Record<string, unknown>): ReplayEntry {
  const scene = entry["scene"];
  return {
    stepIndex: Number(entry["stepIndex"]) || 0,
    action: entry["action"] === "restate" ? "restate" : "advance",
    scene: isRecord(scene)
      ? { title: toText(scene["title"]), targetLabel: toText(scene["targetLabel"]) }
      : null,
    observationHash: toText(entry["observationHash"]),
    targetLabel: toText(entry["targetLabel"]),
    at: Number(entry["at"]) || 0,
  };
}

/** Returns 8 hexadecimal digits, equal for steps with the same text. */
export function stepFingerprint(scene: StepScene): string {
  // Case and outer spaces are removed from each part before joining, so " Open " and "open" give
  // the same result. The bar marks where the title ends and the label begins.
  const text = [scene.title, labelOfStep(scene)].map((it) => it.toLowerCase().trim()).join("|");
  let value = 0;
  // A rolling hash: multiply by 31, add the character code, keep the low 32 bits. Title "A"
  // without a label gives "a|": 97, then 97 × 31 + 124 = 3131, returned as 00000c3b. Math.imul and
  // >>> keep the value an exact unsigned 32-bit integer, which plain multiplication would not.
  for (let at = 0; at < text.length; at += 1)
    value = (Math.imul(value, 31) + text.charCodeAt(at)) >>> 0;
  return value.toString(16).padStart(8, "0");
}
