/**
 * NAME     recording: a walkthrough's steps as a file that can be kept and passed on
 * PURPOSE  A finished walkthrough can be reloaded, or exported as Markdown.
 * SCOPE    WalkthroughRecording, recordingFromSession
 */
import { randomBytes } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { boundsOf } from "#main/screen/ax/reader/normalize.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord, recordsIn, toText, type UnknownRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { CompletedStep } from "./types.ts";

/**
 * Written into the file by toJSON. Both fromJSON and listed accept exactly this number, so raising
 * it makes files saved earlier load as null and drop out of the listing.
 */
export const RECORDING_VERSION = 1;
/**
 * Enforced in three places: addStep refuses further steps, while fromJSON and recordingFromSession
 * keep the first 200 and drop the rest.
 */
export const MAX_RECORDING_STEPS = 200;

export interface RecordedStep {
  index: number;
  title: string;
  targetLabel: string;
  narrate: string;
  msg: string;
  bounds: Box | null;
  /** Epoch milliseconds. */
  timestamp: number;
  observationHash: string;
}

export interface RecordingFile {
  version: number;
  id: string;
  title: string;
  goal: string;
  app: string;
  author: string;
  createdAt: number;
  /**
   * Derived from steps when writing. fromJSON ignores it and counts its own steps, whereas listed
   * reports the stored number without looking at the steps.
   */
  stepCount: number;
  steps: RecordedStep[];
}

export interface RecordingListEntry {
  id: string;
  title: string;
  goal: string;
  stepCount: number;
  createdAt: number;
  /**
   * The bare file name, so a caller has to join it with the folder before passing it to load.
   */
  file: string;
}

type Head = Pick<RecordingFile, "id" | "title" | "goal" | "app" | "author" | "createdAt">;

export class WalkthroughRecording {
  readonly version = RECORDING_VERSION;
  readonly id: string;
  readonly title: string;
  readonly goal: string;
  readonly app: string;
  readonly author: string;
  createdAt: number;
  steps: RecordedStep[] = [];
  /**
   * Not part of the file, so a recording from fromJSON or recordingFromSession is stopped and
   * addStep returns false until startRecording is called.
   */
  #recording = false;

  /**
   * The ?? fallbacks replace only a missing id or time. An empty id and a createdAt of 0, which
   * fromJSON passes for absent values, are kept and not replaced by a new id or the current time.
   */
  constructor({ id, title = "", goal = "", app = "", author = "", createdAt }: Partial<Head> = {}) {
    this.id = id ?? newId();
    this.title = title;
    this.goal = goal;
    this.app = app;
    this.author = author;
    this.createdAt = createdAt ?? Date.now();
  }

  /**
   * Resets the creation time but keeps the steps already there, so starting again after a stop
   * appends to them.
   */
  startRecording(): void {
    this.#recording = true;
    this.createdAt = Date.now();
  }

  stopRecording(): void {
    this.#recording = false;
  }

  get isRecording(): boolean {
    return this.#recording;
  }

  /** Returns false when not recording or when full. */
  addStep(step: Partial<Omit<RecordedStep, "index" | "timestamp">>): boolean {
    if (!this.#recording || this.steps.length >= MAX_RECORDING_STEPS) return false;
    // The length before the push is the new step's zero-based index. The time is set here, and
    // stepOf cuts the texts to their limits.
    this.steps.push(stepOf({ ...step, timestamp: Date.now() }, this.steps.length));
    return true;
  }

  toJSON(): RecordingFile {
    const { version, id, title, goal, app, author, createdAt } = this;
    // Copies each step, so changing a field of the result leaves the recording alone. The copy is
    // shallow: a bounds object is still shared.
    const steps = this.steps.map((step) => ({ ...step }));
    const stepCount = steps.length;
    return { version, id, title, goal, app, author, createdAt, stepCount, steps };
  }

  static fromJSON(data: unknown): WalkthroughRecording | null {
    if (!isRecord(data) || data["version"] !== RECORDING_VERSION) return null;
    const recording = new WalkthroughRecording({
      id: toText(data["id"]),
      title: toText(data["title"]),
      goal: toText(data["goal"]),
      app: toText(data["app"]),
      author: toText(data["author"]),
      createdAt: Number(data["createdAt"]) || 0,
    });
    // Slicing before the mapping keeps readStep's fallback index below 200. A steps value that
    // isn't a list does not make loading fail.
    recording.steps = recordsIn(data["steps"]).slice(0, MAX_RECORDING_STEPS).map(readStep);
    return recording;
  }

  toMarkdown(): string {
    const { title, goal, app, author, id, createdAt, steps } = this;
    // An untitled recording goes by its goal. With neither, the front matter and the heading each
    // use their own fixed text.
    const name = title || goal;
    return [
      "---",
      `name: ${name || "Untitled Recording"}`,
      `description: Recorded walkthrough for ${goal || "unknown goal"}`,
      `author: ${author || "moxel-recorder"}`,
      "version: 1.0.0",
      "source: recording",
      `recording_id: ${id}`,
      `app: ${app}`,
      `created_at: ${new Date(createdAt).toISOString()}`,
      `step_count: ${steps.length}`,
      "---",
      "",
      `# ${name || "Walkthrough"}`,
      "",
      ...(goal ? [`**Goal:** ${goal}`] : []),
      ...(app ? [`**App:** ${app}`] : []),
      "",
      "## Steps",
      "",
      ...steps.flatMap((step) => {
        // An empty label makes the whole expression an empty string, so neither the arrow nor a
        // pair of empty backticks is printed.
        const target = step.targetLabel && ` → \`${step.targetLabel}\``;
        // Indexes start at 0 and the printed list at 1. The number comes from the step itself, so
        // a loaded step prints its stored index and not its place in the list.
        const line = `${step.index + 1}. **${step.title}**${target}`;
        // The three spaces of indentation keep the message inside its numbered item; without them
        // Markdown may end the list item there.
        return step.msg ? [line, `   ${step.msg}`] : [line];
      }),
      "",
    ].join("\n");
  }

  /** Returns the file's path. Throws on a file system error. */
  save(folder: string): string {
    // The id may come from a loaded file, so it is reduced to its last segment first: "../../evil"
    // gives evil.json. An id of "" or ".." leaves nothing and gives recording.json, a path that
    // such recordings share within one folder.
    const path = join(folder, `${fileName(this.id) || "recording"}.json`);
    writeFileAtomicSync(path, JSON.stringify(this.toJSON(), null, 2));
    return path;
  }

  /** Null for another version; throws when the file can't be read. */
  static load(path: string): WalkthroughRecording | null {
    // JSON.parse throws too, so text that isn't valid JSON rejects the call just as an unreadable
    // file does; listRecordings skips both.
    return WalkthroughRecording.fromJSON(JSON.parse(readFileSync(path, "utf8")));
  }

  /** Newest first. Unreadable files are skipped. */
  static listRecordings(folder: string): RecordingListEntry[] {
    // A folder that can't be read gives an empty list. In the next step, flatMap turns each null
    // from listed into nothing, which filters and maps in one pass.
    return filesOf(folder)
      .flatMap((file) => listed(folder, file) ?? [])
      .sort((a, b) => b.createdAt - a.createdAt);
  }
}

/** Returns a stopped recording of the session's steps so far. */
export function recordingFromSession(
  session: {
    goal: string;
    lastObservation: { app: string } | null;
    stepsCompleted: readonly CompletedStep[];
  } | null,
): WalkthroughRecording | null {
  if (!session) return null;
  const { goal, lastObservation, stepsCompleted } = session;
  const recording = new WalkthroughRecording({
    title: goal,
    goal,
    app: lastObservation?.app ?? "",
  });
  // The session's completed steps carry just a title and a time here, so stepOf fills the label,
  // texts, bounds and hash with empty values.
  recording.steps = stepsCompleted
    .slice(0, MAX_RECORDING_STEPS)
    .map(({ title, at }, index) => stepOf({ title, timestamp: at }, index));
  return recording;
}

/**
 * Keeps only the last path segment of an untrusted name, so that the file stays inside its folder.
 */
export function fileName(name: string): string {
  // Splits on both kinds of slash whatever the platform, so a name written on Windows is cut the
  // same way elsewhere.
  const last = name.split(/[\\/]/).at(-1) ?? "";
  // Matches the empty string and names made of dots alone, such as "." and "..", which would point
  // to a folder. The caller gets "" and picks its own default.
  return /^\.*$/.test(last) ? "" : last;
}

/**
 * Used for new steps, whose texts it shortens. Steps read from a file go through readStep, which
 * leaves their lengths as they are.
 */
function stepOf(step: Partial<RecordedStep>, index: number): RecordedStep {
  return {
    index,
    title: cutText(step.title ?? "", 120),
    targetLabel: cutText(step.targetLabel ?? "", 120),
    narrate: cutText(step.narrate ?? "", 200),
    msg: cutText(step.msg ?? "", 240),
    bounds: step.bounds ?? null,
    timestamp: step.timestamp ?? 0,
    observationHash: step.observationHash ?? "",
  };
}

/**
 * Turns one untyped record into a complete step, with empty text or 0 for what is missing. The
 * place in the list stands in for an index that isn't a number.
 */
function readStep(step: UnknownRecord, place: number): RecordedStep {
  const { index, timestamp } = step;
  return {
    index: typeof index === "number" ? index : place,
    title: toText(step["title"]),
    targetLabel: toText(step["targetLabel"]),
    narrate: toText(step["narrate"]),
    msg: toText(step["msg"]),
    bounds: boundsOf(step["bounds"]),
    timestamp: Number(timestamp) || 0,
    observationHash: toText(step["observationHash"]),
  };
}

/**
 * Reads just what a list entry needs, without building a recording. The title falls back to the
 * goal and then to the file name, so an entry has something to show.
 */
function listed(folder: string, file: string): RecordingListEntry | null {
  try {
    const data: unknown = JSON.parse(readFileSync(join(folder, file), "utf8"));
    if (!isRecord(data) || data["version"] !== RECORDING_VERSION) return null;
    const goal = toText(data["goal"]);
    return {
      id: toText(data["id"]),
      title: toText(data["title"]) || goal || file,
      goal,
      stepCount: Number(data["stepCount"]) || 0,
      createdAt: Number(data["createdAt"]) || 0,
      file,
    };
  } catch {
    // One broken file is left out, and the rest of the folder is still listed.
    return null;
  }
}

function filesOf(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => name.endsWith(".json"));
  } catch {
    return [];
  }
}

function newId(): string {
  // Six random bytes each become one base-36 digit by their remainder: 37 gives "1" and 255 gives
  // "3". They keep apart ids made in the same millisecond.
  const chance = Array.from(randomBytes(6), (byte) => (byte % 36).toString(36)).join("");
  return `rec-${Date.now().toString(36)}-${chance}`;
}
