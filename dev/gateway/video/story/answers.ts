/**
 * NAME     answers: takes in what the computer answered to a story's needs
 * PURPOSE  What it could not do fails only the stage that asked for it.
 */
import type { Vec3 } from "#main/editing/analysis/colour/matrix.ts";
import type { StoryAnswers } from "#main/shared/story-wire.ts";
import {
  FACT_GROUPS,
  type Facts,
  type LaneNeed,
  type SoundWindow,
  type Transcript,
} from "#main/shared/video-wire.ts";
import { Refused } from "../../refusals.ts";
import { clipOf, judge } from "./clips.ts";
import { meanColour } from "./colour.ts";
import { placeOf } from "./files.ts";
import type { StoryMemory } from "./memory.ts";
import { songOf } from "./song.ts";
import { stageOf } from "./stages.ts";
import { COMPARED_S, gainFor, quotesOf } from "./speech.ts";

type NeedOf<Kind extends LaneNeed["kind"]> = LaneNeed & { kind: Kind };
type Answered = Omit<StoryAnswers, "clip-audio" | "tracks"> & {
  "clip-audio": Transcript;
  tracks: { windows: SoundWindow[] };
};

/**
 * One taker for each kind of need, which writes its answer into the story's memory. The mapped
 * type ties each need to the fact of the same kind.
 */
const takers: {
  [Kind in keyof Answered]: (memory: StoryMemory, need: NeedOf<Kind>, fact: Answered[Kind]) => void;
} = {
  "clip-facts"({ clips }, { count }, fact) {
    // Later needs address clips by position, so a missing or extra clip would shift all that
    // follow.
    if (fact.clips.length !== count) throw new Refused("invalid_request");
    clips.push(...fact.clips.map(clipOf));
  },
  "clip-analysis"(memory, { first, count }, { clips: summaries }) {
    const known = new Map(summaries.map((summary) => [summary.clip, summary]));
    for (const clip of memory.clips.slice(first, first + count)) {
      if (clip.skip) continue;
      // A clip without a summary is still judged, with undefined, and may come out as skipped.
      const verdict = judge(clip, known.get(clip.id));
      if ("skip" in verdict) clip.skip = verdict.skip;
      else {
        clip.talk = verdict.talk;
        memory.shots.push(...verdict.shots);
      }
    }
    memory.analysed = first + count;
  },
  "clip-features"({ heard }, { key }, { rate, env }) {
    // Only the first rate * COMPARED_S bytes are kept, which bounds what the memory has to carry.
    const start = Buffer.from(env, "base64").subarray(0, rate * COMPARED_S);
    heard[key.slice("clip:".length)] = start.toString("base64");
  },
  /** A shot without a picture can't be shown, and one that the sheet had no room for isn't needed. */
  sheets(memory, { event, sheet, tiles }, { b64, missing }) {
    // Four base64 characters decode to exactly the three bytes of the JPEG mark, so the whole
    // sheet needn't be decoded.
    if (!Buffer.from(b64.slice(0, 4), "base64").equals(JPEG_START)) {
      throw new Refused("invalid_request");
    }
    for (const { id, shot } of tiles) if (!missing.includes(id)) memory.thumbs[shot] = [sheet, id];
    const own = memory.events.find(({ id }) => id === event)?.clips ?? [];
    // Only shots of this event's clips are dropped. Those of other events stay, even without a
    // thumb.
    memory.shots = memory.shots.filter(({ id, clip }) => !own.includes(clip) || memory.thumbs[id]);
  },
  motion(memory, { clip, t }, { centre, frames }) {
    const { fps } = memory.clips.find(({ id }) => id === clip) ?? {};
    const [most] = frames.toSorted((a, b) => (b.subject ?? 0) - (a.subject ?? 0));
    if (!fps || !most || (most.subject ?? 0) < ACTION) return;
    // Seconds from the centre frame to the one with most movement, negative if it comes earlier.
    // With fps [30000, 1001], 10 frames later gives about 0.334.
    memory.moves[placeOf({ clip, from: t })] = ((most.frame - centre) * fps[1]) / fps[0];
  },
  "song-features"({ songs }, { ref }, fact) {
    songs[ref] = songOf(fact);
  },
  "clip-audio"(memory, { clip, spans }, transcript) {
    const heard = memory.clips.find(({ id }) => id === clip);
    if (heard) memory.shots.push(...quotesOf(heard, spans, transcript));
  },
  tracks({ gains }, { clip, spans: [span] }, { windows }) {
    if (span) gains[placeOf({ clip, from: span[0] })] = gainFor(windows);
  },
  // Several phases answer under this one kind, so the fields of the fact tell which one came back.
  colour(memory, need, fact) {
    if ("dir" in fact) memory.customLut = fact.harvest?.custom_lut ?? null;
    if ("sigs" in fact) {
      // One mean is kept for each camera; if several of its clips have one, the last wins.
      const means = Object.entries(fact.sigs).flatMap(([clip, signature]): [string, Vec3][] => {
        const camera = memory.clips.find(({ id }) => id === clip)?.camera;
        const mean = meanColour(signature);
        return camera && mean ? [[camera, mean]] : [];
      });
      memory.colours = Object.fromEntries(means);
    }
    if (!("paths" in fact) || need.phase !== "write") return;
    // Paths come back in the order of the cubes, so the index pairs them. The name "match-k2-"
    // followed by more text gives camera k2.
    for (const [at, { name }] of need.cubes.entries()) {
      const camera = /^match-(k\d+)-/.exec(name)?.[1];
      const path = fact.paths[at];
      if (camera && path) memory.luts[camera] = path;
    }
  },
  "organise-card"(memory, _need, fact) {
    if ("imported" in fact) memory.isOrganised = fact.imported;
  },
};

/**
 * Defined below the takers, which is fine because they read it only when they run.
 */
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);
/** Less is camera noise. */
const ACTION = 0.02;

/**
 * Takes each open need off the list, then settles it with its fact or notes its failure. A fact
 * wins if both came; a need with neither is marked in no way.
 */
export function takeAnswers(memory: StoryMemory, facts: Facts): void {
  const { unmet = [], written } = facts;
  const open = memory.asked;
  memory.asked = [];
  for (const need of open) {
    const fact = facts[FACT_GROUPS[need.kind]]?.[need.id];
    const failure = unmet.find(({ id }) => id === need.id);
    if (!fact && !failure) continue;
    if (fact) {
      memory.settled.push(need.id);
      take(memory, need, fact);
    } else if (failure) {
      // The failure is booked on the stage that asked, so other stages can go on.
      const stage = stageOf(memory, need);
      memory.unmet[need.id] = stage;
      memory.failed[stage] = failure.error;
    }
  }
  if (!written) return;
  // A write spans many answers, so its entry is made once and then added to.
  const write = (memory.writes[written.id] ??= { next: { i: 0, at: 0 }, paths: [], done: false });
  write.next = written.next;
  write.paths.push(...written.files.map(({ path }) => path));
  // next.i is the index of the next file, so with 3 files the write is done at 3.
  write.done = written.next.i >= written.of;
}

function take(memory: StoryMemory, need: LaneNeed, fact: Record<string, unknown>): void {
  const taker = takers[need.kind as keyof Answered] as
    | ((memory: StoryMemory, need: LaneNeed, fact: unknown) => void)
    | undefined;
  // A kind without a taker leaves no data, but takeAnswers has already marked it as settled.
  taker?.(memory, need, fact);
}
