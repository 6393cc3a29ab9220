/**
 * NAME     acts: what a Moxel of the team is seen doing for a video edit
 * PURPOSE  With Moxel's life on, each acts out what the job has really reported.
 * SCOPE    learnAct, actNow, isCheered
 */
import { attempt } from "../../common/attempt.ts";
import type { TeamRole } from "../../common/team-stages.ts";
import { MoxelPerform } from "../../moxel/character/perform/index.ts";
import { MoxelWorld } from "../../moxel/character/world/index.ts";
import { countsOf, type Entry } from "./entries.ts";
import { isAsking, isDelivering } from "./roles.ts";

type Signal = Parameters<typeof MoxelPerform.performanceFor>[0];

/** Without an event that shows anything, the last activity stays. */
export function learnAct(entry: Entry, role: TeamRole): void {
  const { underWay } = countsOf(entry, role);
  const { jobId, runId, state } = entry;
  let act: string | null | undefined;
  if (underWay)
    act = actFor({
      kind: "stage",
      jobId: jobId ?? "",
      stage: { id: underWay.id, step: "start" },
    });
  else if (role === "operator" && state && isDelivering(state))
    act = actFor({ kind: "state", runId: runId ?? "", state });
  if (act !== undefined) entry.acts.set(role, act);
}

/** Returns undefined if nothing is to be said, and null for plain work at the desk. */
export function actNow(
  { state, runId, acts }: Entry,
  role: TeamRole,
  { life, sent }: { life: boolean; sent: string | null },
): string | null | undefined {
  const back = sent === null ? undefined : null;
  if (!life) return back;
  const asks = isAsking(state) && state && actFor({ kind: "state", runId: runId ?? "", state });
  return asks || acts.get(role) || back;
}

/** An edit with gaps is delivered with a nod. */
export function isCheered({ runId, state, movie }: Entry): boolean {
  const gaps = state === "delivered-with-gaps";
  const signal = {
    kind: "delivered",
    runId: runId ?? "",
    gaps,
    movie: movie !== null,
    state: state ?? "",
  } as const;
  const performance = attempt(() => MoxelPerform.performanceFor(signal));
  return !performance || performance.gesture === "cheer";
}

/** Returns undefined for a signal that changes nothing. */
function actFor(signal: Signal): string | null | undefined {
  const performance = attempt(() => MoxelPerform.performanceFor(signal));
  if (!performance) return undefined;
  return MoxelWorld.stateById(performance.state)?.id ?? null;
}
