/**
 * NAME     story: sorts a pile of clips, and makes a film of them
 * PURPOSE  It works with what the computer tells of the clips, and fails on what it doesn't know.
 * SCOPE    planStory and stepStory, for the engine
 */
import { isCount, isRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import type {
  Estimate,
  Facts,
  JobSummary,
  Need,
  StoryParams,
  TimelineSnapshot,
} from "#main/shared/video-wire.ts";
import { Refused } from "../../refusals.ts";
import { takeAnswers } from "./answers.ts";
import { skipCounts } from "./board.ts";
import { changeBoard, opsInWords } from "./changes.ts";
import { eventName, filmSnapshot, filmsOf } from "./files.ts";
import { materialOf, newMemory, type StoryMemory } from "./memory.ts";
import { nextTurn, stagesOf, storyboardOf, tryAgain, type Turn } from "./stages.ts";

const MAX_CLIPS = 2000;

/**
 * Goes by the `kind` tag alone, the one that `newMemory` writes.
 */
export const isStory = (memory: object): memory is StoryMemory =>
  "kind" in memory && memory.kind === "story";

/**
 * Checks the request and makes the memory that `stepStory` later works on. Nothing is approved or
 * paid here.
 */
export function planStory(
  id: string,
  params: UnknownRecord,
): { memory: StoryMemory; estimate: Estimate } | { errors: string[] } {
  const { story, clips, outDir } = params;
  // A check that passes leaves false, which the filter drops, so the errors come back together and
  // not one by one. A count of 0 or 2001 clips is an error, 2000 is not.
  const errors = [
    !(typeof story === "string" && story) && "The story has no name.",
    !(isCount(clips) && clips > 0 && clips <= MAX_CLIPS) && "The story has no clips to read.",
    typeof outDir !== "string" && "The story has no folder.",
  ].filter((error) => typeof error === "string");
  if (errors.length > 0) return { errors };
  const memory = newMemory(id, params as unknown as StoryParams);
  // A job of 200 clips is put at 5 + 10 = 15 seconds.
  return {
    memory,
    estimate: { budget: 0, messages: 0, p50_s: 5 + Math.round(Number(clips) / 20) },
  };
}

export type StoryTurn = Turn & { messages?: number };

/** `charge` pays for one agent message, unless it was paid already. */
export function stepStory(
  memory: StoryMemory,
  body: UnknownRecord,
  charge: (work: string, run: string) => void,
): StoryTurn | { snapshot: TimelineSnapshot } {
  const { approve, revise, snapshot, facts, caps, restart } = body;
  // A snapshot returns before approvals, answers and payment are looked at, and is refused until
  // the storyboard has its yes.
  if (snapshot) {
    const film = snapshot === "timeline" && memory.isBoardApproved ? filmSnapshot(memory) : null;
    if (!film) throw new Refused("invalid_request");
    return { snapshot: film };
  }
  // This stands before the approval, so a computer without the "story" capability can't have a yes
  // recorded or a message charged.
  if (!Array.isArray(caps) || !caps.includes("story")) {
    return { status: "failed", reason: "this computer can’t tell what the clips show" };
  }
  // Taken before `paid` runs, so a yes counts for the work of the same step.
  if (isRecord(approve)) takeApproval(memory, approve);
  const given: Facts = isRecord(facts) ? facts : {};
  if (restart === true) {
    // What came of a half-written file is gone with the app.
    for (const { next } of Object.values(memory.writes)) next.at = 0;
    tryAgain(memory);
  }
  takeAnswers(memory, given);
  // `change` isn't given `charge`, so a step that brings a change bills nothing itself.
  if (isRecord(revise)) return change(memory, revise);
  return paid(memory, nextTurn(memory), body, charge);
}

/** A yes names the card that it answers. An earlier yes may come again. */
function takeApproval(memory: StoryMemory, { credits, plan_hash }: UnknownRecord): void {
  const { card } = memory;
  const hash = String(plan_hash);
  // A hash that was accepted before skips the card, so a repeated yes can't raise the revision
  // twice. A yes without a hash only sets the amount.
  if (plan_hash !== undefined && !memory.accepted.includes(hash)) {
    // The hash must be the waiting card's and the credits must cover it: 1 credit for a card of 2
    // is refused, before anything in memory has changed.
    if (card?.hash !== hash || !isCount(credits) || credits < card.credits) {
      throw new Refused("plan_changed");
    }
    memory.accepted.push(hash);
    memory.card = null;
    if (card.gate === "storyboard") memory.isBoardApproved = true;
    // The waiting choices become the current ones. The revision is part of the key in `writes`, so
    // going from 1 to 2 means that `film-2` has yet to be written. What was spent so far is
    // settled and no longer counts against the new approval.
    if (card.gate === "revision" && memory.next) {
      memory.choices = memory.next;
      memory.next = null;
      memory.revision += 1;
      memory.settledSpend = memory.spent;
    }
  }
  // The amount replaces the earlier one and isn't added to it.
  if (isCount(credits)) memory.approved = credits;
}

const CHANGE_STAGES = ["story", "cut", "film"];
/** What it costs to have words read. The storyboard's own controls are free. */
const WORDS_CALLS = 1;

function change(memory: StoryMemory, { ops, request }: UnknownRecord): StoryTurn {
  // Without an entry for this revision the film isn't finished, so while a new revision is being
  // made a further change is turned away.
  const isFinished = memory.writes[`film-${memory.revision}`]?.done === true;
  if (!isFinished && memory.card?.gate !== "storyboard") {
    return { status: "invalid", reason: "The film isn’t ready for a change." };
  }
  const material = materialOf(memory);
  const given = Array.isArray(ops) ? ops : opsInWords(material, memory.choices, String(request));
  const changed = "blocked" in given ? given : changeBoard(material, memory.choices, given);
  // A blocked change returns before this function writes to memory.
  if ("blocked" in changed) return { status: "failed", reason: changed.blocked };
  const calls = Array.isArray(ops) ? 0 : WORDS_CALLS;
  memory.changes += 1;
  // Before the film is made, a change takes effect at once, and the cost of reading words adds up
  // over the changes.
  if (!isFinished) {
    memory.choices = changed.choices;
    memory.extra += calls;
    return nextTurn(memory);
  }
  // A finished film keeps its choices until the yes, and only this change's cost counts.
  memory.extra = calls;
  memory.next = changed.choices;
  // The count of changes goes into the hash, so the same choices offered again get a new hash and
  // need a yes of their own.
  const version = [memory.id, memory.changes, changed.choices];
  const hash = `sha256:${sha256(JSON.stringify(version))}`;
  // One credit for a change by controls, two for one in words.
  const credits = 1 + calls;
  memory.card = { gate: "revision", hash, credits };
  const need: Need = { kind: "revision", plan_hash: hash, credits, stages: CHANGE_STAGES };
  return { status: "need", needs: [need] };
}

function paid(
  memory: StoryMemory,
  turn: Turn,
  { run_id, run_room }: UnknownRecord,
  charge: (work: string, run: string) => void,
): StoryTurn {
  if (!turn.pay) return turn;
  const { work, messages } = turn.pay;
  const total = memory.spent + messages;
  // With 3 spent, none settled and 3 approved, one more message makes 4 and stops the job. Had
  // those 3 been settled, only 1 would count.
  if (memory.approved < total - memory.settledSpend) {
    return { status: "stopped", reason: "budget", needs: [{ kind: "approve", credits: total }] };
  }
  // Asked before the first charge, so a run with too little room pays for no part of the work. A
  // run that doesn't tell its room counts as having enough.
  if (typeof run_id !== "string" || Number(run_room ?? messages) < messages) {
    return { status: "need", needs: [{ kind: "run" }] };
  }
  // The key is built from job, work and number, so it stays the same when a step is repeated. If a
  // charge throws, `paid` and `spent` are still as they were.
  for (let message = 1; message <= messages; message += 1) {
    charge(`${memory.id}:${work}:${message}`, run_id);
  }
  memory.paid.push(work);
  memory.spent = total;
  return { status: "working", messages, pay: turn.pay };
}

/**
 * Parts that the job hasn't reached are left out, since spreading false or null adds no key. After
 * a revision is agreed, `story` is gone until that revision's film is done.
 */
export function summaryOf(memory: StoryMemory): JobSummary {
  const { params, clips, events, price, spent, approved, writes, revision } = memory;
  const stages = stagesOf(memory);
  // Each stage that isn't done counts for 5 seconds, so three left give 15.
  const left = stages.filter(({ status }) => status !== "done").length;
  const isRead = events.length > 0;
  const isFilm = params.kind === "story";
  const cameras = [...new Set(clips.map(({ camera }) => camera))];
  const film = writes[`film-${revision}`];
  const board = isFilm && memory.paid.includes("story") ? storyboardOf(memory) : null;
  const event = eventName(memory);
  return {
    kind: isFilm ? "video-story" : "video-organise",
    title: `${isFilm ? "Film from" : "Organise"} ${params.story}`,
    stages,
    done: stages.length - left,
    eta: left > 0 ? { p50_s: left * 5 } : null,
    spent,
    budget: approved,
    ...(isRead && {
      organise: {
        event: [event],
        clips: clips.length,
        raw_s: Math.round(clips.reduce((sum, { duration }) => sum + duration, 0)),
        cameras: cameras.length,
        skipped: skipCounts(clips),
      },
    }),
    ...(price && { price }),
    ...(isRead && { questions: clockQuestions(memory, cameras) }),
    ...(board && { storyboard: board }),
    ...(film?.done && { story: { ...storyFacts(memory, film.paths[0] ?? ""), event } }),
  };
}

/** A camera whose clips have no time can't be put in order with the others. */
function clockQuestions({ clips }: StoryMemory, cameras: readonly string[]) {
  if (cameras.length < 2) return [];
  // One clip with a time is enough to spare a camera the question.
  return cameras
    .filter((camera) => clips.every((clip) => clip.camera !== camera || clip.at === null))
    .map((camera) => ({ kind: "camera-clock", camera }));
}

function storyFacts(memory: StoryMemory, file: string) {
  const projects = Object.fromEntries(filmsOf(memory).map(({ kind, project }) => [kind, project]));
  return { file, projects, revision: memory.revision, footage: storyboardOf(memory).footage };
}
