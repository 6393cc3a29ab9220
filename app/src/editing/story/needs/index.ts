/**
 * NAME     needs: answers what the video engine asks of a story's clips
 * PURPOSE  The engine never sees a clip. It names clips by their ids, and gets numbers, small pictures and stretches of sound.
 * SCOPE    createStoryNeeds. Each answer is bounded, and a failure is one line that tells the engine why.
 */
import { isAbsolute } from "node:path";
import type { AnswerNeed, NeedContext } from "#main/jobs/runner/types.ts";
import { createLog } from "#main/shared/log.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { StoryAnswers } from "#main/shared/story-wire.ts";
import { isCount, isPositiveCount, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import type { ClipSummary } from "../../analysis/summary.ts";
import type { PileClip, StoryPile } from "../ingest/index.ts";
import type { ClipReaders, StorySong } from "../services.ts";
import { isEngineId, type StorySheet } from "../story-sheet.ts";
import { cameraIdsOf, clipFactsOf, stableKey } from "./clip-facts.ts";
import { MAX_MOTION_FRAMES, PAGE_CLIPS, SPEECH_MAX_S, TRACK_MAX_S } from "./limits.ts";
import { packEnvelope, spanAudio } from "./span-audio.ts";

export { readerClips } from "../clip-read/index.ts";
export { cameraIdsOf, clipFactsOf } from "./clip-facts.ts";
export { PAGE_CLIPS, TRACK_MAX_S } from "./limits.ts";
export { packEnvelope, spanAudio } from "./span-audio.ts";

/** Without an optional reader, only the needs that use it fail. */
export interface StoryNeedsDeps
  extends Pick<ClipReaders, "loadCached">, Partial<Omit<ClipReaders, "loadCached">> {
  /** The clips that the job was started on. `order` also names those that have gone since. */
  pileOf: (jobId: string) => (Pick<StoryPile, "clips"> & { order?: readonly string[] }) | null;
  /**
   * An absolute path. With null or a relative one, only clip-analysis fails, since no other kind
   * reads it.
   */
  storyDirOf: (jobId: string) => string | null;
  /** A song that the job may use. */
  songOf: (jobId: string, ref: string) => StorySong | null;
  /** Keeps a drawn sheet for the storyboard's own pictures. */
  keepSheet: (jobId: string, sheetId: string, sheet: StorySheet) => Promise<void> | void;
}

/**
 * Derived from the wire's own answers, so a kind added there does not compile until it has an
 * entry both in ANSWERS and in what createStoryNeeds returns.
 */
type Kind = Exclude<keyof StoryAnswers, "colour" | "organise-card">;
export type StoryNeeds = Record<Kind, AnswerNeed>;

interface Asked {
  need: UnknownRecord;
  /**
   * Can be fewer than `order` names, so an id taken from `order` must still be looked up here
   * before its file is used.
   */
  clips: readonly PileClip[];
  /** The ids of all clips, as the engine counts them. */
  order: readonly string[];
  context: Pick<NeedContext, "jobId" | "signal">;
}
type Answers = { [K in Kind]: (asked: Asked, deps: StoryNeedsDeps) => Promise<StoryAnswers[K]> };

const log = createLog("story");

export function createStoryNeeds(deps: StoryNeedsDeps): StoryNeeds {
  const answering =
    (kind: Kind): AnswerNeed =>
    async (need, context) => {
      const pile = deps.pileOf(context.jobId);
      // Looks at `clips`, not at `order`: once a pile's clips have gone, every kind fails here,
      // even song-features, which reads no clip.
      if (!pile || pile.clips.length === 0) throw new Error("this job has no pile of clips");
      const { clips, order = clips.map(({ id }) => id) } = pile;
      // ANSWERS is a const from further down. It is read when a need comes in, not while
      // createStoryNeeds makes the functions.
      return ANSWERS[kind]({ need, clips, order, context }, deps);
    };
  return {
    "clip-facts": answering("clip-facts"),
    "clip-analysis": answering("clip-analysis"),
    "clip-features": answering("clip-features"),
    sheets: answering("sheets"),
    motion: answering("motion"),
    "song-features": answering("song-features"),
    "clip-audio": answering("clip-audio"),
    tracks: answering("tracks"),
  };
}

const ANSWERS: Answers = {
  "clip-facts": pageOfFacts,
  "clip-analysis": pageOfSummaries,
  "clip-features": onsetsOf,
  sheets: drawSheet,
  motion: motionNear,
  "song-features": songFacts,
  "clip-audio": (asked, deps) =>
    soundOf(asked, deps, {
      maxS: SPEECH_MAX_S,
      unknown: "the engine asked to hear a clip this pile does not hold",
      silent: "no speech to hear in that clip",
    }),
  // Takes the same path as clip-audio. Only the ceiling in seconds and the words for an empty
  // result differ.
  tracks: (asked, deps) =>
    soundOf(asked, deps, {
      maxS: TRACK_MAX_S,
      unknown: "the engine asked to hear a clip this pile does not hold",
      silent: "no sound where that clip plays",
    }),
};

// ---- Pages

async function pageOfFacts({ need, clips, order }: Asked): Promise<StoryAnswers["clip-facts"]> {
  // Counted over the whole pile and not over the page, so a camera has the same id on whichever
  // page its clips fall.
  const cameras = cameraIdsOf(clips);
  const facts = [];
  for (const id of pageOf(need, order)) {
    // An id whose clip has gone throws, and the whole page fails with it. pageOfSummaries leaves
    // such a clip out instead.
    const clip = clipIn(clips, id);
    // The map was built from these same clips, so the id is in it. A file that can't be read gets
    // a null key and does not fail the page.
    facts.push(clipFactsOf(clip, cameras.get(id) ?? "", await stableKey(clip.file)));
  }
  return { clips: facts };
}

/**
 * The answer can be shorter than the page: a clip that has gone, or has no cached summary, is
 * skipped. A summary is therefore known by its own `clip` id, not by its position.
 */
async function pageOfSummaries(
  { need, clips, order, context }: Asked,
  { storyDirOf, loadCached }: StoryNeedsDeps,
): Promise<StoryAnswers["clip-analysis"]> {
  const storyDir = storyDirOf(context.jobId);
  if (!storyDir || !isAbsolute(storyDir)) throw new Error("this job has no story folder");
  const summaries: ClipSummary[] = [];
  for (const id of pageOf(need, order)) {
    const clip = clips.find((one) => one.id === id);
    const summary = clip && (await loadCached(storyDir, clip))?.summary;
    // Also drops a cached summary that was made under another id, which the engine would otherwise
    // credit to the wrong clip.
    if (summary?.clip === id) summaries.push(summary);
  }
  return { clips: summaries };
}

function pageOf({ first, count }: UnknownRecord, order: readonly string[]): readonly string[] {
  const isPage = isCount(first) && isPositiveCount(count) && count <= PAGE_CLIPS;
  // A page must fit whole and is never cut short. Of three ids, `first` 1 and `count` 2 reach 3
  // and pass; `first` 2 and `count` 2 reach 4 and throw.
  if (!isPage || first + count > order.length)
    throw new Error("the engine asked for clips this pile does not hold");
  return order.slice(first, first + count);
}

// ---- One clip

const UNKNOWN_CLIP = "the engine asked for a clip this pile does not hold";

/** By its id only, never by a path that the engine gives. */
function clipIn(clips: readonly PileClip[], id: unknown, unknown = UNKNOWN_CLIP): PileClip {
  // An id of the wrong form ends in the same error as one that the pile does not hold.
  const clip = isEngineId(id) ? clips.find((one) => one.id === id) : undefined;
  if (!clip) throw new Error(unknown);
  return clip;
}

function rateOf({ facts }: PileClip): string | null {
  const { fps } = facts.video;
  // Kept as a fraction, such as "30000/1001", because a decimal would round the rate. Null when
  // the clip has no rate.
  return fps && `${fps.num}/${fps.den}`;
}

/** What stands before the clip's id in the key of its envelope. */
const KEY_PREFIX = "clip:";

async function onsetsOf(
  { need: { key }, clips, context: { signal } }: Asked,
  { decodeSound, onsetEnvelope }: StoryNeedsDeps,
): Promise<StoryAnswers["clip-features"]> {
  // "clip:c001" leaves "c001". String() lets a key that is not text fail as an unknown clip, and
  // not as a type error on slice.
  const { file } = clipIn(clips, String(key).slice(KEY_PREFIX.length));
  // Checked before the decoding, so no sound is decoded for an envelope that can't be made.
  if (!onsetEnvelope) throw new Error(DEAF);
  const { mono, rate } = await heard(file, decodeSound, signal);
  return packEnvelope(await onsetEnvelope(mono, rate));
}

const DEAF = "this Mac cannot hear clips here";

async function heard(
  file: string,
  decodeSound: StoryNeedsDeps["decodeSound"],
  signal: AbortSignal,
) {
  if (!decodeSound) throw new Error(DEAF);
  const sound = await decodeSound(file, signal);
  // The reader's own reason goes to the engine. The general line stands in for an empty one.
  if (!sound.ok) throw new Error(sound.why || "the sound could not be read");
  return sound;
}

async function soundOf(
  { need: { clip, spans }, clips, context: { signal } }: Asked,
  { decodeSound }: StoryNeedsDeps,
  { maxS, unknown, silent }: { maxS: number; unknown: string; silent: string },
): Promise<StoryAnswers["tracks"]> {
  const { file } = clipIn(clips, clip, unknown);
  // The decoder is given no spans, so the stretches are cut from its result afterwards, and `maxS`
  // bounds the answer but not the decoding.
  const { mono, rate } = await heard(file, decodeSound, signal);
  const pcm = spanAudio(mono, rate, spans, maxS);
  // Reached when no span was usable: malformed, reversed, longer than `maxS`, or past the sound's
  // end. spanAudio skips those without an error.
  if (pcm.length === 0) throw new Error(silent);
  return { pcm, channels: 1 };
}

async function motionNear(
  { need: { clip: id, t, reach }, clips }: Asked,
  { motion }: StoryNeedsDeps,
): Promise<StoryAnswers["motion"]> {
  const clip = clipIn(clips, id);
  if (!motion) throw new Error("this Mac cannot measure motion here");
  const read = await motion({ clip: clip.id, file: clip.file, t, reach, fps: rateOf(clip) });
  if (!read.ok) throw new Error(read.why || "the motion could not be read");
  // Bounds the answer whatever `reach` asked for. The copy below keeps any other field of a frame
  // out of it.
  const frames = read.frames.slice(0, MAX_MOTION_FRAMES);
  return {
    centre: read.centre,
    frames: frames.map(({ frame, subject }) => ({ frame, subject })),
  };
}

// ---- Sheets and songs

async function drawSheet(
  { need, clips, context: { jobId, signal } }: Asked,
  { buildSheet, keepSheet }: StoryNeedsDeps,
): Promise<StoryAnswers["sheets"]> {
  if (!buildSheet) throw new Error("this Mac cannot draw sheets here");
  const tiles = recordsIn(need["tiles"]);
  // The sheet is drawn by shot, while the pile knows clips by id; this map joins the two. If two
  // tiles name the same shot, the later one's clip is used.
  const clipOfShot = new Map(tiles.map(({ shot, clip }) => [shot, clip]));
  const sheet = await buildSheet(
    need,
    (shot) => {
      const clip = clips.find(({ id }) => id === clipOfShot.get(shot));
      return clip ? { file: clip.file, fps: rateOf(clip) } : null;
    },
    signal,
  );
  if (!sheet.ok) throw new Error(sheet.why || "the sheet could not be drawn");
  // The sheet is already drawn, so a failure to keep it is logged and the engine still gets its
  // answer. The await is inside the try because keepSheet may throw at once or reject later.
  try {
    await keepSheet(jobId, sheet.fact.sheet, sheet);
  } catch (error) {
    log.warn("A contact sheet was not kept:", errorMessage(error));
  }
  return sheet.fact;
}

async function songFacts(
  { need: { ref }, context: { jobId } }: Asked,
  { songOf }: StoryNeedsDeps,
): Promise<StoryAnswers["song-features"]> {
  const song = songOf(jobId, String(ref));
  if (!song || !isAbsolute(song.file)) throw new Error("that song could not be read");
  // The defaults turn a missing channel count or rate into null, so both fields are present in the
  // answer.
  const { features, file, duration_s, audio_channels = null, audio_rate = null } = song;
  return { features, file, duration_s, audio_channels, audio_rate };
}
