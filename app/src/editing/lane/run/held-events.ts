/**
 * NAME     held-events: keeps a job's events back while its start is answered
 * PURPOSE  A job's first events can come before the answer that says it has started.
 */
import type { JobEvent } from "#main/jobs/runner/types.ts";
import { answerOf, type Lane } from "../context.ts";

/** The caller hands the events on in their order, or drops them. */
export async function holdEvents<Answer>(
  lane: Lane,
  runId: string,
  work: () => Promise<Answer>,
): Promise<{ answer: Awaited<Answer> | null; events: readonly JobEvent[] }> {
  const events: JobEvent[] = [];
  lane.held.set(runId, events);
  const answer = await answerOf(work);
  lane.held.delete(runId);
  return { answer, events };
}
