/**
 * NAME     engine: plans and steps video jobs as the real engine does, for development
 * PURPOSE  Cuts, captions and project files are computed from the recording's own sound and words.
 * SCOPE    plan and step, for edits of one recording. Those of a pile of clips are in `story`.
 * NOTES    Opens no file. A job's whole memory travels in its sealed state.
 */
import { basename, extname } from "node:path";
import { type Rational, rational } from "#main/editing/fcp/media-time.ts";
import { isCount, isRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import type {
  Capability,
  EditParams,
  Estimate,
  Facts,
  JobSummary,
  Need,
  PlanResponse,
  Stage,
  StepResponse,
  StepStatus,
  TimelineSnapshot,
} from "#main/shared/video-wire.ts";
import { fill } from "#main/editing/premiere/colour-proof/harvest.ts";
import { STEPS_PER_MESSAGE } from "../grants.ts";
import { Refused } from "../refusals.ts";
import { placedAngles } from "./edit/angles.ts";
import { brollNote, type BrollState, brollNeeds, placedCutaways, takeBroll } from "./edit/broll.ts";
import { cuesOf, languagesOf, subtitles, translated } from "./edit/captions.ts";
import { changeByHand, changeInWords, type Change, type EditState } from "./changes.ts";
import { edgeKey, keptOf, lengthOf, type Recording, removalsOf, without } from "./edit/cuts.ts";
import { cutByHand, namesHands, timelineOf, unpacked } from "./projects/hand-timeline.ts";
import { cutOwnProject, type OwnCut, titlesOnCuts } from "./projects/own-project.ts";
import { leftOut } from "./left-out.ts";
import {
  type Hearing,
  hasVoice,
  heardIn,
  listenNeeds,
  newHearing,
  strangerTo,
  takeHearing,
  voiceOf,
} from "./hearing/listening.ts";
import { musicOf } from "./edit/music.ts";
import { fcpxml, xmeml } from "./projects/project-files.ts";
import { withStyle } from "./reference-style.ts";
import {
  isPunched,
  type Looks,
  lookNeed,
  punchInsOf,
  shotsOf,
  takeLooks,
} from "./edit/punch-ins.ts";
import { nextPiece, type ResultFile } from "./result-files.ts";
import { chaptersOf, textsOf } from "./edit/screen-texts.ts";
import { seal, unseal } from "./sealed-state.ts";
import { keptSteps, skinNote } from "./edit/skin.ts";
import { checkProject } from "./projects/skin-check.ts";
import type { Delivered } from "./edit/delivered.ts";
import { timelineSnapshot, transcriptSnapshot } from "./snapshots.ts";
import type { StoryMemory } from "./story/memory.ts";
import { isStory, planStory, stepStory, summaryOf as storySummaryOf } from "./story/index.ts";
import {
  facesId,
  type SkinLooks,
  takeTouchUp,
  touchUpNeed,
  touchUpOf,
  wantsTouchUp,
} from "./edit/touch-up.ts";
import { soundsOf, targetOf } from "./edit/voice-level.ts";

/**
 * Each started block of this length costs a message, once for the edit and once more per caption
 * language. `priceOf` adds one on top: 700 s with two languages is 1 + 3 * 3 = 10.
 */
const SECONDS_PER_MESSAGE = 300;
const BUSY = { reason: "busy", retry_after_s: 0.1 };

/**
 * A step unseals this, the helpers below change it in place, and `answer` seals it again. A step
 * that throws hands out no new state, so the app can send the old one again and nothing is half
 * done.
 */
interface Memory {
  id: string;
  params: EditParams;
  /**
   * Replaced by the number in a new yes, not added to it.
   */
  approved: number;
  /**
   * Runs on over all versions of the job, while `paid` goes back to zero when a change is
   * approved.
   */
  spent: number;
  /** The part of `spent` that is for the version that is being made. */
  paid: number;
  /**
   * Worked out anew by `takeFacts`: true once `listenNeeds` has nothing left to ask, which
   * includes a transcript that failed.
   */
  heard: boolean;
  hearing: Hearing;
  /** Quiet frame edges for the cuts. A null one couldn't be measured. */
  edges: Record<string, number | null>;
  /**
   * The choices as last approved. Cuts, punch-ins and files aren't stored but derived from this by
   * `deliveredOf`. A change is tried on a copy and gets here through `takeApproval`.
   */
  edit: EditState;
  /** A LUT of the grade lies in the edit's folder. */
  isGraded: boolean;
  /**
   * Path of the LUT that the app reported. It can be null although `isGraded` is true, when the
   * answer carried no path.
   */
  lut: string | null;
  /** The edit was made and paid for. */
  isCut: boolean;
  /** How many changes were made since the plan. */
  changes: number;
  /** A change in words that waits for the user's own timeline. */
  asked: UnknownRecord | null;
  /** A priced change that waits for its yes. */
  change: {
    hash: string;
    credits: number;
    edit: EditState;
    stages: string[];
    own: OwnProject | null;
  } | null;
  /** The project that this version's cuts go into. Null for a version that is made anew. */
  own: OwnProject | null;
  /**
   * How the last asked change fared: priced, blocked or failed. An approval clears it.
   */
  revision: JobSummary["revision"] | null;
  isStopped: boolean;
  broll: BrollState;
  looks: Looks;
  skin: SkinLooks;
  /** Why a stage failed. */
  failed: Record<string, string>;
  /**
   * Where writing goes on: the file's index and the place within it. It moves when the app reports
   * `written`. A restart resets `at` alone, so the file at `i` begins again and the index stays.
   */
  next: { i: number; at: number };
  isWritten: boolean;
}

/**
 * Kept when the user's export came with a request, is no longer than `MAX_OWN`, and the job has
 * `patchMode`. Without it the project file is made anew.
 */
interface OwnProject {
  /** The user's export, gzipped and in base64. */
  timeline: string;
  /** The edit as the user had it there. */
  before: EditState;
  /** The answer about what hangs on a part that goes. Null until it was asked. */
  keepsTitles: boolean | null;
}

/** What a test or a developer wants to go wrong. */
export interface VideoTrouble {
  /** Steps of an edit that are put off. */
  busy: number;
  /** Messages that the next edit costs beyond its price. */
  overrun: number;
}

export interface VideoEngineDeps {
  /** Charges one agent message to the run. Throws when it has no room. */
  charge: (account: string, run: string) => void;
  newId: () => string;
  /** False where no recogniser is installed. Recordings are then cut only at their pauses. */
  canHear?: () => boolean;
}

/**
 * `charged` and `trouble` live in this closure and are shared by all accounts and jobs of one
 * engine. Everything else about a job comes in with its state, so the steps themselves hold no
 * session.
 */
export function createVideoEngine({ charge, newId, canHear = () => true }: VideoEngineDeps) {
  /** What was charged. A step that is sent again costs nothing more. */
  const charged = new Set<string>();
  const trouble: VideoTrouble = { busy: 0, overrun: 0 };

  // Call this last. The state is sealed here, so a change made to `memory` afterwards is lost.
  function answer(account: string, memory: Memory, status: StepStatus, more: object = {}) {
    return { state: seal(account, memory), summary: summaryOf(memory), status, ...more };
  }

  /** Pays for a message under a name. Sent again, the same step costs nothing more. */
  function chargeOnce(account: string, work: string, run: string): void {
    if (charged.has(work)) return;
    // Charged before it is noted: when `charge` throws for want of room, the name stays free and
    // the same work can be charged to a later run.
    charge(account, run);
    charged.add(work);
  }

  /** What a step carried is taken all the same: the app doesn't send it again. */
  function isBusy(): boolean {
    if (trouble.busy === 0) return false;
    trouble.busy -= 1;
    return true;
  }

  function storyAnswer(account: string, memory: StoryMemory, body: UnknownRecord) {
    // The story's work goes through the same `chargeOnce`, so a repeated story step is free as
    // well. The memory is sealed below, after `stepStory` has had its turn with it.
    const turn = stepStory(memory, body, (work, run) => chargeOnce(account, work, run));
    if ("snapshot" in turn) return turn;
    const { pay, ...more } = turn;
    const summary = storySummaryOf(memory);
    const calls = pay && { calls: pay.messages * STEPS_PER_MESSAGE };
    return { state: seal(account, memory), summary, ...more, ...calls };
  }

  return {
    /** For the next steps. */
    arrange: (next: Partial<VideoTrouble>): void => void Object.assign(trouble, next),

    plan(account: string, body: UnknownRecord): PlanResponse {
      const given = body["params"];
      // Jobs made of several clips leave here for the story planner. Their state is told apart
      // again by `isStory` at the top of `step`.
      if (isRecord(given) && (given["kind"] === "story" || given["kind"] === "organise")) {
        const planned = planStory(newId(), given);
        if ("errors" in planned) return planned;
        const { memory, estimate } = planned;
        return { state: seal(account, memory), summary: storySummaryOf(memory), estimate };
      }
      const params = readParams(body["params"]);
      // Errors come back as an object without `file`. A recording without a file name is among the
      // errors, so past this line the name is there.
      if (!("file" in params)) return params;
      const memory: Memory = {
        id: newId(),
        params,
        approved: 0,
        spent: 0,
        paid: 0,
        heard: false,
        hearing: newHearing(),
        edges: {},
        isGraded: false,
        lut: null,
        edit: {
          choices: {
            clarity: params.scope === "captions-only" ? "off" : (params.clarity ?? "medium"),
            pauses: params.pauses !== false,
            fillers: params.fillers !== false,
            retakes: params.retakes !== false,
          },
          hand: { restored: [], tightened: {}, cut: [] },
          fixes: [],
          captions: params.captions?.burn !== false,
          punches: { removed: [], added: [] },
        },
        isCut: false,
        changes: 0,
        asked: null,
        change: null,
        own: null,
        revision: null,
        isStopped: false,
        broll: { seen: [], unseen: [], cutaways: null },
        looks: { faces: {}, jumps: {} },
        skin: {},
        failed: canHear() ? {} : { transcript: "no recogniser is installed here" },
        next: { i: 0, at: 0 },
        isWritten: false,
      };
      const messages = priceOf(params);
      // The budget leaves two messages of slack over the price. For 700 s without translations: 4
      // messages, a budget of 6, and 20 + 140 = 160 s as the expected time.
      const estimate: Estimate = {
        budget: messages + 2,
        messages,
        p50_s: Math.round(20 + params.source.duration_s / 5),
      };
      return { state: seal(account, memory), summary: summaryOf(memory), estimate };
    },

    // The app calls this over and over, and each call goes as far as the first thing that is
    // lacking. The order carries meaning: yes or change first, then the facts, listening, cut
    // edges, grade, payment, and after that the questions and pictures that shape the files. A
    // need is found anew from the memory each time, so an unanswered one is simply asked again.
    step(account: string, body: UnknownRecord): StepResponse {
      const memory = unseal(account, String(body["state"])) as Memory | StoryMemory;
      if (isStory(memory)) return storyAnswer(account, memory, body);
      const { approve, revise, snapshot } = body;
      // A snapshot is a pure look: it returns before facts, approvals or charges are taken, and
      // gives back no new state.
      if (snapshot) {
        const edit = deliveredOf(memory);
        return {
          snapshot:
            snapshot === "timeline"
              ? timelineSnapshot(edit, Number(body["render_spec"] ?? 1), onlyInEditor(memory))
              : transcriptSnapshot(edit),
        };
      }
      const facts: Facts = isRecord(body["facts"]) ? body["facts"] : {};
      if (body["restart"] === true) memory.next.at = 0; // what came of a file is gone with the app
      if (isRecord(approve)) takeApproval(memory, approve);
      if (isRecord(revise)) {
        // The user's timeline is fetched when the request speaks of work done by hand and the app
        // can export one. For an edit that isn't written yet there is nothing to fetch, and
        // `readChange` turns the request down.
        const needsTimeline = can(body, "timeline") && namesHands(revise["request"]);
        if (needsTimeline && memory.isWritten) {
          memory.asked = revise;
          // Made from the job and its change count, so the same question keeps its id when the
          // step is sent again.
          const id = sha256(`${memory.id}:${memory.changes}`).slice(0, 32);
          const needs: Need[] = [{ kind: "timeline", id, project: projectOf(memory) }];
          return answer(account, memory, "need", { needs });
        }
        const { status, more } = readChange(memory, revise, newId);
        return answer(account, memory, status, more);
      }
      // Runs before every check below, because they decide by what it stores: `heard`, `edges`,
      // `failed`, `isWritten`.
      takeFacts(memory, facts);
      const { asked } = memory;
      if (asked) {
        // Cleared before the answer is read. With or without a timeline the wait ends here, and
        // the next step doesn't take the old request up again.
        memory.asked = null;
        const timeline = timelineOf(facts.timelines);
        if (!timeline) {
          const why = facts.unmet?.find(({ kind }) => kind === "timeline")?.error ?? "";
          return answer(account, memory, blockedByHand(memory, why).status);
        }
        const { status, more } = readChange(memory, asked, newId, timeline);
        return answer(account, memory, status, more);
      }
      // Placed after `takeFacts`, so the facts of a step that is put off are already in the sealed
      // state it returns.
      if (isBusy()) return answer(account, memory, "working", BUSY);
      if (!memory.heard) return answer(account, memory, "need", { needs: unheardOf(memory) });

      // Edges are measured before payment, while the cuts are still open. An approved change sets
      // `isCut` back to false, and then just the cuts without a measured edge are asked for.
      const edges = memory.isCut || !can(body, "refine") ? null : refineNeed(memory);
      if (edges) return answer(account, memory, "need", { needs: [edges] });
      const grade = can(body, "grade") ? gradeNeed(memory) : null;
      if (grade) return answer(account, memory, "need", { needs: [grade] });

      if (!memory.isCut) {
        // The overrun stays in the price until the version is paid in full, so a payment spread
        // over several steps keeps one goal.
        const price = priceOf(memory.params) + trouble.overrun;
        const run = body["run_id"];
        if (memory.approved < price) {
          // The job's total, with what earlier versions cost.
          const needs: Need[] = [{ kind: "approve", credits: memory.spent - memory.paid + price }];
          return answer(account, memory, "stopped", { reason: "budget", needs });
        }
        // A long recording costs more than one run holds.
        const owed = price - memory.paid;
        // Without a run there is no room at all. A run that doesn't tell its room is taken to hold
        // everything that is owed.
        const room = typeof run === "string" ? Number(body["run_room"] ?? owed) : 0;
        if (typeof run !== "string" || room < 1) {
          return answer(account, memory, "need", { needs: [{ kind: "run" }] });
        }
        const messages = Math.min(owed, room);
        // The names count on from what is paid. With a price of 11 and room for 4, this step
        // charges 1 to 4 and the next run starts at 5. `memory.paid` must stay still during the
        // loop, as the end is computed from it. If a charge throws halfway, the old state is sent
        // again and `chargeOnce` skips the part that went through.
        for (let paid = memory.paid + 1; paid <= memory.paid + messages; paid += 1) {
          chargeOnce(account, `${memory.id}:${memory.changes}:${paid}`, run);
        }
        memory.paid += messages;
        memory.spent += messages;
        // Until the whole price is paid the step answers "working" and the next call comes back to
        // this block. With the last message the cut counts as made.
        memory.isCut = memory.paid >= price;
        if (memory.isCut) trouble.overrun = 0;
        const calls = messages * STEPS_PER_MESSAGE;
        return answer(account, memory, "working", { calls, messages });
      }
      // Settled before any file is made, since `filesOf` builds the user's own project by the
      // answer. A change of mind between two pieces would join halves of different files.
      const question = memory.isWritten ? null : titleQuestion(memory, body["answers"]);
      if (question) return answer(account, memory, "need", { needs: [question] });
      const look = memory.isWritten || !can(body, "frames") ? null : lookOf(memory);
      if (look) return answer(account, memory, "need", { needs: [look] });
      const cutaways = memory.isWritten || !can(body, "broll") ? [] : brollOf(memory);
      if (cutaways.length > 0) return answer(account, memory, "need", { needs: cutaways });
      // The files are computed anew for each piece. `memory.next` isn't moved here: until the app
      // reports the piece as written, the same one is asked for again.
      const need = memory.isWritten ? null : nextPiece("results", filesOf(memory), memory.next);
      if (need) return answer(account, memory, "need", { needs: [need] });
      return answer(account, memory, "done");
    },
  };
}

/** A yes to a change names its hash. Only then is the next version made. */
function takeApproval(memory: Memory, { credits, plan_hash }: UnknownRecord): void {
  // Taken even when no change waits, which is how the first version gets its yes.
  if (isCount(credits)) memory.approved = credits;
  const { change } = memory;
  // A yes to an older or withdrawn change has another hash and starts nothing.
  if (!change || plan_hash !== change.hash) return;
  if (memory.approved < change.credits) throw new Refused("plan_changed");
  // Raising `changes` gives the new version its own charge names, question ids and revision
  // number. Without it, `chargeOnce` would take the new messages for ones already paid. Hearing,
  // edges, looks and footage are left as they are, so what was measured needn't be asked again.
  Object.assign(memory, {
    edit: change.edit,
    own: change.own,
    change: null,
    revision: null,
    changes: memory.changes + 1,
    paid: 0,
    isCut: false,
    isWritten: false,
    next: { i: 0, at: 0 },
  } satisfies Partial<Memory>);
}

/** What the user did in their own editor can't be read, so nothing is changed over it. */
function blockedByHand(memory: Memory, why: string): { status: StepStatus; more: object } {
  // A change that was priced earlier is withdrawn too, so a late yes can't make it over the user's
  // own work.
  memory.change = null;
  memory.revision = { status: "blocked", blocked: [{ ask: "your own changes", why }] };
  return { status: "done", more: {} };
}

/** Reads and prices a change. The edit stays as it was delivered. */
function readChange(
  memory: Memory,
  { ops, request }: UnknownRecord,
  newId: () => string,
  timeline: string | null = null,
): { status: StepStatus; more: object } {
  if (!memory.isWritten) return { status: "invalid", more: { reason: "The edit isn’t ready." } };
  // A copy, so that a change that is refused, blocked or never approved leaves the delivered edit
  // untouched.
  const edit = structuredClone(memory.edit);
  if (timeline) {
    const cut = cutByHand(timeline, deliveredOf(memory));
    if (!cut) return blockedByHand(memory, "the recording is not played there in a way I can read");
    // The user's own cuts become part of the edit first. `made` below is then the edit as it
    // stands in their editor, and the request is read against that.
    edit.hand.cut.push(...cut);
  }
  const made = deliveredOf({ ...memory, edit });
  // A list of operations is applied as it is given. Anything else is read as words.
  const change: Change = Array.isArray(ops)
    ? changeByHand(edit, ops, made)
    : changeInWords(edit, String(request), made);
  // Whatever comes of this request, the one priced before it no longer waits for a yes.
  memory.change = null;
  if ("invalid" in change) {
    memory.revision = { status: "failed", error: "not_in_edit" };
    return { status: "failed", more: { reason: change.invalid } };
  }
  if ("blocked" in change) {
    memory.revision = { status: "blocked", blocked: change.blocked };
    return { status: "done", more: {} };
  }
  // The fresh id makes the hash differ even for the same request asked twice, so a yes fits just
  // the offer it was given for.
  const hash = sha256(`${memory.id}:${memory.changes}:${newId()}:${JSON.stringify(change)}`);
  const credits = priceOf(memory.params);
  // A longer export isn't kept, and neither is one of a job without `patchMode`. The change itself
  // goes ahead, with a project made anew.
  const isOwn = timeline !== null && timeline.length <= MAX_OWN && memory.params.patchMode === true;
  const own = isOwn ? { timeline, before: edit, keepsTitles: null } : null;
  memory.change = { hash, credits, ...change, own };
  memory.revision = { status: "priced" };
  const { stages } = change;
  const needs: Need[] = [{ kind: "revision", plan_hash: hash, credits, stages }];
  return { status: "need", more: { needs } };
}

// ---- The user's own project

/** The job's whole memory travels with each step. */
const MAX_OWN = 512 * 1024;
/** A cut's edge moves a little when it is measured again. */
const EDGE_S = 0.25;

/** Null for a change that does more than cut. */
function ownCutOf(memory: Memory): OwnCut | null {
  const { own, params } = memory;
  if (!own) return null;
  const { recording, kept } = deliveredOf(memory);
  const before = deliveredOf({ ...memory, edit: own.before }).kept;
  const { rate } = recording;
  // The tolerance in frames: at 25 frames a second, 0.25 s is 6.25 frames.
  const edge = (EDGE_S * rate.num) / rate.den;
  // What plays now and didn't before. At 25 frames a second a piece of 6 frames passes as an edge
  // that moved, while one of 7 means that something was brought back, which cutting the old
  // project can't do.
  const isMore = without(kept, before).some(({ from, to }) => to - from > edge);
  const cuts = without(before, kept);
  if (isMore || lengthOf(cuts) === 0) return null;
  return { text: unpacked(own.timeline), params, rate, cuts };
}

/** Asks before a title of the user's goes with the part that it hangs on. */
function titleQuestion(memory: Memory, answers: unknown): Need | null {
  const { own, id, changes } = memory;
  if (!own || own.keepsTitles !== null) return null;
  // The answer arrives in a later step under this id, so it has to come out the same there. The
  // change count keeps an answer to an earlier version from counting.
  const asked = sha256(`${id}:titles:${changes}`).slice(0, 32);
  const answered = isRecord(answers) ? answers[asked] : undefined;
  const cut = ownCutOf(memory);
  const titles = cut ? titlesOnCuts(cut) : [];
  // A yes means "take them out", hence the reversal. With no titles on the cuts there is no
  // answer, and they count as kept. Storing the result ends the asking.
  if (titles.length === 0 || typeof answered === "boolean") {
    own.keepsTitles = answered !== true;
    return null;
  }
  const [first = "", ...others] = titles;
  const more = others.length > 0 ? ` and ${others.length} more` : "";
  const ask = `Take out “${first}”${more} as well?`;
  const why = "You added it to a part that this change cuts. With a no, it moves to the next part.";
  return { kind: "confirm", id: asked, ask, why, stage: "export" };
}

/** Asks for the pictures that the punch-ins are chosen by, then for what a skin touch-up is measured on. */
function lookOf(memory: Memory): Need | null {
  const { id, params, failed, skin } = memory;
  // Both kinds of look rest on faces, so once those have failed neither is asked for.
  if (failed["faces"]) return null;
  const edit = deliveredOf(memory);
  const isLooked = isPunched(params) && !failed["frames"];
  // Punch-ins come first. The touch-up is asked for when this gives nothing, be it because all is
  // answered, frames failed, or the edit has no punch-ins.
  const look = isLooked ? lookNeed(id, edit, punchingOf(memory)) : null;
  return look ?? (failed["skin"] ? null : touchUpNeed(id, edit, skin));
}

const punchingOf = ({ looks, edit }: Memory) => ({ looks, hand: edit.punches });

const brollOf = (memory: Memory): Need[] =>
  brollNeeds(memory.id, deliveredOf(memory), memory.broll);

/**
 * A step without a list of abilities counts as having none. The needs behind a missing ability are
 * skipped, and the edit goes on without them.
 */
const can = ({ caps }: UnknownRecord, cap: Capability): boolean =>
  Array.isArray(caps) && caps.includes(cap);
/**
 * Bounds one request. `refineNeed` and `takeEdges` must cut their lists at the same number,
 * because answers are matched to cuts by position. Cuts beyond it are asked for in the next round.
 */
const MAX_POINTS = 512;

/** Asks for the quietest frame near each cut that has none yet. */
function refineNeed(memory: Memory): Need | null {
  const { params, edges, failed } = memory;
  const { rate, duration } = recordingOf(memory);
  const moments = deliveredOf(memory).removals.flatMap(({ from, to }) => [from, to]);
  // `undefined` means not asked yet. A null edge was asked for and not found, so it isn't open any
  // more.
  const open = moments.filter((at) => edges[edgeKey(at)] === undefined).slice(0, MAX_POINTS);
  if (open.length === 0 || failed["refine"]) return null;
  const reach = 0.1;
  const points = open.map((at) => {
    const t = Number(edgeKey(at));
    // A window of 0.1 s to both sides, held inside the recording. With 60 s of sound, a cut at
    // 59.95 looks from 59.85 to 60, and one at 0.04 from 0 to 0.14. A cut a little past the end
    // keeps its own time as the upper bound, so `hi` doesn't fall below `t`.
    return { t, lo: Math.max(0, t - reach), hi: Math.min(Math.max(duration, t), t + reach) };
  });
  const id = sha256(JSON.stringify([memory.id, points])).slice(0, 32);
  // With a separate voice recording the quiet frames are sought there, and its offset tells how
  // its time relates to the main one.
  const voice = voiceOf(params, memory.hearing);
  const clock = voice && { offset_s: voice.offset_s, drift_ppm: 0 };
  const file = voice?.file ?? params.file;
  return { kind: "refine", id, file, rate, ...(clock && { clock }), points };
}

/**
 * DaVinci Resolve takes its grade from a LUT beside the project, and Premiere Pro from one that its own effect
 * names. The other projects carry none here.
 */
function gradeNeed({ id, params, isGraded, failed }: Memory): Need | null {
  const { editor, file, source, grade, lumetri } = params;
  const takesLut = editor === "resolve" || (editor === "premiere" && lumetri);
  // A grade that is itself a LUT needs none made, and one that was answered isn't asked for again.
  const isAsked = takesLut && grade && grade.kind !== "lut" && !isGraded;
  if (!isAsked || grade.kind === "reference" || failed["grade"]) return null;
  const { width, height, duration_s } = source;
  const { kind: mode, ...strength } = grade;
  const frame = { width, height, duration_s };
  return {
    kind: "grade",
    id: sha256(`${id}:grade`).slice(0, 32),
    mode,
    file,
    source: frame,
    ...strength,
  };
}

function takeEdges(memory: Memory, refined: Facts["refined"] = {}): void {
  const { edges } = memory;
  // The list of `refineNeed` once more, in the same order, since an answer says which point it
  // means by its place alone. It is fixed before the loop writes to `edges`.
  const moments = deliveredOf(memory).removals.flatMap(({ from, to }) => [from, to]);
  const open = moments.filter((at) => edges[edgeKey(at)] === undefined).slice(0, MAX_POINTS);
  for (const { points } of Object.values(refined)) {
    if (!Array.isArray(points)) continue;
    for (const [at, moment] of open.entries()) {
      const frame = isRecord(points[at]) ? points[at]["frame"] : null;
      // A missing or unusable frame is stored as null, not left out. Left out, it would count as
      // open and be asked for without end.
      edges[edgeKey(moment)] = isCount(frame) ? frame : null;
    }
  }
}

function recordingOf({ params, hearing, edges: measured }: Memory): Recording {
  const rate = rateOf(params) ?? { num: 25, den: 1 };
  // Cuts that couldn't be measured are dropped here, so the rest of the edit sees real frame
  // numbers and no nulls.
  const edges = Object.fromEntries(
    Object.entries(measured).flatMap(([key, frame]) => (frame === null ? [] : [[key, frame]])),
  );
  return { duration: params.source.duration_s, rate, edges, ...heardIn(params, hearing) };
}

/**
 * Derives the edit afresh from the memory, in one direction: recording, removals, what is kept,
 * punch-ins, then cutaways. It stores nothing, so a caller can pass a changed copy of the memory
 * to see what another edit would give.
 */
function deliveredOf(memory: Memory): Delivered {
  const { params, edit, hearing } = memory;
  const { language, offsets } = hearing;
  const { captionLook: style } = edit;
  const recording = recordingOf(memory);
  const removals = removalsOf(recording, edit.choices, edit.hand);
  const kept = keptOf(recording, removals);
  const punchIns = memory.failed["faces"]
    ? []
    : punchInsOf({ params, recording, kept }, punchingOf(memory));
  const delivered: Delivered = {
    params: style ? { ...params, captions: { ...params.captions, style } } : params,
    project: projectOf(memory),
    revision: revisionOf(memory),
    recording,
    removals,
    kept,
    punchIns,
    voice: voiceOf(params, hearing),
    language,
    fixes: edit.captions && !memory.failed["transcript"] ? edit.fixes : null,
    cutaways: [],
  };
  const footage = placedCutaways(delivered, memory.broll.cutaways ?? []);
  // Spans that merely touch don't clash. Beside footage from 10 to 14, an angle from 14 to 18
  // stays and one from 13 to 15 goes. The user's footage wins over a change of camera.
  const isFree = (one: { start: number; end: number }) =>
    !footage.some(({ start, end }) => start < one.end && end > one.start);
  const angles = placedAngles(delivered, offsets).filter(isFree);
  return { ...delivered, cutaways: [...footage, ...angles].toSorted((a, b) => a.start - b.start) };
}

function readParams(given: unknown): EditParams | { errors: string[] } {
  const params = isRecord(given) ? (given as unknown as EditParams) : null;
  if (!params || params.kind) return { errors: ["This engine only edits single recordings."] };
  const { source } = params;
  // A check that passes gives false, which the filter drops. The length is tested as "not above
  // zero", so a missing one or NaN fails as well.
  const errors = [
    !params.file && "The edit names no recording.",
    !rateOf(params) && "The recording’s frame rate is unknown.",
    !(source?.duration_s > 0) && "The recording’s length is unknown.",
  ].filter((error) => typeof error === "string");
  return errors.length > 0 ? { errors } : withStyle(params);
}

const rateOf = ({ source }: EditParams): Rational | null => rational(source?.fps);
/** Each translation reads all that is said once more. */
const priceOf = (params: EditParams): number =>
  1 + Math.ceil(params.source.duration_s / SECONDS_PER_MESSAGE) * (1 + languagesOf(params).length);

/**
 * A job planned as revision 3 that had two approved changes is at 5. Without a number it starts at
 * 1.
 */
const revisionOf = ({ params, changes }: Memory): number => (params.revision ?? 1) + changes;

function projectOf(memory: Memory): string {
  const { name, file } = memory.params;
  return `${name ?? basename(file, extname(file))} (Ottervale r${revisionOf(memory)})`;
}

// ---- Listening

const unheardOf = ({ params, hearing, failed }: Memory): Need[] =>
  listenNeeds(params, hearing, { isUnheard: failed["transcript"] !== undefined });

function takeFacts(memory: Memory, facts: Facts): void {
  const { refined, grades, unmet = [], written } = facts;
  // One grade is asked for per job, so the first entry is the answer. `isGraded` is set even
  // without a path, which ends the asking.
  if (grades) {
    const [grade] = Object.values(grades);
    memory.isGraded = true;
    memory.lut = isRecord(grade) && typeof grade["path"] === "string" ? grade["path"] : null;
  }
  // Edges are matched by position to the cuts they were asked for, so they are read before
  // `takeHearing` can alter the words and with them the cuts.
  if (refined) takeEdges(memory, refined);
  if (facts.faces || facts.skin) takeTouchUp(memory.id, deliveredOf(memory), memory.skin, facts);
  if (facts.frames || facts.faces) {
    // The faces measured for the skin touch-up come under an id of their own. They are taken out,
    // so that the punch-ins aren't chosen by them.
    const { [facesId(memory.id)]: _ofSkin, ...faces } = facts.faces ?? {};
    takeLooks(deliveredOf(memory), punchingOf(memory), { ...facts, faces });
  }
  if (memory.isCut && memory.params.broll) {
    takeBroll(memory.id, deliveredOf(memory), memory.broll, facts);
  }
  // Another recording that can't be heard costs only its own part.
  for (const { kind, key = "main", error } of unmet)
    if (kind !== "features" || key === "main") memory.failed[kind] = error;
  takeHearing(memory.params, memory.hearing, facts);
  // An empty list means that listening worked and found nothing. Words that haven't arrived yet
  // are undefined and don't count as a failure.
  if (memory.hearing.words?.length === 0) memory.failed["transcript"] = "no words were understood";
  // Comes after the failures are noted, since a failed transcript changes what is still to be
  // listened for.
  memory.heard = unheardOf(memory).length === 0;
  if (!written) return;
  memory.next = written.next;
  // The index has run past the last file: with three files, 3 ends the writing.
  memory.isWritten = written.next.i >= written.of;
}

// ---- Results

function filesOf(memory: Memory): ResultFile[] {
  const delivered = deliveredOf(memory);
  const { params, project, recording, kept, punchIns, fixes, cutaways, voice } = delivered;
  const { rate, duration, words } = recording;
  // Part of a frame at the end is dropped: 10.05 s at 25 frames a second is 251.25, so 251.
  const frames = Math.floor((duration * rate.num) / rate.den);
  const shots = shotsOf(kept, punchIns);
  const edit = {
    params,
    project,
    rate,
    kept: shots,
    sounds: soundsOf(delivered, shots),
    voice,
    frames,
    cutaways,
    texts: textsOf(delivered),
    chapters: chaptersOf(delivered),
    music: musicOf(params, { kept, rate }),
    touchUp: touchUpOf(params, memory.skin),
  };
  const check = checkProject(edit);
  const isPremiere = params.editor === "premiere";
  // `fixes` is null when captions are off or there is no transcript. No cues then means no
  // subtitle files, translated ones included.
  const cues = fixes ? cuesOf(words, kept, rate, params.source, fixes) : [];
  const ownCut = ownCutOf(memory);
  const keepsTitles = memory.own?.keepsTitles !== false;
  // Null when there is no export of the user's or the change does more than cut. The project is
  // then written anew below.
  const patched = ownCut && cutOwnProject(ownCut, { name: project, keepsTitles });
  return [
    {
      name: `${project}.${isPremiere ? "xml" : "fcpxml"}`,
      role: "project",
      text: patched ?? (isPremiere ? xmeml(edit, colourOf(memory)) : fcpxml(edit)),
    },
    ...(check
      ? [{ name: `${project} skin check.fcpxml`, role: "project" as const, text: check }]
      : []),
    ...(cues.length > 0
      ? [{ name: `${project}.srt`, role: "captions" as const, text: subtitles(cues) }]
      : []),
    ...(cues.length > 0 ? languagesOf(params) : []).map((language) => ({
      name: `${project} ${language}.srt`,
      role: "captions" as const,
      text: subtitles(translated(cues, language)),
    })),
  ];
}

/** What the app's own export leaves out. */
function onlyInEditor({ params, skin, isGraded }: Memory): TimelineSnapshot["held"] {
  const isTouched = keptSteps(params, touchUpOf(params, skin)).length > 0;
  return [
    ...(isTouched ? [{ what: "the skin touch-up", why: "only Final Cut Pro can make it" }] : []),
    ...(isGraded ? [{ what: "the colour grade", why: "it is set in your editor" }] : []),
  ];
}

/** The effect that gives a Premiere Pro clip its grade. */
function colourOf({ params: { lumetri }, lut }: Memory): string {
  // An empty text stands for "no effect", also when the template can't be filled.
  if (!lumetri || !lut) return "";
  return fill({ ...lumetri, v: 1, proof: "round-trip", version: null }, lut) ?? "";
}

// ---- The summary

const NO_LUT = {
  kind: "colour-held",
  ask: "the colour grade",
  why: "Premiere Pro hasn't shown yet that it keeps a LUT",
};

function summaryOf(memory: Memory): JobSummary {
  const { params, heard, hearing, isCut, isWritten, failed, spent, approved, revision } = memory;
  // An error outranks the rest: a stage that failed shows as failed even after the files are
  // written.
  const stage = (id: string, isDone: boolean, isNow: boolean, error?: string): Stage => ({
    id,
    status: error ? "failed" : isDone ? "done" : isNow ? "running" : "pending",
    attempts: isDone || isNow ? 1 : 0,
    cost: 0,
    ...(error && { error }),
  });
  const stages = [
    stage("listen", heard, true, failed["transcript"]),
    ...(params.audio
      ? [stage("sync-audio", heard, true, strangerTo(hearing, [params.audio], "voice"))]
      : []),
    ...(params.angles?.length
      ? [stage("cameras", heard, true, strangerTo(hearing, params.angles, "angle"))]
      : []),
    stage("draft", isCut, heard),
    ...(targetOf(params, hasVoice(params, hearing))
      ? [stage("level", isWritten, isCut, failed["features"])]
      : []),
    ...(isPunched(params)
      ? [stage("zooms", isWritten, isCut, failed["frames"] ?? failed["faces"])]
      : []),
    ...(wantsTouchUp(params)
      ? [stage("retouch", isWritten, isCut, failed["faces"] ?? failed["skin"])]
      : []),
    stage("captions", isWritten, isCut, failed["transcript"]),
    ...(params.chapters ? [stage("chapters", isWritten, isCut, failed["transcript"])] : []),
    ...languagesOf(params).map((language) =>
      stage(`translate-${language}`, isWritten, isCut, failed["transcript"]),
    ),
    stage("export", isWritten, isCut),
  ];
  // Failed stages aren't counted as done, so they stay in the estimate: 7 stages with 3 done give
  // 20 s until all is written.
  const done = stages.filter(({ status }) => status === "done").length;
  const project = projectOf(memory);
  const footage = brollNote(params);
  // For Premiere Pro a grade needs `lumetri`. Without it the project goes out ungraded and the
  // summary says so.
  const isHeld = params.editor === "premiere" && params.grade && !params.lumetri;
  const blocked = [...(isHeld ? [NO_LUT] : []), ...leftOut(params)];
  return {
    kind: "video-edit",
    title: `Edit ${basename(params.file)}`,
    stages,
    done,
    eta: isWritten ? null : { p50_s: (stages.length - done) * 5 },
    spent,
    budget: approved,
    project,
    importable: true,
    ...(revision && { revision }),
    ...(blocked.length > 0 && { blocked }),
    notes: {
      sound: soundNote(memory),
      ...(footage && { broll: footage }),
      ...(wantsTouchUp(params) && {
        skin: skinNote(params, isWritten ? touchUpOf(params, memory.skin) : undefined),
      }),
    },
    ...(isWritten && { open: `${project}.${params.editor === "premiere" ? "xml" : "fcpxml"}` }),
  };
}

function soundNote({ params, hearing }: Memory): string {
  // Asks `targetOf` the same way as the "level" stage in `summaryOf`, so the note and the stage
  // list agree.
  const isSeparate = hasVoice(params, hearing);
  const level = targetOf(params, isSeparate) ? "set to a steady level" : "at its recorded level";
  return `Sound: your voice is ${level}.${isSeparate ? " The separate recording is the voice." : ""}`;
}
