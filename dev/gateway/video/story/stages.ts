/**
 * NAME     stages: the steps of a story's job, from its clips to the film
 * PURPOSE  Each stage says what it still lacks. The first one that lacks something is under way.
 * SCOPE    nextTurn, stageOf a need, and stagesOf for the summary
 */
import { sha256 } from "#main/shared/values.ts";
import { PAGE_CLIPS, SHEET_MAX_TILES } from "#main/shared/story-wire.ts";
import type {
  LaneNeed,
  Need,
  Stage,
  StepStatus,
  StoryPrice,
  Storyboard,
} from "#main/shared/video-wire.ts";
import { nextPiece } from "../result-files.ts";
import { boardOf, skipCounts, solve } from "./board.ts";
import { eventsOf, type StoryClip } from "./clips.ts";
import { cubesFor, MAX_CUBES } from "./colour.ts";
import { eventName, filesOf, finalCut, placeOf } from "./files.ts";
import { materialOf, type StoryMemory } from "./memory.ts";
import { COMPARED_S, lagBetween } from "./speech.ts";

/**
 * What a stage answers when something is missing: needs to fetch, work to pay for, or a failure
 * with its reason. It ends the pass in nextTurn, so later stages are not reached.
 */
export interface Turn {
  status: StepStatus;
  reason?: string;
  needs?: Need[];
  /** Agent messages to pay for, under a name that is paid only once. */
  pay?: { work: string; messages: number };
}

interface StoryStage {
  id: string;
  label: string;
  role?: string;
  kinds?: readonly LaneNeed["kind"][];
  /** Returns null once nothing is missing. */
  turn: (memory: StoryMemory) => Turn | null;
}

/**
 * The condition is applied to each member of the LaneNeed union, so every kind keeps its own
 * fields. A plain Omit on the union would leave just the fields they all share.
 */
type WithoutId<One> = One extends LaneNeed ? Omit<One, "id"> : never;
type Asked = WithoutId<LaneNeed>;

/** The needs that had no answer yet, by a name of their own. A step's facts are limited, so few are asked at once. */
function ask(memory: StoryMemory, wanted: Readonly<Record<string, Asked>>, most = 1): Turn | null {
  // The id comes from the job and the name, so a question put again in a later pass has the same
  // id. Settled and unmet ids both drop out, so a need that can't be met does not hold up the job.
  // Of five names with two settled, `most` = 4 asks the other three.
  const open = Object.entries(wanted)
    .map(([name, need]) => ({ ...need, id: sha256(`${memory.id}:${name}`).slice(0, 32) }))
    .filter(({ id }) => !memory.settled.includes(id) && !memory.unmet[id])
    .slice(0, most);
  if (open.length === 0) return null;
  memory.asked = open;
  return { status: "need", needs: open };
}

/**
 * This only requests the payment. Until the work's name is in memory.paid, each pass requests it
 * again.
 */
const pay = (memory: StoryMemory, work: string, messages = 1): Turn | null =>
  messages === 0 || memory.paid.includes(work)
    ? null
    : { status: "working", pay: { work, messages } };

function card(
  memory: StoryMemory,
  gate: "price" | "storyboard",
  hash: string,
  credits: number,
): Turn | null {
  // A yes counts for one hash alone. If the price or the storyboard gets another hash, the card is
  // shown again.
  if (memory.accepted.includes(hash)) return null;
  memory.card = { gate, hash, credits };
  return { status: "need", needs: [{ kind: "gate", gate, plan_hash: hash, credits }] };
}

/** A page of summaries has to fit in one step. */
const SUMMARY_PAGE = 120;
/** Seconds that two cameras must have filmed together to be lined up. */
const TOGETHER_S = 6;
const MAX_HEARD = 24;
const MAX_CUTS = 12;
const MAX_MEASURED = 24;
const REACH = 6;

const index: StoryStage = {
  id: "index-clips",
  label: "Reading what your clips are",
  role: "analyst",
  kinds: ["clip-facts", "clip-analysis"],
  // Pages are named by where they begin. With 300 clips, the summaries are asked as analysis:0,
  // analysis:120 and analysis:240, the last one for 60 clips.
  turn(memory) {
    const { clips, analysed, params, failed } = memory;
    if (failed["index-clips"] && analysed < params.clips) {
      return { status: "failed", reason: failed["index-clips"] };
    }
    if (clips.length < params.clips) {
      const count = Math.min(PAGE_CLIPS, params.clips - clips.length);
      return ask(memory, {
        [`facts:${clips.length}`]: { kind: "clip-facts", first: clips.length, count },
      });
    }
    if (analysed < clips.length) {
      const count = Math.min(SUMMARY_PAGE, clips.length - analysed);
      return ask(memory, {
        [`analysis:${analysed}`]: { kind: "clip-analysis", first: analysed, count },
      });
    }
    // Copies can be marked only when all clips are known, and their shots go at the same time. The
    // events are built without clock corrections here; the next stage builds them again once it
    // has compared the sound.
    if (memory.events.length === 0) {
      markCopies(memory);
      memory.events = eventsOf(clips, {});
    }
    return null;
  },
};

const clocks: StoryStage = {
  id: "sync-audio",
  label: "Lining up your cameras",
  kinds: ["clip-features"],
  turn(memory) {
    const pairs = pairsOf(memory.clips);
    const asked = pairs
      .flat()
      .map(({ id }): [string, Asked] => [
        `sound:${id}`,
        { kind: "clip-features", key: `clip:${id}` },
      ]);
    const open = ask(memory, Object.fromEntries(asked), 2);
    // With nothing heard there is nothing to compare. Later passes also leave here, because
    // `heard` is emptied after the comparison.
    if (open || Object.keys(memory.heard).length === 0) return open;
    for (const [first, second] of pairs) {
      const [one, other] = [memory.heard[first.id], memory.heard[second.id]];
      const nominal = (second.at ?? 0) - (first.at ?? 0);
      const lag = one && other ? lagBetween(one, other, nominal) : null;
      // How far the camera's clock is ahead. If the clocks say 14.5 s between the clips and the
      // sound says 12 s, it is 2.5 s. A pair without a match sets nothing.
      if (lag !== null) memory.clocks[second.camera] = nominal - lag;
    }
    memory.heard = {};
    memory.events = eventsOf(memory.clips, memory.clocks);
    return null;
  },
};

/** The first of several copies stays. */
function markCopies(memory: StoryMemory): void {
  const seen = new Set<string>();
  for (const clip of memory.clips) {
    if (!clip.print) continue;
    // A reason found earlier is kept. The print of a skipped clip is remembered too, so a later
    // copy of it is still marked.
    if (seen.has(clip.print)) clip.skip ??= "duplicate";
    seen.add(clip.print);
  }
  const gone = new Set(memory.clips.filter(({ skip }) => skip).map(({ id }) => id));
  memory.shots = memory.shots.filter(({ clip }) => !gone.has(clip));
}

/** For each further camera, a clip of the first one and one of its own that ran at the same time. */
function pairsOf(clips: readonly StoryClip[]): [StoryClip, StoryClip][] {
  // The first clip with a time and sound decides which camera the others are compared with. Its
  // clips are tried in order, and the first pair with TOGETHER_S in common is taken. A camera
  // without such a pair is left out.
  const heard = clips.filter(({ at, channels }) => at !== null && channels > 0);
  const [main] = heard;
  const others = new Set(heard.map(({ camera }) => camera));
  return [...others].flatMap((camera): [StoryClip, StoryClip][] => {
    if (camera === main?.camera) return [];
    for (const first of heard) {
      if (first.camera !== main?.camera) continue;
      const second = heard.find(
        (one) => one.camera === camera && overlap(first, one) >= TOGETHER_S,
      );
      if (second) return [[first, second]];
    }
    return [];
  });
}

/** Only the beginnings are compared. */
function overlap(a: StoryClip, b: StoryClip): number {
  // A clip from 0 to 300 s counts as ending at 120. One that starts at 110 and lasts 60 s shares
  // 10 s with it, which is enough. Clips that don't meet give a negative number.
  const endOf = ({ at, duration }: StoryClip) => (at ?? 0) + Math.min(duration, COMPARED_S);
  return Math.min(endOf(a), endOf(b)) - Math.max(a.at ?? 0, b.at ?? 0);
}

const price: StoryStage = {
  id: "price",
  label: "Waiting for you: the price",
  role: "director",
  turn(memory) {
    if (memory.shots.length === 0) {
      return { status: "failed", reason: "none of these clips can be shown" };
    }
    // Worked out once and kept, since the yes is tied to its hash. Figures that moved between two
    // passes would ask for another yes.
    const { hash, credits } = (memory.price ??= priceOf(memory));
    return card(memory, "price", hash, credits);
  },
};

function priceOf(memory: StoryMemory): StoryPrice {
  const { clips, params, id } = memory;
  // One sheet for each event that still has shots. Five of them make 5 + 1 + 1 = 7 credits, and
  // with 100 s of speech the estimate is 30 + 50 + 10 = 90 s.
  const sheets = params.no_vision ? 0 : eventsToSee(memory).length;
  const of = {
    credits: sheets + STORY_CALLS + FILM_CALLS,
    eta_s: 30 + 10 * sheets + Math.round(spoken(memory) / 10),
    clips: clips.length,
    raw_s: Math.round(clips.reduce((sum, { duration }) => sum + duration, 0)),
    cameras: new Set(clips.map(({ camera }) => camera)).size,
    skipped: skipCounts(clips),
    sheets,
    stt_s: Math.round(spoken(memory)),
    unknown_encodings: [
      ...new Set(clips.filter(({ encoding }) => !encoding).map(({ camera }) => camera)),
    ],
    songs: params.songs?.length ?? 0,
    no_vision: params.no_vision === true,
  };
  return { hash: `sha256:${sha256(JSON.stringify([id, of]))}`, ...of };
}

const STORY_CALLS = 1;
const FILM_CALLS = 1;

const eventsToSee = ({ events, shots }: StoryMemory) =>
  events.filter(({ clips }) => shots.some(({ clip }) => clips.includes(clip)));

const spokenIn = ({ talk }: StoryClip): number =>
  talk.reduce((sum, [from, to]) => sum + to - from, 0);

/**
 * The price and the listen stage both use this list, so the seconds shown are those of the clips
 * that are asked for. Equal lengths are ordered by id to keep the choice steady between passes.
 */
const talking = ({ clips }: StoryMemory): StoryClip[] =>
  clips
    .filter((clip) => !clip.skip && spokenIn(clip) >= 1)
    .toSorted((a, b) => spokenIn(b) - spokenIn(a) || a.id.localeCompare(b.id))
    .slice(0, MAX_HEARD);

const spoken = (memory: StoryMemory): number =>
  talking(memory).reduce((sum, clip) => sum + spokenIn(clip), 0);

/** The sorted clips can be in the editor while the film is still made. */
const organise: StoryStage = {
  id: "organise",
  label: "Sorting your clips",
  kinds: ["organise-card"],
  turn(memory) {
    const written = write(memory, "event", false);
    if (written) return written;
    const [file] = memory.writes["event"]?.paths ?? [];
    // A job that only sorts ends with its written files. The offer is made for a film whose first
    // written file is an .fcpxml.
    if (memory.params.kind === "organise" || !file?.toLowerCase().endsWith(".fcpxml")) return null;
    const eta_s = memory.price?.eta_s ?? 0;
    const event = eventName(memory);
    return ask(memory, { offer: { kind: "organise-card", phase: "offer", event, file, eta_s } });
  },
};

function write(memory: StoryMemory, id: string, withFilm: boolean): Turn | null {
  const state = memory.writes[id];
  if (state?.done) return null;
  // Goes on from where the last written piece ended, or from the start when nothing has been
  // reported yet.
  const need = nextPiece(id, filesOf(memory, withFilm), state?.next ?? { i: 0, at: 0 });
  return need && { status: "need", needs: [need] };
}

const listen: StoryStage = {
  id: "listen",
  label: "Listening to what is said",
  kinds: ["clip-audio"],
  turn(memory) {
    const clips = talking(memory).map(({ id, talk }): [string, Asked] => [
      `speech:${id}`,
      { kind: "clip-audio", clip: id, spans: talk },
    ]);
    return ask(memory, Object.fromEntries(clips), 4);
  },
};

const look: StoryStage = {
  id: "shots",
  label: "Looking at your clips",
  kinds: ["sheets"],
  turn(memory) {
    if (memory.params.no_vision) return null;
    for (const { id, clips } of eventsToSee(memory)) {
      const work = `look:${id}`;
      if (memory.paid.includes(work)) continue;
      const own = memory.shots.filter(({ clip }) => clips.includes(clip));
      // The score decides which shots get a tile, but the tiles keep the order of memory.shots. T1
      // is the first of them, not the best.
      const best = own.toSorted((a, b) => b.score - a.score).slice(0, SHEET_MAX_TILES);
      const tiles = own
        .filter((shot) => best.includes(shot))
        .map(({ id: shot, clip, from, to }, at) => {
          const at_s = Math.round(((from + to) / 2) * 1000) / 1000;
          return { id: `T${at + 1}`, shot, at_s, clip };
        });
      const sheet = { kind: "sheets", event: id, sheet: `${id}-1`, tiles } as const;
      const open = ask(memory, { [work]: sheet });
      // The sheet comes first and is paid for only when at least one of its shots has a thumb.
      // Otherwise the loop goes on to the next event without a charge.
      const isSeen = tiles.some(({ shot }) => memory.thumbs[shot]);
      if (open || isSeen) return open ?? pay(memory, work);
    }
    return null;
  },
};

const songs: StoryStage = {
  id: "music",
  label: "Finding the beat of your songs",
  role: "finisher",
  kinds: ["song-features"],
  turn(memory) {
    const { songs: refs = [], no_music } = memory.params;
    if (no_music) return null;
    const open = refs.map((ref): [string, Asked] => [
      `song:${ref}`,
      { kind: "song-features", ref },
    ]);
    return ask(memory, Object.fromEntries(open));
  },
};

const story: StoryStage = {
  id: "story",
  label: "Finding the story",
  role: "director",
  turn(memory) {
    // The song is chosen only while the story is unpaid. Later passes return before that line and
    // leave choices.music as it is.
    const owed = pay(memory, "story", STORY_CALLS);
    if (!owed) return null;
    const { target_s } = memory.choices;
    // The lowest number wins. For a film of 60 s, a song of 90 s gives 1.5, one of 180 s gives 3
    // and one of 50 s gives 11.2. The added 10 puts a short song behind any that is less than ten
    // times too long.
    const fit = ({ duration }: { duration: number }) =>
      duration >= target_s ? duration / target_s : 10 + target_s / duration;
    const [best] = Object.entries(memory.songs).toSorted(([, a], [, b]) => fit(a) - fit(b));
    memory.choices.music = best?.[0] ?? "none";
    return owed;
  },
};

export function storyboardOf(memory: StoryMemory): Storyboard {
  const { id, changes, extra, choices } = memory;
  return boardOf(materialOf(memory), choices, {
    version: `${id}:${changes}`,
    ...(extra > 0 && { change: { credits: extra } }),
  });
}

const storyboard: StoryStage = {
  id: "storyboard",
  label: "Waiting for you: the storyboard",
  role: "director",
  turn(memory) {
    if (memory.isBoardApproved) return null;
    const { hash } = storyboardOf(memory);
    return card(memory, "storyboard", hash, memory.approved + memory.extra);
  },
};

const colour: StoryStage = {
  id: "colour",
  label: "Matching your cameras",
  role: "finisher",
  kinds: ["colour"],
  turn(memory) {
    const { clips, choices, params, colours } = memory;
    const cameraOf = (clip: string) => clips.find(({ id }) => id === clip)?.camera ?? "";
    // A later shot replaces an earlier one of the same camera, so one shot per camera is measured,
    // at its middle. A single camera needs no matching unless a look was chosen.
    const shots = new Map(finalCut(memory).map((shot) => [cameraOf(shot.clip), shot]));
    if (shots.size < 2 && choices.look === "none") return null;
    const measured = [...shots.values()]
      .slice(0, MAX_MEASURED)
      .map(({ clip, from, to }) => ({ clip, at_s: (from + to) / 2 }));
    // One need is asked at a time, in the order of the keys, so the folder comes before the
    // measuring. The cameras are part of the name: another set of cameras is measured anew.
    const asked = ask(memory, {
      folder: { kind: "colour", phase: "folder" },
      [`measure:${[...shots.keys()].join()}`]: {
        kind: "colour",
        phase: "measure",
        clips: measured,
      },
    });
    if (asked || memory.failed["colour"]) return asked;
    const [first = ""] = Object.keys(colours);
    const hero = params.hero && colours[params.hero] ? params.hero : first;
    const cubes = cubesFor(colours, hero, choices.look).slice(0, MAX_CUBES);
    if (cubes.length === 0) {
      memory.luts = {};
      return null;
    }
    const files = cubes.map(({ name, gz }) => ({ name, gz }));
    const names = cubes.map(({ name }) => name).join();
    return ask(memory, { [names]: { kind: "colour", phase: "write", cubes: files } });
  },
};

const cuts: StoryStage = {
  id: "cut",
  label: "Placing the cuts",
  kinds: ["motion"],
  turn(memory) {
    // The first shot has no cut before it. Shots with speech are left out of the search for
    // motion.
    const shots = solve(materialOf(memory), memory.choices).slice(1);
    const open = shots
      .filter(({ said }) => !said)
      .slice(0, MAX_CUTS)
      .map((shot): [string, Asked] => [
        `motion:${placeOf(shot)}`,
        { kind: "motion", clip: shot.clip, t: shot.from, reach: REACH },
      ]);
    return ask(memory, Object.fromEntries(open), 4);
  },
};

const mix: StoryStage = {
  id: "level",
  label: "Setting how loud people speak",
  kinds: ["tracks"],
  turn(memory) {
    const open = finalCut(memory)
      .filter(({ said }) => said)
      .map((shot): [string, Asked] => [
        `tracks:${placeOf(shot)}`,
        { kind: "tracks", clip: shot.clip, spans: [[shot.from, shot.to]] },
      ]);
    return ask(memory, Object.fromEntries(open), 4);
  },
};

const film: StoryStage = {
  id: "film",
  label: "Making the film",
  turn(memory) {
    const { revision, extra, writes } = memory;
    // The revision is in the name, so each version of the film is paid for once and written under
    // its own id. A change asked for in words adds its messages through `extra`.
    const owed = pay(memory, `film:${revision}`, FILM_CALLS + extra);
    if (owed) return owed;
    const wasOffered = memory.params.editor !== "premiere" && writes["event"];
    const check = { check: { kind: "organise-card", phase: "check" } } as const;
    return (wasOffered && ask(memory, check)) || write(memory, `film-${revision}`, true);
  },
};

const FILM: readonly StoryStage[] = [
  index,
  clocks,
  price,
  organise,
  listen,
  look,
  songs,
  story,
  storyboard,
  colour,
  cuts,
  mix,
  film,
];
const SORTED: readonly StoryStage[] = [index, clocks, organise];

/**
 * memory.stage is an index into this list, so it means something only together with the job's
 * kind.
 */
const stagesFor = ({ params }: StoryMemory): readonly StoryStage[] =>
  params.kind === "organise" ? SORTED : FILM;

export function nextTurn(memory: StoryMemory): Turn {
  // Each pass starts at the first stage again. A stage must therefore return null when its work is
  // done, and one that lacks something again is taken up before those after it.
  for (const [at, stage] of stagesFor(memory).entries()) {
    memory.stage = at;
    const turn = stage.turn(memory);
    if (turn) return turn;
  }
  // One past the last index, so that stagesOf counts every stage as done.
  memory.stage = stagesFor(memory).length;
  return { status: "done" };
}

/** What failed the stage that is under way may work now. */
export function tryAgain(memory: StoryMemory): void {
  const current = stagesFor(memory)[memory.stage]?.id ?? "";
  delete memory.failed[current];
  // Only the current stage's unmet needs are forgotten. ask then puts them again under the same
  // ids, while stages that were passed without an answer stay as they are.
  const other = Object.entries(memory.unmet).filter(([, stage]) => stage !== current);
  memory.unmet = Object.fromEntries(other);
}

/**
 * The first stage that lists the kind is taken. The check that the film stage asks for therefore
 * belongs to organise.
 */
export const stageOf = (memory: StoryMemory, { kind }: LaneNeed): string =>
  stagesFor(memory).find(({ kinds }) => kinds?.includes(kind))?.id ?? "";

export function stagesOf(memory: StoryMemory): Stage[] {
  return stagesFor(memory).map(({ id, label, role }, at) => {
    const isDone = at < memory.stage;
    const error = memory.failed[id];
    const isNow = at === memory.stage;
    const isCard = isNow && memory.card !== null;
    // An error goes before the place in the list. A stage that failed and was passed over stays
    // "failed", even when the job is finished.
    return {
      id,
      status: error
        ? "failed"
        : isDone
          ? "done"
          : isCard
            ? "waiting"
            : isNow
              ? "running"
              : "pending",
      attempts: isDone || isNow ? 1 : 0,
      cost: memory.paid.filter((work) => work.startsWith(`${id}:`) || work === id).length,
      label,
      ...(role && { role }),
      ...(error && { error }),
    };
  });
}
