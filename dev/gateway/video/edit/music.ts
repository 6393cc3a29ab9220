/**
 * NAME     music: the song or the loops under an edit
 * SCOPE    musicOf an edit, musicWire for its render spec, and how songs stand in project files
 * NOTES    The music is turned down while somebody speaks only in the render spec. In a project it has one level.
 */
import { basename } from "node:path";
import { pathToFileURL } from "node:url";
import type { RenderSpecWire, SpanWire } from "#main/shared/render-spec-wire.ts";
import type { EditParams } from "#main/shared/video-wire.ts";
import { editSpan, type Kept, lengthOf, type Recording } from "./cuts.ts";
import { sentencesOf } from "./words.ts";
import { xml } from "../projects/xml-text.ts";

export interface Sound {
  id: string;
  file: string;
  duration: number;
  rate?: number;
  channels?: number;
}
export interface Music {
  sound: Sound;
  /** Loops are repeated, a song ends. */
  isLoop: boolean;
  /** Frames of the edit. Each piece plays from the sound's start. */
  pieces: SpanWire[];
  gain_db: number;
}

const USUAL_DB = -14;
const DUCK_DB = -8;
const RAMP_S = 0.3;

export function musicOf(
  { music, mix }: EditParams,
  { kept, rate }: { kept: readonly Kept[]; rate: Recording["rate"] },
): Music | null {
  const given = music && "loops" in music ? music.loops[0] : music;
  if (!given) return null;
  const length = lengthOf(kept);
  const whole = Math.floor((given.duration_s * rate.num) / rate.den);
  if (whole < 1) return null;
  const isLoop = music !== undefined && "loops" in music;
  const count = isLoop ? Math.ceil(length / whole) : 1;
  const pieces = Array.from({ length: count }, (_, at) => ({
    start: at * whole,
    end: Math.min(length, (at + 1) * whole),
  }));
  const sound = { id: "song", file: given.file, duration: given.duration_s };
  return { sound, isLoop, pieces, gain_db: USUAL_DB + (mix?.gain_db ?? 0) };
}

export function musicWire(
  { isLoop, pieces, gain_db }: Music,
  { params, recording, kept }: { params: EditParams; recording: Recording; kept: readonly Kept[] },
): NonNullable<RenderSpecWire["music"]> {
  const { rate, words } = recording;
  const framesIn = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  const { duck_db = DUCK_DB, fade_in_s = 0, fade_out_s = 1 } = params.mix ?? {};
  const length = lengthOf(kept);
  const speech = sentencesOf(words).flatMap(({ first, last }) => {
    const span = editSpan(
      kept,
      framesIn(words[first]?.start ?? 0),
      framesIn(words[last]?.end ?? 0),
    );
    return span ? [span] : [];
  });
  const duck = speech.map((seq) => ({ seq, ramp: framesIn(RAMP_S), db: Math.min(0, duck_db) }));
  if (isLoop) return { pieces: pieces.map((seq) => ({ media: "song", seq, gain_db })), duck };
  const seq = pieces[0] ?? { start: 0, end: length };
  const fades = { fade_in: framesIn(fade_in_s), fade_out: framesIn(fade_out_s) };
  return { media: "song", seq, gain_db, ...fades, duck };
}

// ---- Project files

const urlOf = (file: string): string => xml(pathToFileURL(file).href);

export function soundAsset({ id, file, duration, rate = 48_000, channels = 2 }: Sound): string {
  const length = `start="0s" duration="${Math.floor(duration * rate)}/${rate}s"`;
  return (
    `<asset id="${id}" name="${xml(basename(file))}" ${length} hasAudio="1" audioSources="1"` +
    ` audioChannels="${channels}" audioRate="${rate}"><media-rep kind="original-media" src="${urlOf(file)}"/></asset>`
  );
}

/** Connected to a clip, in whose own time its place is given. `from` and `length` are in seconds. */
export function soundClip(
  { id, file, rate = 48_000 }: Sound,
  {
    offset,
    from,
    length,
    gain_db = 0,
    lane = -1,
  }: { offset: string; from: number; length: number; gain_db?: number; lane?: number },
): string {
  const at = (seconds: number) => `${Math.floor(seconds * rate)}/${rate}s`;
  const clip =
    `<asset-clip ref="${id}" lane="${lane}" offset="${offset}" name="${xml(basename(file))}"` +
    ` start="${at(from)}" duration="${at(length)}"`;
  return gain_db ? `${clip}><adjust-volume amount="${gain_db}dB"/></asset-clip>` : `${clip}/>`;
}
