/**
 * NAME     guide: leads the user through steps that only their own hand can do in an editor
 * PURPOSE  Each step is said and pointed at once it is reached. Nothing is clicked or typed.
 * SCOPE    runGuide, over a cross-app walkthrough
 */
import { startAwakeTime } from "#main/editing/operator/awake-time.ts";
import type { CrossAppWorkflow, Directive } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";

const POLL_MS = 1500;
const LIMIT_MS = 5 * 60_000;
/** A label that was on screen all along counts as done after this long. */
const HOLD_MS = 30_000;

export interface GuideStep {
  title: string;
  /** The control to point at. */
  targetLabel: string;
  /** On screen once the step is done. The next step's target, if absent. */
  doneLabel?: string;
}
export interface GuideDefinition {
  goal: string;
  phases: readonly GuideStep[];
}
export interface ScreenLabels {
  app: string;
  targets: readonly { label: string }[];
}
export interface GuideIo {
  clock: Clock;
  start: (definition: object) => CrossAppWorkflow;
  /** Null when the screen can't be read. */
  observe: () => Promise<ScreenLabels | null>;
  paint?: (walkthrough: CrossAppWorkflow, directive: Directive) => void;
  /** `done` settles once the line was heard or cut off. */
  say: (line: string) => { done?: Promise<unknown> | null } | void;
  end?: (walkthrough: CrossAppWorkflow) => void;
}
export interface GuideEnd {
  status: "shown" | "failed";
  /** Takes the guidance off the screen. */
  end: () => void;
}

export function labelOn(label: string | undefined, { targets }: ScreenLabels): boolean {
  const wanted = label?.trim().toLowerCase();
  return Boolean(wanted) && targets.some((one) => one.label.toLowerCase().includes(wanted ?? ""));
}

export async function runGuide(
  { goal, phases }: GuideDefinition,
  { clock, start, observe, paint, say, end }: GuideIo,
): Promise<GuideEnd> {
  const doneLabels = phases.map(({ doneLabel }, at) => doneLabel ?? phases[at + 1]?.targetLabel);
  const walkthrough = start({
    goal,
    phases: phases.map(({ title, targetLabel }) => ({
      title,
      targetLabel,
      doneWhen: { manual: true }, // it only points; the steps advance here
    })),
  });
  const close = () => attempt(() => end?.(walkthrough));
  const last = phases.length - 1;
  const stepNow = () => Math.min(walkthrough.index, last);
  const limit = startAwakeTime(clock, LIMIT_MS);
  let said = -1;
  let saidAt = clock.now();
  let wasMissing = false;

  for (;;) {
    const seen = (await observe().catch(() => null)) ?? { app: "", targets: [] };
    if (walkthrough.status === "done") return { status: "failed", end: close }; // ended elsewhere
    const directive = walkthrough.observe({ ...seen, targets: [...seen.targets] });
    attempt(() => paint?.(walkthrough, directive));
    if (said === stepNow() && isDone(said, seen)) {
      if (said === last) return { status: "shown", end: close };
      walkthrough.confirm();
    }
    const step = stepNow();
    if (said !== step) {
      const title = phases[step]?.title ?? "";
      const line = said < 0 ? `${goal}. ${title}.` : `${title}.`;
      await Promise.resolve(say(line)?.done).catch(() => {}); // the next line waits for this one
      said = step;
      saidAt = clock.now();
      wasMissing = !labelOn(doneLabels[step], seen);
    }
    if (step === last && !doneLabels[step]) return { status: "shown", end: close };
    if (limit.isOver()) {
      if (step === last) return { status: "shown", end: close };
      close();
      return { status: "failed", end: close };
    }
    await sleep(clock, POLL_MS);
  }

  function isDone(step: number, seen: ScreenLabels): boolean {
    const label = doneLabels[step];
    if (!label) return false;
    if (!labelOn(label, seen)) {
      wasMissing = true;
      return false;
    }
    return wasMissing || clock.now() - saidAt >= HOLD_MS;
  }
}
