/**
 * NAME     needs: carries out what the engine asks of this computer
 * PURPOSE  The engine reads no file of the user's. It lists what it wants, and gets it as facts.
 * SCOPE    answerNeeds. Returns an end when the user must answer first.
 */
import { GatewayError } from "#main/services/gateway/errors.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { FACT_GROUPS, type Need, NEED_ID } from "#main/shared/video-wire.ts";
import {
  keepUnsent,
  type Launch,
  queueFact,
  queueUnmet,
  type Runner,
  savePending,
  tagOf,
} from "../context.ts";
import { askBudget } from "../planning/budget-question.ts";
import { allowMore, openRun, roomOf } from "../planning/metered-runs.ts";
import type { LaneNeedKind, LaunchEnd } from "../types.ts";
import { brollNeed } from "./broll.ts";
import { askFirst } from "./confirm.ts";
import { laneNeedInScope, needId } from "./scope.ts";
import { hearClip, hearRecording, measureRecording } from "./sound.ts";
import { writeResults } from "./write-results.ts";

/** A need that is asked for this often has no end. */
const MAX_AGAIN = 5;
const MAX_ERROR = 200;
const MAX_KEPT_BYTES = 1024 * 1024;

export async function answerNeeds(
  runner: Runner,
  launch: Launch,
  needs: readonly Need[],
): Promise<LaunchEnd | null> {
  for (const need of needs) {
    if (launch.signal.aborted) return { status: "stopped", reason: "stopped" };
    if (isAnswered(launch, need)) continue;
    const end = await answer(runner, launch, need, needs);
    if (end) return end;
    await keepAnswer(runner, launch);
  }
  return null;
}

/** Many large facts are saved with the next step only: each save takes the whole record. */
async function keepAnswer(runner: Runner, launch: Launch): Promise<void> {
  const { made, queue } = launch;
  const bytes = queue.reduce((sum, tag) => sum + (made.get(tag)?.bytes ?? 0), 0);
  if (bytes > MAX_KEPT_BYTES && !launch.written) return;
  keepUnsent(launch);
  await savePending(runner, launch).catch(() => {}); // the next step saves it again
}

async function answer(
  runner: Runner,
  launch: Launch,
  need: Need,
  needs: readonly Need[],
): Promise<LaunchEnd | null> {
  // eslint-disable-next-line typescript/switch-exhaustiveness-check -- the editing lane answers the others
  switch (need.kind) {
    case "transcript":
      await hearRecording(runner, launch, need);
      return null;
    case "features":
      await measureRecording(runner, launch, need);
      return null;
    case "write":
      writeResults(launch, need);
      return null;
    case "run":
      return payForMore(runner, launch);
    case "approve":
      return null; // goes with the status "stopped"
    case "revision":
      return { status: "done", revision: need };
    case "gate":
      return { status: "waiting", gate: need };
    case "confirm":
      await askFirst(runner, launch, { ...need });
      return null;
    case "broll-sheet":
    case "broll-choice":
      return brollNeed(runner, launch, { ...need }, needs);
    default:
      await laneNeed(runner, launch, { ...need });
      return null;
  }
}

async function payForMore(runner: Runner, launch: Launch): Promise<LaunchEnd | null> {
  if (roomOf(launch) < 1) {
    const yes = await askBudget(runner, launch, { more: 1 });
    if (!yes) return { status: "stopped", reason: "budget" };
    allowMore(launch, yes);
  }
  await openRun(runner, launch);
  return null;
}

/** True when the fact is there already. It is sent once more. */
function isAnswered(launch: Launch, need: Need): boolean {
  const tag = tagOfNeed(need);
  const fact = tag ? launch.made.get(tag) : undefined;
  if (!fact || !tag || !isForSet(fact.value, need)) return false;
  if (launch.queue.includes(tag)) return true; // the steps so far had no room for it
  if (++fact.again > MAX_AGAIN) throw new Error("the engine keeps asking for the same thing");
  launch.queue.push(tag);
  return true;
}

/** An answer to other cutaways answers none of these. */
function isForSet(value: unknown, need: Need): boolean {
  return need.kind !== "broll-choice" || (isRecord(value) && value["set_hash"] === need.set_hash);
}

function tagOfNeed(need: Need): string | null {
  if (need.kind === "transcript" || need.kind === "features") return tagOf(need.kind, need.key);
  const group = groupOf(need.kind);
  return group && "id" in need && typeof need.id === "string" ? tagOf(group, need.id) : null;
}

function groupOf(kind: string): string | undefined {
  const groups: ReadonlyMap<string, string> = new Map(Object.entries(FACT_GROUPS));
  return groups.get(kind);
}

async function laneNeed(runner: Runner, launch: Launch, need: UnknownRecord): Promise<void> {
  const { record, signal } = launch;
  const kind = String(need["kind"]);
  const id = needId(need, NEED_ID);
  const group = groupOf(kind);
  const make = isLaneKind(kind) ? runner.laneNeeds[kind] : undefined;
  if (!group || !make)
    throw new Error(`the engine asked for ${kind}, which this app did not offer`);
  laneNeedInScope(record, need);
  try {
    const made = await make(need, { jobId: record.id, outDir: record.outDir, signal });
    const isSound = kind === "clip-audio" || kind === "tracks";
    const value = isSound ? await hearClip(runner, launch, need, made) : made;
    if (!isRecord(value)) throw new Error("that gave no answer");
    queueFact(launch, { group, key: id, value });
  } catch (error) {
    if (signal.aborted || isServiceFailure(error)) throw error;
    queueUnmet(launch, { kind, id }, errorMessage(error).slice(0, MAX_ERROR));
  }
}

/** These refuse one clip's sound, and would do so again. */
const CLIP_REFUSALS: ReadonlySet<string> = new Set(["upstream_refused", "bad_response"]);

/** No fault of the clip's: once the user has acted or waited, it can be heard. */
const isServiceFailure = (error: unknown): boolean =>
  error instanceof GatewayError && error.action !== null && !CLIP_REFUSALS.has(error.code);

const isLaneKind = (kind: string): kind is LaneNeedKind => Object.hasOwn(FACT_GROUPS, kind);
