/**
 * NAME     sink: what the office can be asked to show
 * PURPOSE  The feed and the video team speak to the office through this alone.
 * SCOPE    Types
 */
import type { Sim, TaskFields, TaskPatch, TaskResult } from "./sim/index.ts";
import type { DeskAction } from "./video-team/run-words.ts";

/** A video edit as its card shows it. */
export interface DeskCard {
  runId: string;
  title: string;
  line: string;
  state: string;
  /** The edit has not ended. */
  live: boolean;
  actions: readonly { id: DeskAction; label: string }[];
  /** What the team did, once the user has asked. */
  story: readonly string[] | null;
}

export interface Sink {
  addTask(task: TaskFields): unknown;
  updateTask(id: string, patch: TaskPatch): unknown;
  finishTask(id: string, result: TaskResult): unknown;
  dropTask(id: string): unknown;
  /** Shows an edit's card, or refreshes it. */
  setRun(runId: string, card: DeskCard): unknown;
  dropRun(runId: string): unknown;
}

/** What others may ask of the office's tasks. */
export interface TaskSink extends Pick<Sim, "addTask" | "updateTask" | "finishTask" | "dropTask"> {
  readonly sim: Sim;
}

export interface TeamOptions {
  /** In milliseconds. */
  now?: () => number;
  /** Whether Moxel's life is switched on. */
  life?: () => boolean;
  /** Whether the app can carry out an action now. One that it cannot has no button. */
  can?: (action: DeskAction) => boolean;
}
