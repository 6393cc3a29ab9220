/**
 * NAME     board: picks a film's shots from its clips, and lays them out as a storyboard
 * PURPOSE  The same material and choices always give the same film. A change is a change to the choices.
 * SCOPE    solve for the cut, boardOf for what the user sees of it
 */
import { sha256 } from "#main/shared/values.ts";
import type { SkipCounts, SkipReason, Storyboard, StoryTile } from "#main/shared/video-wire.ts";
import type { Shot, StoryClip, StoryEvent } from "./clips.ts";
import { type Song, songClock } from "./song.ts";

export interface Material {
  clips: readonly StoryClip[];
  /** What each camera's clock is ahead, in seconds. */
  clocks: Readonly<Record<string, number>>;
  events: readonly StoryEvent[];
  /** All that may be shown. */
  shots: readonly Shot[];
  songs: Readonly<Record<string, Song>>;
  /** The sheet and the tile that show a shot. */
  thumbs: Readonly<Record<string, [sheet: string, tile: string]>>;
}

/**
 * The order matters: where two plans give the same shots in the same order, boardOf keeps the
 * earlier one, and it falls back to the first when the chosen plan isn't among those kept.
 */
export const STORYLINES = ["as-filmed", "strong-start"] as const;
export type Storyline = (typeof STORYLINES)[number];

/** What the user chose. */
export interface BoardChoices {
  plan: Storyline;
  target_s: number;
  /** False for the usual length, which short clips may miss. */
  isLengthAsked: boolean;
  aspect: "16:9" | "9:16" | "both";
  look: "none" | "film";
  /** Without a song, the storyboard then tells why there is no music. */
  isMusicAsked: boolean;
  /** A song's reference, or "none". */
  music: string;
  /** Mean length of a shot in seconds. */
  pace: number;
  /**
   * solve removes these shots before it looks at any wish, so a shot in here stays out even if it
   * is also in `must`, `swapped` or `hook`.
   */
  dropped: string[];
  must: string[];
  /** Put in place of another shot. */
  swapped: string[];
  hook: string | null;
}

export interface CutShot extends Shot {
  event: string;
  /** Its event's, unless it was put first. */
  chapter: string;
}

/** A song is picked before the film is planned, when the words ask for one of the user's own. */
export const NO_MUSIC_BED =
  "I have no music bed; ask for a film “with my own song” to choose one of yours";

/**
 * eventsOf gives ids such as e1, so this chapter matches no event and boardOf uses its own title
 * for it.
 */
const OPENING = "opening";

const ENOUGH = 0.5;
/** A further shot from one clip is worth less than a first one. */
const SAME_CLIP = 0.55;

const lengthOf = ({ from, to }: Shot): number => to - from;

type Overlap = (a: Shot, b: Shot) => boolean;

/** A moment is shown once, also when two cameras filmed it. */
function overlapIn({ clips, clocks }: Material): Overlap {
  // When each clip began on a clock that all cameras share. Null stays null, so a clip without a
  // time isn't taken for one filmed at zero; its shots are only compared with those of the same
  // clip.
  const begins = new Map(
    clips.map(({ id, at, camera }) => [id, at === null ? null : at - (clocks[camera] ?? 0)]),
  );
  return (a, b) => {
    const [first, second] = [begins.get(a.clip) ?? null, begins.get(b.clip) ?? null];
    if (a.clip !== b.clip && (first === null || second === null)) return false;
    // Seconds from the start of a's clip to the start of b's. For clips that begin at 100 and 104,
    // with shots of 0 to 6 in both, it is 4, and they overlap as 0 < 9.95 and 4 < 5.95. The 0.05
    // lets shots that only touch both be shown.
    const apart = a.clip === b.clip ? 0 : Number(second) - Number(first);
    return a.from < b.to + apart - 0.05 && b.from + apart < a.to - 0.05;
  };
}

/** The film's shots in order, each with the stretch that it plays. */
export function solve(material: Material, choices: BoardChoices): CutShot[] {
  const { events, shots } = material;
  const overlaps = overlapIn(material);
  const eventOf = new Map(events.flatMap(({ id, clips }) => clips.map((clip) => [clip, id])));
  const beat = material.songs[choices.music]?.beat;
  const unit = beat ? 60 / beat.bpm : 0;
  // Shots are trimmed before any is chosen, so overlaps and lengths are those of the stretch that
  // plays. A shot whose clip is in no event is left out here, even if the user wants it.
  const open = shots
    .filter(({ id }) => !choices.dropped.includes(id))
    .flatMap((shot): CutShot[] => {
      const event = eventOf.get(shot.clip);
      return event ? [{ ...trimmed(shot, choices.pace, unit), event, chapter: event }] : [];
    });
  const wanted = new Set([...choices.must, ...choices.swapped, choices.hook]);
  const cut: CutShot[] = [];
  let length = 0;
  const take = (shot: CutShot) => {
    cut.push(shot);
    length += lengthOf(shot);
  };
  // What the user asked for goes in first and isn't held to the target length. Where two such
  // shots overlap, the one that comes first in `shots` wins.
  for (const shot of open)
    if (wanted.has(shot.id) && !cut.some((one) => overlaps(one, shot))) take(shot);
  for (;;) {
    // The worth of a shot depends on what is in the cut already, so it is worked out anew after
    // each one that is added. Equal worth is settled by id, to keep the result the same.
    const [best] = open
      .filter((shot) => !cut.some((one) => one.id === shot.id || overlaps(one, shot)))
      .map((shot) => {
        const used = cut.filter(({ event }) => event === shot.event);
        const again = cut.filter(({ clip }) => clip === shot.clip).length;
        const share = used.reduce((sum, one) => sum + lengthOf(one), 0) / choices.target_s;
        // With a score of 0.8, one shot of the clip already in the cut, and 15 of 60 seconds spent
        // on this one of 4 events, the worth is 0.8 * 0.55 / (1 + 0.25 * 4) = 0.22.
        const worth = (shot.score * SAME_CLIP ** again) / (1 + share * events.length);
        return { shot, worth };
      })
      .toSorted((a, b) => b.worth - a.worth || a.shot.id.localeCompare(b.shot.id));
    // At least half of the shot has to fit. With a target of 60 and 57 seconds in the cut, a shot
    // of 6 still goes in and makes 63, but one of 7 ends the search, and no shorter one is tried.
    if (!best || length + lengthOf(best.shot) * ENOUGH > choices.target_s) break;
    take(best.shot);
  }
  return ordered(cut, material, choices);
}

/** Speech plays whole. Any other shot is as long as the pace asks, in whole beats. */
function trimmed(shot: Shot, pace: number, beat: number): Shot {
  const has = lengthOf(shot);
  const wanted = shot.said ? has : Math.min(has, pace);
  // For a shot of 6 seconds, a pace of 4.2 and a beat of 0.5, this is 8 beats, so 4 seconds play,
  // from 1 second into the shot. The floor keeps rounding up from running past the shot's end.
  // With zero beats, the length stays as `wanted`.
  const beats = beat > 0 ? Math.min(Math.round(wanted / beat), Math.floor(has / beat)) : 0;
  const length = beats > 0 ? beats * beat : wanted;
  const from = shot.said ? shot.from : shot.from + (has - length) / 2;
  return { ...shot, from, to: from + length };
}

function ordered(
  cut: readonly CutShot[],
  { events, clips }: Material,
  { plan, hook }: BoardChoices,
): CutShot[] {
  const places = new Map(events.flatMap((event) => event.clips).map((clip, at) => [clip, at]));
  const filmed = cut.toSorted(
    (a, b) => (places.get(a.clip) ?? clips.length) - (places.get(b.clip) ?? 0) || a.from - b.from,
  );
  const [liveliest] = filmed.toSorted((a, b) => b.energy - a.energy);
  const first = hook ?? (plan === "strong-start" ? liveliest?.id : null);
  const opening = filmed.find(({ id }) => id === first);
  // Also the way out for an empty cut and for a hook that isn't in it. A shot that is first anyway
  // keeps its event's chapter, so it isn't split off from those that follow.
  if (!opening || opening === filmed[0]) return filmed;
  return [{ ...opening, chapter: OPENING }, ...filmed.filter((shot) => shot !== opening)];
}

const round = (value: number): number => Math.round(value * 100) / 100;

export interface BoardFacts {
  /** Made new by every change. */
  version: string;
  change?: { credits: number };
}

export function boardOf(
  material: Material,
  choices: BoardChoices,
  { version, change }: BoardFacts,
): Storyboard {
  const { clips, events, songs, thumbs } = material;
  const cut = solve(material, choices);
  const length = cut.reduce((sum, shot) => sum + lengthOf(shot), 0);
  const raw = clips.reduce((sum, { duration }) => sum + duration, 0);
  const rows: Storyboard["rows"] = [];
  for (const [at, shot] of cut.entries()) {
    const last = rows.at(-1);
    const { chapter } = shot;
    const title = events.find(({ id }) => id === chapter)?.title ?? "Opening";
    // Neighbours of one chapter share a row: e1, e1, e2 give two rows. Looking at the last row is
    // enough because `ordered` sorts by event.
    const row = last?.chapter === chapter ? last : { chapter, title, tiles: [] };
    if (row !== last) rows.push(row);
    row.tiles.push(tileOf(shot, at, cut, material, choices));
  }
  const song = songs[choices.music];
  // Each storyline is solved in full, and one stays only if no earlier one has the same shot ids
  // in the same order. `total` is the mean score out of 100: 0.8 and 0.6 give 70.
  const candidates = STORYLINES.map((plan) => ({
    plan,
    cut: solve(material, { ...choices, plan }),
  }))
    .filter(({ cut: other }, at, all) => {
      const order = (one: readonly CutShot[]) => one.map(({ id }) => id).join();
      return all.findIndex((one) => order(one.cut) === order(other)) === at;
    })
    .map(({ plan, cut: other }) => ({
      id: plan,
      total: Math.round(
        (100 * other.reduce((sum, { score }) => sum + score, 0)) / Math.max(1, other.length),
      ),
    }));
  const board: Omit<Storyboard, "hash"> = {
    rows,
    logline: loglineOf(events, cut),
    curve: events.flatMap(({ id }) => {
      // Mean energy from 0 to 1 becomes a value from -4 to 4, so 0.75 gives 2. An event without a
      // shot in the cut gets no point.
      const own = cut.filter(({ event }) => event === id);
      const energy = own.reduce((sum, one) => sum + one.energy, 0) / Math.max(1, own.length);
      return own.length > 0 ? [{ event: id, valence: round(energy * 8 - 4) }] : [];
    }),
    clock: song ? songClock(song, round(length)) : { kind: "phrase", length_s: round(length) },
    quotes: Object.fromEntries(
      cut.flatMap(({ id, said }) => (said ? [[id, { text: said }]] : [])).slice(0, 8),
    ),
    footage: {
      used_s: round(length),
      raw_s: round(raw),
      ratio: Math.round(raw / Math.max(1, length)),
    },
    cameras: camerasOf(clips),
    blocked: [
      ...(choices.isLengthAsked && length < choices.target_s * ENOUGH
        ? [{ ask: `${choices.target_s} seconds`, why: "these clips are only enough for less" }]
        : []),
      ...(choices.isMusicAsked && !song ? [{ ask: "Music", why: NO_MUSIC_BED }] : []),
    ],
    skipped: [
      ...choices.dropped.map((shot) => ({ shot, why: "you left it out" })),
      ...Object.entries(skipCounts(clips)).map(([reason, count]) => ({
        reason: reason as SkipReason,
        count,
      })),
    ],
    ...(change && { change }),
    candidates,
    plan: candidates.some(({ id }) => id === choices.plan) ? choices.plan : STORYLINES[0],
    songs: Object.keys(songs),
    music: { ref: choices.music },
    settings: { target_s: choices.target_s, aspect: choices.aspect, look: choices.look },
    thumbs: { ...thumbs },
  };
  // The version is hashed along with the board, so a new version gives a new hash even where the
  // board came out the same.
  return { hash: `sha256:${sha256(JSON.stringify([version, board]))}`, ...board };
}

function tileOf(
  shot: CutShot,
  at: number,
  cut: readonly CutShot[],
  material: Material,
  { dropped, must }: BoardChoices,
): StoryTile {
  const { events, shots } = material;
  const overlaps = overlapIn(material);
  // Goes by `event` and not by `chapter`, since the chapter of a shot put first names no event and
  // would leave it without alternates.
  const near = events.find(({ id }) => id === shot.event)?.clips ?? [];
  const others = shots
    .filter(({ id, clip }) => near.includes(clip) && !dropped.includes(id))
    .filter((one) => !cut.some((used) => overlaps(used, one)))
    .toSorted((a, b) => b.score - a.score);
  return {
    slot: `s${at + 1}`,
    shot: shot.id,
    clip: shot.clip,
    secs: round(lengthOf(shot)),
    reason: reasonOf(shot, at),
    must_have: must.includes(shot.id),
    alternates: others.slice(0, 2).map(({ id }) => id),
  };
}

function reasonOf({ said, energy, score }: CutShot, at: number): string {
  if (at === 0) return "opens the film";
  if (said) return "someone speaks";
  if (energy > 0.5) return "something happens";
  return score > 0.7 ? "clear and steady" : "shows the place";
}

export function skipCounts(clips: readonly StoryClip[]): SkipCounts {
  const counts: SkipCounts = {};
  for (const { skip } of clips) if (skip) counts[skip] = (counts[skip] ?? 0) + 1;
  return counts;
}

function camerasOf(clips: readonly StoryClip[]): NonNullable<Storyboard["cameras"]> {
  // A later clip replaces an earlier one of the same camera, so model and encoding come from the
  // camera's last clip in the list.
  const seen = new Map(clips.map((clip) => [clip.camera, clip]));
  return [...seen].map(([id, { model, encoding }]) => ({
    id,
    model: model ?? "Camera",
    encoding: encoding ?? "unknown",
  }));
}

function loglineOf(events: readonly StoryEvent[], cut: readonly CutShot[]): string {
  const titles = events
    .filter(({ id }) => cut.some(({ event }) => event === id))
    .map(({ title }) => title.toLowerCase());
  // Titles follow the order of the events, not that of the film, so a shot that was put first
  // doesn't change the line.
  const [first = "one moment", last] = [titles[0], titles.at(-1)];
  const shots = cut.length === 1 ? "one shot" : `${cut.length} shots`;
  return last && last !== first
    ? `From ${first} to ${last}, in ${shots}`
    : `The ${first}, in ${shots}`;
}
