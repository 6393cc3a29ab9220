/**
 * NAME     find-target: finds the app in which a job goes on
 * PURPOSE  A job works only in apps that the task names, or that the user has allowed.
 * SCOPE    findTarget, for the job runner
 */
import { knownApp, openPermit, sameApp } from "#main/agents/gates/open-target/index.ts";
import type { FoundApp } from "#main/moxel/routing/tasks/agent.ts";
import { OPEN_NOT_INSTALLED } from "#main/platform/contract.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ComputerRunResult, RunTarget } from "../computer-loop/types.ts";
import type { CardText } from "../screen-control/computer-cards.ts";
import { appCardText, needsYouCardText } from "./job-cards.ts";
import type { Job } from "./record.ts";
import { JOB_RUN_LIMITS } from "./run-limits.ts";

export type JobEnding = Pick<ComputerRunResult, "outcome" | "reason" | "summary" | "refusal">;

export interface TargetSearch {
  job: Job;
  signal: AbortSignal;
  clock: Clock;
  /** Resolves true to carry on. */
  ask: (kind: "app" | "needs-you", card: CardText | string) => Promise<boolean>;
  /** Reads the app in front, and checks it like the target of any run. */
  readTarget: () => Promise<RunTarget | { error: string }>;
  activate: (bundle: string) => Promise<boolean>;
  resolveApp: (name: string) => Promise<FoundApp | null>;
  save: () => void;
  /** The ids of apps that were in front during this job. */
  seen: Set<string>;
}

const STOPPED: JobEnding = { outcome: "aborted", reason: "stopped" };

/** `wanted`: the id of the app to go on in, if it matters. */
export async function findTarget(
  wanted: string | null,
  search: TargetSearch,
): Promise<RunTarget | { end: JobEnding }> {
  const { job, signal, clock, ask, activate, resolveApp, seen } = search;
  const { retargetTries, activateMs } = JOB_RUN_LIMITS;
  for (let tries = 1; tries <= retargetTries; tries++) {
    if (signal.aborted) return { end: STOPPED };
    const front = await search.readTarget().catch(() => ({ error: "unread" }));
    if (!("error" in front)) {
      const isWanted = wanted === null || sameApp(front.bundle, wanted) || tries > 1;
      if (isWanted) {
        if (!job.inScope(front.bundle) && !(await allowed(front, search)))
          return { end: signal.aborted ? STOPPED : { outcome: "aborted", reason: "app-declined" } };
        seen.add(front.bundle.toLowerCase());
        return front;
      }
    } else if (front.error === "needs-you") {
      if (await ask("needs-you", needsYouCardText(""))) continue;
      return { end: signal.aborted ? STOPPED : { outcome: "aborted", reason: "needs-you" } };
    }

    const id = wanted ?? job.apps[0]?.bundle ?? "";
    if (!(await activate(id).catch(() => false)) && !seen.has(id.toLowerCase())) {
      const listed = job.apps.find(({ bundle }) => sameApp(bundle, id));
      const name = (listed ?? knownApp(id))?.name;
      const found = name && (await resolveApp(name).catch(() => null));
      if (name && found && found.bundle === null)
        return { end: { outcome: "failed", refusal: { told: OPEN_NOT_INSTALLED, app: name } } };
    }
    const isOver = await sleep(clock, activateMs, signal).then(
      () => false,
      () => true,
    );
    if (isOver) return { end: STOPPED };
  }
  return { end: { outcome: "failed", reason: "target-lost" } };
}

/** Puts an app on the job's list if the task names it or the user allows it. */
async function allowed(front: RunTarget, { job, ask, save }: TargetSearch): Promise<boolean> {
  const permit = openPermit(job.task);
  const isNamed =
    permit?.any === false &&
    permit.apps.some((app) => sameApp(front.bundle, app) || sameApp(front.app, app));
  if (!isNamed && !(await ask("app", appCardText(front.app)))) return false;
  job.addApp({ bundle: front.bundle, name: front.app });
  save();
  return true;
}
