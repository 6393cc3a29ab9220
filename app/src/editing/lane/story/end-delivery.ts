/**
 * NAME     end-delivery: ends the delivery of a film or of sorted clips
 * SCOPE    endDelivery takes the run's last step, and sendDelivered tells the window
 */
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";

interface Ended {
  /** How the import went. Null when nothing was imported. */
  status: string | null;
  /** What was left open, without the import. */
  left: string[];
  /** What the user is told was left open. */
  gaps: string[];
}

/** Returns null for a run that can't end now. */
export function endDelivery(lane: Lane, run: EditRun): Ended | null {
  const delivery = (run.delivery ??= { gaps: [] });
  const status = delivery.import?.status ?? null;
  const isUnverified = status === "unverified";
  const left = [...delivery.gaps];
  const ending = { type: "finish", gaps: left.length, unverified: isUnverified ? 1 : 0 };
  if (!step(lane, run, ending).ok) return null;
  run.deliveredAt = lane.deps.clock.now();
  void persist(lane, run);
  const gaps = isUnverified ? [...left, "import-unverified"] : left;
  record(lane, run, { type: "postcondition", ...(status && { verdict: status }), gaps });
  return { status, left, gaps };
}

export function sendDelivered(
  { deps }: Lane,
  { id, state }: EditRun,
  { left, status }: Ended,
  movie: string | null = null,
): void {
  deps.send({ type: "delivered", runId: id, state, gaps: left, import: status, movie });
}
