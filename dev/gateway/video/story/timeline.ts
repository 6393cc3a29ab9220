/**
 * NAME     timeline: a film's shots in whole frames, at one rate and in one shape
 * PURPOSE  The project, the captions and the movie are all made from it.
 */
import type { BoardChoices, CutShot } from "./board.ts";
import type { StoryClip } from "./clips.ts";

export type MovieKind = "highlight" | "vertical";

export interface TimelineShot {
  id: string;
  clip: StoryClip;
  /** Where it plays, in frames of the film. */
  start: number;
  end: number;
  /** Where it begins, in frames of the clip. */
  from: number;
  said: string | null;
  chapter: string;
  /** What its sound is raised by. */
  gain_db: number;
  /** A LUT file that gives it the film's colour. */
  lut: string | null;
}

export interface FilmTimeline {
  kind: MovieKind;
  project: string;
  rate: { num: number; den: number };
  width: number;
  height: number;
  frames: number;
  shots: TimelineShot[];
  song: { file: string; from: number; duration: number; rate: number; channels: number } | null;
}

export const kindsOf = (aspect: BoardChoices["aspect"]): MovieKind[] =>
  aspect === "both" ? ["highlight", "vertical"] : [aspect === "9:16" ? "vertical" : "highlight"];

export interface FilmParts {
  clips: ReadonlyMap<string, StoryClip>;
  cut: readonly CutShot[];
  gains: Readonly<Record<string, number>>;
  luts: Readonly<Record<string, string>>;
  song: FilmTimeline["song"];
}

export function timelineOf(
  kind: MovieKind,
  project: string,
  { clips, cut, gains, luts, song }: FilmParts,
): FilmTimeline {
  const used = cut.flatMap(({ clip }) => clips.get(clip) ?? []);
  const rate = commonRate(used);
  const [long, short] = sizeOf(used);
  let seconds = 0;
  const frameAt = (time: number) => Math.round((time * rate.num) / rate.den);
  const shots = cut.flatMap((shot): TimelineShot[] => {
    const clip = clips.get(shot.clip);
    if (!clip?.fps) return [];
    const start = frameAt(seconds);
    seconds += shot.to - shot.from;
    const end = frameAt(seconds);
    const [num, den] = clip.fps;
    const length = ((end - start) * rate.den) / rate.num;
    // Rounding must not reach past the clip's last frame.
    const latest = Math.floor(((clip.duration - length) * num) / den);
    const from = Math.max(0, Math.min(latest, Math.round((shot.from * num) / den)));
    const { id, said = null, chapter } = shot;
    const colour = { gain_db: gains[id] ?? 0, lut: luts[clip.camera] ?? null };
    return end > start ? [{ id, clip, start, end, from, said, chapter, ...colour }] : [];
  });
  const [width, height] = kind === "vertical" ? [short, long] : [long, short];
  return { kind, project, rate, width, height, frames: frameAt(seconds), shots, song };
}

function commonRate(clips: readonly StoryClip[]): { num: number; den: number } {
  const rates = clips.flatMap(({ fps }) => (fps ? [fps.join("/")] : []));
  const count = (rate: string) => rates.filter((one) => one === rate).length;
  const [most = "25/1"] = rates.toSorted((a, b) => count(b) - count(a));
  const [num = 25, den = 1] = most.split("/").map(Number);
  return { num, den };
}

/** Returns the size of the largest clip, with its longer side first. */
function sizeOf(clips: readonly StoryClip[]): [long: number, short: number] {
  const [largest] = clips.toSorted((a, b) => b.width * b.height - a.width * a.height);
  const { width = 1920, height = 1080 } = largest ?? {};
  return [Math.max(width, height), Math.min(width, height)];
}
