/**
 * NAME     probe: a file's length, tracks, colours and metadata
 * PURPOSE  Answers by the rules of the media framework of macOS, so that callers read both alike.
 * SCOPE    probeMovie
 * NOTES    Reads the index alone. Only an MP3 is read whole.
 */
import { boxes, Body } from "../mp4-read/boxes.ts";
import { type Movie, type Read, readWholeMovie, type Track } from "../mp4-read/index.ts";
import { isMp3 } from "../media/open-media.ts";
import {
  aiffHeader,
  mp3Frames,
  mp3Samples,
  type SoundHeader,
  wavHeader,
} from "../media/sound-files.ts";
import { RenderError } from "../spec/node.ts";
import { type ColourNames, colourOf } from "./colour.ts";
import { type MetaPair, metadata } from "./metadata.ts";

/**
 * A time is value / timescale seconds. The value is kept as a string of whole units, so no
 * fraction is lost.
 */
type Time = [value: string, timescale: number, flags: 1];

/**
 * Optional fields are left out when they do not apply, which callers must tell apart from null: a
 * file with sound only has no `fps`, while a single picture has an `fps` of null.
 */
export interface Probe {
  duration: Time | null;
  tracks: number;
  protected: boolean;
  meta?: MetaPair[];
  audioTracks: number;
  audioRate?: number;
  audioChannels?: number;
  videoTracks: number;
  fps?: number | null;
  frameDuration?: Time | null;
  width?: number;
  height?: number;
  display?: [number, number];
  transform?: Track["matrix"];
  hdr?: boolean;
  codec?: string;
  color?: ColourNames;
}

const HEAD = 64 * 1024;
/**
 * An MP3 is held in memory as a whole, so its size is limited before it is read.
 */
const MAX_MP3 = 256 * 1024 * 1024;
const PROTECTED = new Set(["encv", "enca", "drms", "drmi"]);

const UNKNOWN_FORM = "the sound is in a form this computer does not read";

const timeOf = (value: number, timescale: number): Time => [String(value), timescale, 1];
/**
 * Seven significant digits: 30000 / 1001 becomes 29.97003.
 */
const rounded = (value: number): number => Number(value.toPrecision(7));

/**
 * The content decides the kind, not a file name. WAV and AIFF are tried first, then MP3, and
 * whatever is left is read as a movie, whose reader refuses what it cannot parse.
 */
export async function probeMovie(read: Read, size: number): Promise<Probe> {
  const head = await read(0, Math.min(HEAD, size));
  const header = wavHeader(head) ?? aiffHeader(head);
  if (header) return soundFile(header, size);
  return isMp3(head) ? mp3File(read, size) : movieFile(read, size, head);
}

function unreadable(why: string): RenderError {
  return new RenderError("media_unreadable", why);
}

function soundFile(header: SoundHeader, size: number): Probe {
  if (header.unsupported) throw unreadable(UNKNOWN_FORM);
  const { channels, bits, sampleRate, dataOffset, dataBytes } = header;
  // The header may give no length, or one beyond the end of the file, so the bytes really there
  // set the limit. With 16-bit stereo a frame takes 4 bytes, and 10 bytes give 2 whole frames.
  const bytes = Math.min(dataBytes ?? Infinity, Math.max(0, size - dataOffset));
  return soundOnly(Math.floor(bytes / ((channels * bits) / 8)), sampleRate, channels);
}

async function mp3File(read: Read, size: number): Promise<Probe> {
  if (size > MAX_MP3) throw unreadable("the sound file is too large");
  const bytes = await read(0, size);
  const { frames, sampleRate, channels } = mp3Frames(bytes);
  if (frames.length === 0) throw unreadable("it has no sound");
  return soundOnly(mp3Samples(bytes, frames), sampleRate, channels);
}

/**
 * The duration counts samples at the sound's own rate: 96,000 at 48,000 is 2 s.
 */
function soundOnly(samples: number, audioRate: number, audioChannels: number): Probe {
  return {
    duration: timeOf(samples, audioRate),
    tracks: 1,
    protected: false,
    audioTracks: 1,
    audioRate,
    audioChannels,
    videoTracks: 0,
  };
}

/** A protected one has its own reason. */
const isReadable = (sound: Track): boolean =>
  sound.pcm || PROTECTED.has(sound.fourcc) || sound.codec !== null;

async function movieFile(read: Read, size: number, head: Uint8Array): Promise<Probe> {
  const movie = await readWholeMovie(read, size);
  const { tracks, trackCount, moov } = movie;
  const [index] = boxes(moov);
  // Bytes 4 to 11 hold the name of the first box and its main brand, which is "qt" and two spaces
  // for QuickTime.
  const isQuickTime = String.fromCharCode(...head.subarray(4, 12)) === "ftypqt  ";
  const meta = index ? metadata(new Body(moov, index), isQuickTime) : [];
  const pictures = tracks.filter(({ kind }) => kind === "video");
  const sounds = tracks.filter(({ kind }) => kind === "audio");
  // The first track of each kind describes the file; later ones only add to the counts.
  const [picture] = pictures;
  const [sound] = sounds;
  // A song would be found out only when its edit is exported. A recording still serves for its picture.
  if (!picture && sound && !isReadable(sound)) throw unreadable(UNKNOWN_FORM);
  // Zero stands for an unknown value here, and the field is then left out of the answer.
  const { sampleRate = 0, channels = 0 } = sound ?? {};
  return {
    duration: longestEnd(movie),
    tracks: trackCount,
    protected: tracks.some(({ fourcc }) => PROTECTED.has(fourcc)),
    ...(meta.length > 0 && { meta }),
    audioTracks: sounds.length,
    ...(sampleRate > 0 && { audioRate: sampleRate }),
    ...(channels > 0 && { audioChannels: channels }),
    videoTracks: pictures.length,
    ...(picture && pictureOf(picture)),
  };
}

/**
 * Finds the end of the track that ends last, or null if no track has an edit end. `editEnd` is in
 * the movie's scale, but an assumed delay is in the track's, so the end is converted before the
 * delay is taken off. An end of 2000 at scale 1000, with a delay of 1024 at 48,000, gives 96,000 -
 * 1024 = 94,976.
 */
function longestEnd({ tracks, movieScale }: Movie): Time | null {
  let longest: { value: number; timescale: number } | null = null;
  for (const { editEnd, assumedDelay, timescale } of tracks) {
    if (editEnd === null) continue;
    const end =
      assumedDelay > 0
        ? {
            value: Math.max(0, Math.round((editEnd * timescale) / movieScale) - assumedDelay),
            timescale,
          }
        : { value: editEnd, timescale: movieScale };
    // Ends may have different scales, so they are compared in seconds. On a tie the earlier track
    // stays.
    if (!longest || end.value / end.timescale > longest.value / longest.timescale) longest = end;
  }
  return longest && timeOf(longest.value, longest.timescale);
}

function pictureOf(track: Track): Partial<Probe> {
  const { samples, timescale, size, fourcc } = track;
  // Decode times rise steadily even when pictures are reordered, so they give the steps between
  // pictures.
  const times = samples.map(({ dts }) => dts);
  const steps = times.slice(1).map((time, at) => time - times[at]!);
  // Steps of zero or less are passed over, since a frame duration of 0 would be useless.
  const shortest = steps.reduce(
    (least, step) => (step > 0 && step < least ? step : least),
    Infinity,
  );
  const hasStep = Number.isFinite(shortest);
  // The last picture has no next one to measure to, so the shortest step stands for its duration.
  // Decode times 0, 1001, 2002 at 30,000 give a span of 3003 and so 29.97003 pictures a second.
  const span = (times.at(-1) ?? 0) - (times[0] ?? 0) + (hasStep ? shortest : 0);
  const [width, height] = size;
  // A matrix of zeros would make the displayed size 0 by 0, so it counts as no transform.
  const transform: Track["matrix"] = track.matrix.some((value) => value !== 0)
    ? track.matrix
    : [1, 0, 0, 1];
  const [a, b, c, d] = transform;
  const { hdr, color } = colourOf(track);
  // `display` keeps its sign: a quarter turn [0, 1, -1, 0] of 1920 by 1080 gives -1080 and 1920,
  // so a caller that wants a plain size must take absolute values.
  return {
    fps: span > 0 ? rounded(samples.length / (span / timescale)) : null,
    frameDuration: hasStep ? timeOf(shortest, timescale) : null,
    width,
    height,
    display: [a * width + c * height, b * width + d * height],
    transform,
    hdr,
    codec: fourcc,
    ...(color && { color }),
  };
}
