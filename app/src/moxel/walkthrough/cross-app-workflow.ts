/**
 * NAME     cross-app-workflow: a task that leads through several apps
 * PURPOSE  For any frontmost app, decides what to show: the app to switch to, the control to use,
 *          or completion.
 * SCOPE    CrossAppWorkflow; createWorkflows, the registry for this run. Pure: callers read the
 *          screen and paint.
 * NOTES    Switching apps never ends a workflow. Pass only successful reads as observations.
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { isRecord, toText } from "#main/shared/values.ts";

export const MAX_PHASES = 20;

/** The condition that ends a phase automatically. Without one, the user confirms it. */
export type DoneWhen = { manual: true } | { appears: string } | { disappears: string };

export interface Phase {
  /** Any app when empty. */
  app: string;
  title: string;
  /** The control to point at. */
  targetLabel: string | null;
}
interface KeptPhase extends Phase {
  doneWhen: DoneWhen;
}

export interface WorkflowObservation {
  app?: string;
  targets?: readonly { label?: string }[];
  /** Time of the read, in epoch milliseconds. */
  at?: number;
}

export type Directive =
  | { kind: "switch-app"; needApp: string; from: string; phase: Phase }
  | { kind: "point"; phase: Phase; targetLabel: string }
  | { kind: "waiting"; phase: Phase }
  | { kind: "advance"; completedPhase: Phase; next: Phase; done: false }
  /** The optional fields are set when a phase just completed the workflow. */
  | { kind: "done"; completedPhase?: Phase; next?: null; done?: true };

export interface WorkflowSnapshot {
  id: string;
  goal: string;
  status: "active" | "done";
  index: number;
  total: number;
  currentPhase: Phase | null;
  completed: readonly CompletedPhase[];
  phases: readonly Phase[];
}
export interface CompletedPhase {
  title: string;
  app: string;
  at: number;
}

let lastId = 0;

export class CrossAppWorkflow {
  readonly id: string;
  readonly goal: string;
  readonly phases: readonly KeptPhase[];
  index = 0;
  /** The oldest first. */
  readonly completed: CompletedPhase[] = [];
  status: WorkflowSnapshot["status"];
  readonly #clock: Pick<Clock, "now">;

  /** `definition`: an unvalidated {id, goal, phases}, from a page or another module. */
  constructor(definition: unknown, clock: Pick<Clock, "now"> = systemClock) {
    const { id, goal, phases } = isRecord(definition) ? definition : {};
    this.id = toText(id) || String(++lastId);
    this.goal = toText(goal).trim();
    this.phases = Array.isArray(phases) ? phases.slice(0, MAX_PHASES).map(readPhase) : [];
    this.status = this.phases.length > 0 ? "active" : "done";
    this.#clock = clock;
  }

  currentPhase(): Phase | null {
    const phase = this.#current();
    return phase && shown(phase);
  }

  observe({ app = "", targets = [], at }: WorkflowObservation): Directive {
    const phase = this.#current();
    if (!phase) return { kind: "done" };
    if (!appMatches(phase.app, app)) {
      return { kind: "switch-app", needApp: phase.app, from: app, phase: shown(phase) };
    }
    if (phaseSatisfied(phase, { targets })) return this.#complete(phase, at);
    const { targetLabel } = phase;
    return targetLabel && labelPresent(targets, targetLabel)
      ? { kind: "point", phase: shown(phase), targetLabel }
      : { kind: "waiting", phase: shown(phase) };
  }

  /** Marks the current phase done at the user's request. */
  confirm(): Directive {
    const phase = this.#current();
    return phase ? this.#complete(phase) : { kind: "done" };
  }

  end(): void {
    this.status = "done";
  }

  toJSON(): WorkflowSnapshot {
    const { id, goal, status, index, phases, completed } = this;
    return {
      id,
      goal,
      status,
      index,
      total: phases.length,
      currentPhase: this.currentPhase(),
      completed: [...completed],
      phases: phases.map(shown),
    };
  }

  #current(): KeptPhase | null {
    return this.status === "active" ? (this.phases[this.index] ?? null) : null;
  }

  #complete(phase: KeptPhase, at = this.#clock.now()): Directive {
    this.completed.push({ title: phase.title, app: phase.app, at });
    this.index += 1;
    const completedPhase = shown(phase);
    const next = this.#current();
    if (next) return { kind: "advance", completedPhase, next: shown(next), done: false };
    this.end();
    return { kind: "done", completedPhase, next: null, done: true };
  }
}

function readPhase(value: unknown, place: number): KeptPhase {
  const { app, title, targetLabel, doneWhen } = isRecord(value) ? value : {};
  return {
    app: toText(app).trim(),
    title: toText(title).trim() || `Step ${place + 1}`,
    targetLabel: toText(targetLabel).trim() || null,
    doneWhen: readCondition(doneWhen),
  };
}

function readCondition(value: unknown): DoneWhen {
  const { manual, appears, disappears } = isRecord(value) ? value : {};
  if (manual !== true && toText(appears).trim()) return { appears: toText(appears) };
  if (manual !== true && toText(disappears).trim()) return { disappears: toText(disappears) };
  return { manual: true };
}

function shown({ app, title, targetLabel }: Phase): Phase {
  return { app, title, targetLabel };
}

// ---- matching observations ----

/** "Notes" matches com.apple.Notes. An empty `want` matches any app. */
export function appMatches(want: string, front: string): boolean {
  const [wanted, there] = [fold(want), fold(front)];
  if (!wanted) return true;
  return there !== "" && (there.includes(wanted) || wanted.includes(there));
}

export function labelPresent(targets: readonly { label?: string }[], want: string): boolean {
  const wanted = fold(want);
  return wanted !== "" && targets.some(({ label = "" }) => label.toLowerCase().includes(wanted));
}

export function phaseSatisfied(
  { doneWhen }: { doneWhen?: DoneWhen },
  { targets = [] }: WorkflowObservation,
): boolean {
  if (!doneWhen) return false;
  if ("appears" in doneWhen) return labelPresent(targets, doneWhen.appears);
  return "disappears" in doneWhen && !labelPresent(targets, doneWhen.disappears);
}

function fold(text: string): string {
  return text.trim().toLowerCase();
}

// ---- registry ----

export interface Workflows {
  /** Replaces any workflow with the same id. */
  startWorkflow(definition: unknown): CrossAppWorkflow;
  getWorkflow(id: unknown): CrossAppWorkflow | null;
  /** The oldest first. */
  listWorkflows(): CrossAppWorkflow[];
  /** Returns whether the workflow existed. */
  endWorkflow(id: unknown): boolean;
}

export function createWorkflows(clock?: Pick<Clock, "now">): Workflows {
  const kept = new Map<string, CrossAppWorkflow>();
  return {
    startWorkflow(definition) {
      const workflow = new CrossAppWorkflow(definition, clock);
      kept.delete(workflow.id); // delete first, so that a replacement moves to the end
      kept.set(workflow.id, workflow);
      return workflow;
    },
    getWorkflow: (id) => kept.get(toText(id)) ?? null,
    listWorkflows: () => [...kept.values()],
    endWorkflow(id) {
      const workflow = kept.get(toText(id));
      workflow?.end();
      return workflow !== undefined && kept.delete(workflow.id);
    },
  };
}
