/**
 * NAME     steering: lets the user talk to Moxel while a task runs
 * PURPOSE  A stop aborts the run, a correction replans it, and a question parks it until it is answered.
 * SCOPE    TaskSteering and describeStep, for the hands-free conversation
 * NOTES    No caller yet. Never executes and never consents: it only calls back into the caller's own veto and replan
 *          paths.
 */
import { EventEmitter } from "node:events";
import { type Deferred, deferred } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { classifyInterjection, type InterjectionVerdict } from "./talk-intent/index.ts";

type Said = [{ text: string }];

interface SteeringEvents {
  stop: Said;
  correction: Said;
  hold: Said;
  tangent: Said;
  resume: [];
  detached: [];
}

export interface SteeringOptions {
  onStop?: () => void;
  onCorrection?: (text: string) => void;
  classify?: (text: string) => InterjectionVerdict;
}

export class TaskSteering extends EventEmitter<SteeringEvents> {
  readonly #options: SteeringOptions;
  #hold: Deferred<void> | null = null;
  #active = true;

  constructor(options: SteeringOptions = {}) {
    super();
    this.#options = options;
  }

  get holding(): boolean {
    return this.#hold !== null;
  }

  /** Returns the function that a run calls between steps. It returns a promise while the run must wait. */
  gate(): () => Promise<void> | undefined {
    return () => this.#hold?.promise;
  }

  handleUserTurn(text: string): InterjectionVerdict {
    const { classify = classifyInterjection, onStop, onCorrection } = this.#options;
    const verdict = classify(text);
    if (!this.#active) return verdict;
    if (verdict.kind === "stop" || verdict.kind === "correction") {
      this.release(); // a parked run could not notice that it is being aborted
      this.emit(verdict.kind, { text });
      attempt(() => (verdict.kind === "stop" ? onStop?.() : onCorrection?.(text)));
    } else if (verdict.kind === "question") {
      this.#hold ??= deferred();
      this.emit("hold", { text });
    } else this.emit("tangent", { text });
    return verdict;
  }

  /** Call when the answer to a question has been spoken. */
  answered(): void {
    if (!this.#hold) return;
    this.release();
    this.emit("resume");
  }

  release(): void {
    this.#hold?.resolve();
    this.#hold = null;
  }

  /** Call when the task has ended. From then on a turn is only classified. */
  detach(): void {
    this.#active = false;
    this.release();
    this.emit("detached");
  }
}

/** The spoken line for one plan step. */
export function describeStep(step: unknown): string {
  if (!isRecord(step)) return "";
  const target = toText(step["target"]).trim();
  switch (step["verb"]) {
    case "click":
      return target ? `Clicking ${target}.` : "Clicking.";
    case "type":
      return target ? `Typing into ${target}.` : "Typing.";
    case "press":
      return `Pressing ${toText(step["key"]) || "the key"}.`;
    case "scroll":
      return target ? `Scrolling ${target}.` : "Scrolling.";
    case "wait":
      return "Giving it a moment.";
    default:
      return target ? `Working on ${target}.` : "";
  }
}
