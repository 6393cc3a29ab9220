/**
 * NAME     broll: shows the engine the user's own footage, and the user what it proposes
 * PURPOSE  No cutaway is ever placed without the user's answer to exactly the set that was shown.
 */
import { resolve, sep } from "node:path";
import { errorMessage } from "#main/shared/errors.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import {
  FACT_GROUPS,
  INSERT_ID,
  MAX_PROPOSALS,
  type Need,
  NEED_ID,
  SET_HASH,
} from "#main/shared/video-wire.ts";
import { clipInScope } from "../../gates/broll-scope.ts";
import { type Launch, queueFact, queueUnmet, type Runner, tagOf } from "../context.ts";
import type { BrollGate, LaunchEnd } from "../types.ts";
import { needId, recordOf } from "./scope.ts";

/** Returns an end when the user must choose first. */
export async function brollNeed(
  runner: Runner,
  launch: Launch,
  need: UnknownRecord,
  needs: readonly Need[],
): Promise<LaunchEnd | null> {
  // The id is checked first because it becomes the key under which the answer is queued.
  const id = needId(need, NEED_ID);
  const { broll } = launch.record;
  if (!broll) throw new Error("the engine asked for B-roll this job was not planned with");
  // A choice reads no clip, so only a sheet request goes on to the path check.
  if (need["kind"] === "broll-choice") return chooseBroll(launch, id, need, needs);
  // The path comes from the engine, so it is checked before the need reaches the code that reads
  // the clip.
  if (!clipInScope(need["file"], broll, { resolve, sep })) {
    throw new Error("the engine asked to read a clip outside the folders you chose");
  }
  // A sheet that can't be drawn is queued as not met, so the launch goes on either way.
  await drawSheet(runner, launch, id, need);
  return null;
}

async function drawSheet(
  runner: Runner,
  launch: Launch,
  id: string,
  need: UnknownRecord,
): Promise<void> {
  const { record, signal } = launch;
  const draw = runner.laneNeeds["broll-sheet"];
  if (!draw) throw new Error("the engine asked for a sheet, which this app did not offer");
  const group = FACT_GROUPS["broll-sheet"];
  // A sheet that is already made is only queued by its tag, not drawn twice.
  if (launch.made.has(tagOf(group, id))) return queueAgain(launch, tagOf(group, id));
  try {
    const sheet = await draw(need, { jobId: record.id, outDir: record.outDir, signal });
    // Thrown inside the try, so a useless answer becomes an unmet need and does not fail the job.
    if (!isRecord(sheet)) throw new Error("the sheet gave no answer");
    queueFact(launch, { group, key: id, value: sheet });
  } catch (error) {
    // After a stop the error is passed on, or the engine would be told that the sheet itself had
    // failed.
    if (signal.aborted) throw error;
    queueUnmet(launch, { kind: "broll-sheet", id }, errorMessage(error));
  }
}

function queueAgain({ queue }: Launch, tag: string): void {
  if (!queue.includes(tag)) queue.push(tag);
}

/** Ends the launch with the card, unless the user has answered this very set. */
function chooseBroll(
  launch: Launch,
  id: string,
  need: UnknownRecord,
  needs: readonly Need[],
): LaunchEnd | null {
  // The user's answer is tied to this hash, so a request without a valid one can't be matched to
  // any answer.
  const { set_hash } = need;
  if (typeof set_hash !== "string" || !SET_HASH.test(set_hash)) {
    throw new Error("the engine asked about B-roll without naming the proposals");
  }
  const gate = brollGateOf(id, set_hash, need);
  const choice = launch.record.brollChoice;
  // Without a cutaway there is nothing to ask.
  const accept = gate.proposals.length === 0 ? [] : choice?.set_hash === set_hash && choice.accept;
  // An empty array is truthy, so a set without proposals passes here with accept as []. No choice,
  // or one for another hash, gives undefined or false and leads to the card.
  if (accept) {
    const value = { set_hash, accept };
    queueFact(launch, { group: FACT_GROUPS["broll-choice"], key: id, value });
    return null;
  }
  // The other needs go first. The engine asks for the choice again.
  if (needs.some(({ kind }) => kind !== "broll-choice")) return null;
  return { status: "waiting", broll: gate };
}

/**
 * Copies the proposals field by field, so nothing else the engine sent reaches the card. Entries
 * without a valid id go before the cut to MAX_PROPOSALS and take no place in it.
 */
function brollGateOf(
  id: string,
  set_hash: string,
  { coverage, proposals }: UnknownRecord,
): BrollGate {
  return {
    id,
    set_hash,
    coverage: isNumber(coverage) ? coverage : null,
    proposals: (Array.isArray(proposals) ? proposals : [])
      .map(recordOf)
      .filter(({ id: insert }) => typeof insert === "string" && INSERT_ID.test(insert))
      .slice(0, MAX_PROPOSALS)
      .map((it) => ({
        id: textOf(it["id"], 8),
        said: textOf(it["said"], 40),
        clip: textOf(it["clip"], 8),
        name: textOf(it["name"], 80),
        at_s: numberOf(it["at_s"]),
        dur_s: numberOf(it["dur_s"]),
        src_in_s: numberOf(it["src_in_s"]),
        confidence: numberOf(it["confidence"]),
        seen: textOf(it["seen"], 120),
        why: textOf(it["why"], 160),
        sound: it["sound"] === true,
      })),
  };
}

/**
 * Each run of control characters becomes one space before the cut, so "a", newline, tab, "b" turns
 * into "a b" and max counts the cleaned text.
 */
const textOf = (value: unknown, max: number): string =>
  (typeof value === "string" ? value : "").replace(/\p{Cc}+/gu, " ").slice(0, max);
/**
 * Null keeps a missing number apart from a real 0.
 */
const numberOf = (value: unknown): number | null => (isNumber(value) ? value : null);
