/**
 * NAME     snapshots: reads a delivered edit back, as its words or as its timeline
 */
import { createLog } from "#main/shared/log.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { Runner } from "../context.ts";
import { capsNow } from "../needs/caps.ts";
import { backendFor } from "../planning/start.ts";
import { refused, type Refused } from "../types.ts";
import { deliveredForm } from "./delivered-form.ts";
import { findJob } from "./revise.ts";

const log = createLog("video-jobs");

export type Snapshot = { ok: true; snapshot: UnknownRecord } | Refused;

/** Saves nothing of the answer. */
export async function readSnapshot(
  runner: Runner,
  jobId: string,
  kind: "transcript" | "timeline",
): Promise<Snapshot> {
  // A running job is refused here, so a snapshot is asked for only between launches.
  const found = await findJob(runner, jobId);
  if ("error" in found) return found;
  const record = deliveredForm(found);
  if (!record) return refused("the edit is not delivered yet");
  const backend = backendFor(runner, record);
  if ("error" in backend) return backend;
  const caps = capsNow(runner);
  // The timeline is asked for by name and the words with a bare true. An empty caps list is left
  // out.
  const body = {
    state: record.state,
    snapshot: kind === "timeline" ? kind : true,
    ...(caps.length > 0 && { caps }),
    render_spec: runner.renderSpec,
  };
  // A rejected step is logged and becomes null, which fails the check below, so the caller gets a
  // refusal and not a rejection.
  const answer = await backend.engine.step(body).catch((error: unknown) => {
    log.warn("no snapshot:", error);
    return null;
  });
  const snapshot = isRecord(answer) ? answer["snapshot"] : null;
  // A timeline that comes when the transcript was asked for gives true === false and is refused. A
  // snapshot with another kind, or none, passes as the transcript.
  const isAsked = isRecord(snapshot) && (snapshot["kind"] === "timeline") === (kind === "timeline");
  return isAsked ? { ok: true, snapshot } : refused(`the edit’s ${kind} could not be read`);
}
