/**
 * NAME     files: the files that a story's job writes, and the film as the app's own export takes it
 */
import { join } from "node:path";
import type { CueWire, RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import type { TimelineSnapshot } from "#main/shared/video-wire.ts";
import { captionLookOf } from "../edit/caption-look.ts";
import { subtitles } from "../edit/captions.ts";
import type { ResultFile } from "../result-files.ts";
import { type CutShot, solve } from "./board.ts";
import { materialOf, type StoryMemory } from "./memory.ts";
import { storyFcpxml, storyXmeml } from "./project-file.ts";
import { type FilmTimeline, kindsOf, timelineOf } from "./timeline.ts";

/** The film's shots, with the cuts where something moves. */
export function finalCut(memory: StoryMemory): CutShot[] {
  // A move is looked up by where solve put the shot, while filmsOf looks up its gain by where it
  // is after the move. A shot that moves therefore has a different key in each table.
  return solve(materialOf(memory), memory.choices).map((shot) => {
    const move = memory.moves[placeOf(shot)] ?? 0;
    const duration = memory.clips.find(({ id }) => id === shot.clip)?.duration ?? shot.to;
    // The stretch shifts as a whole and keeps its length, but stays within the clip. From 0.3 to
    // 4.3 with a move of -0.5, it goes back by only 0.3 and plays 0 to 4.
    const by = Math.max(-shot.from, Math.min(duration - shot.to, move));
    return { ...shot, from: shot.from + by, to: shot.to + by };
  });
}

/**
 * The key of `moves` and `gains`. Another pace or song can shift a shot's start and so change its
 * key, and the lookups then fall back to 0.
 */
export const placeOf = ({ clip, from }: { clip: string; from: number }): string =>
  `${clip}@${from.toFixed(3)}`;

/** A name that none of the library's events has. */
export function eventName({ params }: StoryMemory): string {
  const taken = new Set(params.existing_events);
  const name = `${params.story} (Ottervale)`;
  // Tries the plain name, then the same with 2, 3 and so on. The counter runs one ahead, as its
  // first value stands for the plain name.
  for (let at = 2; ; at += 1) {
    const next = at === 2 ? name : `${name} ${at - 1}`;
    if (!taken.has(next)) return next;
  }
}

const tagOf = ({ revision }: StoryMemory): string =>
  revision === 1 ? "(Ottervale)" : `(Ottervale r${revision})`;

export function filmsOf(memory: StoryMemory): FilmTimeline[] {
  const { params, choices, songs, gains, luts } = memory;
  const song = songs[choices.music];
  const cut = finalCut(memory);
  // All shapes of the film share these parts. A shot without a known gain gets 0, and the song's
  // `from` is its first beat, or 0 where none is known.
  const parts = {
    clips: new Map(memory.clips.map((clip) => [clip.id, clip])),
    cut,
    gains: Object.fromEntries(cut.map((shot) => [shot.id, gains[placeOf(shot)] ?? 0])),
    luts,
    song: song ? { ...song, from: song.beat?.first ?? 0 } : null,
  };
  return kindsOf(choices.aspect).map((kind) => {
    const shape = kind === "vertical" ? " vertical" : "";
    return timelineOf(kind, `${params.story}${shape} ${tagOf(memory)}`, parts);
  });
}

export function filesOf(memory: StoryMemory, withFilm: boolean): ResultFile[] {
  const { params, clips, events, customLut, isOrganised, revision } = memory;
  const films = withFilm ? filmsOf(memory) : [];
  const isPremiere = params.editor === "premiere";
  // `withClips` is true when there is no film yet, and otherwise only in the first revision of a
  // story that isn't organised.
  const story = {
    event: eventName(memory),
    clips,
    events,
    withClips: !withFilm || (!isOrganised && revision === 1),
    films,
    options: params.import_options,
    customLut,
  };
  // The film's own file keeps the plain name.
  const early = !withFilm && params.kind === "story" ? " clips" : "";
  // A film with speech gets captions under its own project name; one without gets no file.
  const captions = films.flatMap((film): ResultFile[] => {
    const cues = cuesOf(film);
    if (cues.length === 0) return [];
    return [{ name: `${film.project}.srt`, role: "captions", text: subtitles(cues) }];
  });
  return [
    {
      name: `${params.story}${early} ${tagOf(memory)}.${isPremiere ? "xml" : "fcpxml"}`,
      role: "project",
      text: isPremiere ? storyXmeml(story) : storyFcpxml(story),
    },
    ...captions,
  ];
}

/**
 * A rate is a fraction: 300 frames at 30000/1001 are 10.01 seconds.
 */
const secondsIn = ({ rate }: FilmTimeline, frames: number): number =>
  (frames * rate.den) / rate.num;

const cuesOf = (film: FilmTimeline) =>
  film.shots.flatMap(({ said, start, end }) =>
    said ? [{ text: said, start: secondsIn(film, start), end: secondsIn(film, end) }] : [],
  );

/**
 * Takes just the first film, also when there are two shapes, and gives null when there is none.
 */
export function filmSnapshot(memory: StoryMemory): TimelineSnapshot | null {
  const [film] = filmsOf(memory);
  if (!film) return null;
  const { params, revision } = memory;
  const spec = renderSpec(film, params.outDir);
  return { kind: "timeline", revision, project: film.project, spec, held: [], handles: null };
}

function renderSpec(film: FilmTimeline, outDir: string): RenderSpecWire {
  const { project, rate, frames, width, height, shots, song } = film;
  const clips = [...new Set(shots.map(({ clip }) => clip))];
  const spans = shots.map(({ clip, start, end, from }) => {
    // A clip without a rate counts as 25. For a `from` of 60 frames at 50 and a movie at 25,
    // `begin` is 60 * 25 / 50 = 30.
    const [num, den] = clip.fps ?? [25, 1];
    // The movie counts a recording's frames at its own rate.
    const begin = Math.round((from * den * rate.num) / (num * rate.den));
    const src = { start: begin, end: begin + end - start };
    return { clip, media: clip.id, seq: { start, end }, src };
  });
  const cues = shots.flatMap(({ said, start, end }): CueWire[] =>
    said ? [{ seq: { start, end }, text: said }] : [],
  );
  // A chapter begins where the shot before has another one. The first shot has none before it, so
  // it begins one too.
  const chapters = shots.flatMap(({ chapter, start }, at) =>
    shots[at - 1]?.chapter === chapter ? [] : [{ start, name: chapter }],
  );
  // A single chapter isn't listed. Clips without channels stay in the picture but get no sound
  // span, and the song lasts as long as the film.
  return {
    v: 1,
    output: {
      file: join(outDir, `${project}.mp4`),
      container: "mp4",
      codec: "h264",
      width,
      height,
      captions: cues.length > 0 ? "burned" : "none",
    },
    rate,
    duration: frames,
    media: [
      ...clips.map(({ id, file }) => ({ id, file, kind: "video" as const })),
      ...(song ? [{ id: "song", file: song.file, kind: "audio" as const }] : []),
    ],
    video: spans.map(({ clip: _clip, ...span }) => span),
    audio: spans.filter(({ clip }) => clip.channels > 0).map(({ clip: _clip, ...span }) => span),
    ...(song && { music: { media: "song", seq: { start: 0, end: frames }, gain_db: -6 } }),
    ...(cues.length > 0 && { captions: { cues, look: captionLookOf({}, { width, height }) } }),
    ...(chapters.length > 1 && { chapters }),
  };
}
