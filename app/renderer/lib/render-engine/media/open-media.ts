/**
 * NAME     open-media: opens a media file of a render spec
 * PURPOSE  Tells from the bytes which reader serves a file. Names don't reach the export page.
 * SCOPE    openMedia. openFile, for files that are neither picture nor sound.
 */
import { type Movie, packetsOf, type Read, readWholeMovie, type Track } from "../mp4-read/index.ts";
import { RenderError } from "../spec/node.ts";
import type { Media, RenderSpec } from "../spec/types.ts";
import { cachedReader } from "./cached-reader.ts";
import {
  aiffHeader,
  MP3_DECODER_DELAY,
  mp3Frames,
  mp3Gapless,
  mp3Samples,
  type SoundHeader,
  wavHeader,
} from "./sound-files.ts";
import {
  codedSource,
  editedSource,
  type PcmLayout,
  pcmSource,
  type SoundSource,
} from "./sound-source.ts";
import { type VideoSource, videoSource } from "./video-source.ts";

/** What the page's bridge offers of the job's files, by media id. */
export interface MediaFiles {
  stat(id: string): Promise<{ exists: boolean; isFile?: boolean; size?: number }>;
  read(id: string, offset: number, length: number): Promise<Uint8Array>;
}

export interface OpenMedia {
  kind: Media["kind"];
  /** Its length at the movie's rate. A still picture has no end. */
  frames: number;
  /** Null when it has no sound. */
  audio: SoundSource | null;
  /**
   * Of a movie. Each use needs a source of its own: a source closes its last frame when it returns
   * the next, and both sides of a dissolve can come from one recording.
   */
  openPicture: (() => VideoSource) | null;
  still: ImageBitmap | null;
}

interface OpenFile {
  read: Read;
  size: number;
}

const HEAD = 2 ** 20;
/** After a sleep, an outside disk takes a while to come back. One that was unplugged doesn't. */
const DISK_WAITS_MS = [0, 3000, 10_000];
const PCM_BITS = new Set([8, 16, 24, 32, 64]);
const MOVIE_BOXES = new Set(["ftyp", "moov", "mdat", "wide", "free"]);

export async function openFile(files: MediaFiles, id: string): Promise<OpenFile> {
  const { exists, isFile, size = 0 } = await files.stat(id);
  if (!exists) throw new RenderError("media_missing", "a media file is missing", { media: id });
  if (!isFile) throw unreadable(id, "it is not a file");
  let waits = DISK_WAITS_MS;
  const read: Read = async (offset, length) => {
    for (const wait of waits) {
      try {
        return await files.read(id, offset, length);
      } catch {
        await new Promise((resolve) => setTimeout(resolve, wait));
      }
    }
    return files.read(id, offset, length).catch(() => {
      waits = []; // a job that goes on without this picture would wait again for each later one
      throw unreadable(id, "it can't be read any more");
    });
  };
  return { size, read: cachedReader(read, size) };
}

export async function openMedia(
  files: MediaFiles,
  { id, kind }: Media,
  { num, den }: RenderSpec["rate"],
): Promise<OpenMedia> {
  const file = await openFile(files, id);
  const media: OpenMedia = { kind, frames: Infinity, audio: null, openPicture: null, still: null };
  if (kind === "image") return { ...media, still: await openStill(file, id) };

  const opened = (await openSound(file, id)) ?? (await openMovie(file, id));
  return { ...media, ...opened, frames: Math.round((opened.seconds * num) / den) };
}

function unreadable(media: string, why: string): RenderError {
  return new RenderError("media_unreadable", why, { media });
}

async function openStill({ read, size }: OpenFile, id: string): Promise<ImageBitmap> {
  const bytes = Uint8Array.from(await read(0, size));
  // The compositor multiplies by the transparency itself.
  const options = { premultiplyAlpha: "none" } as const;
  return createImageBitmap(new Blob([bytes]), options).catch(() => {
    throw unreadable(id, "the picture would not decode");
  });
}

interface Opened {
  seconds: number;
  audio: SoundSource | null;
  openPicture?: () => VideoSource;
}

/** Returns null for a file that is no plain sound file. */
async function openSound({ read, size }: OpenFile, id: string): Promise<Opened | null> {
  const head = await read(0, HEAD);
  const header = wavHeader(head) ?? aiffHeader(head);
  if (header) return openPcm(read, size, header, id);
  return isMp3(head) ? openMp3(read, size, id) : null;
}

function openPcm(read: Read, size: number, header: SoundHeader, id: string): Opened {
  if (header.unsupported || !PCM_BITS.has(header.bits)) throw undecodable(id);
  const dataBytes = header.dataBytes ?? size - header.dataOffset;
  const audio = pcmSource(read, { ...header, dataBytes });
  return { audio, seconds: audio.totalFrames / audio.rate };
}

const undecodable = (id: string) =>
  unreadable(id, "the sound is in a form this computer does not decode");

export function isMp3(head: Uint8Array): boolean {
  const [first = 0, second = 0] = head;
  const isTagged = String.fromCharCode(...head.subarray(0, 3)) === "ID3";
  const isSync = first === 0xff && second >= 0xe0 && (second & 6) !== 0; // an AAC stream has no layer
  const box = String.fromCharCode(...head.subarray(4, 8));
  return (isTagged || isSync) && !MOVIE_BOXES.has(box);
}

async function openMp3(read: Read, size: number, id: string): Promise<Opened> {
  const bytes = await read(0, size);
  const { frames, sampleRate, channels } = mp3Frames(bytes);
  if (frames.length === 0) throw unreadable(id, "it has no sound");
  const { info, tagged, delay } = mp3Gapless(bytes, frames);
  let first = 0;
  const packets = (info ? frames.slice(1) : frames).map(({ offset, size, samples }) => {
    first += samples;
    return { offset, size, frames: samples, first: first - samples };
  });
  const audio = codedSource(read, {
    packets,
    config: { codec: "mp3", sampleRate, numberOfChannels: channels },
    start_s: tagged ? -(delay + MP3_DECODER_DELAY) / sampleRate : 0,
    media: id,
  });
  return { audio, seconds: mp3Samples(bytes, frames) / sampleRate };
}

async function openMovie({ read, size }: OpenFile, id: string): Promise<Opened> {
  const movie = await readWholeMovie(read, size).catch((error: unknown) => {
    throw error instanceof RenderError ? unreadable(id, error.message) : error;
  });
  const picture = trackOf(movie, "video");
  const sound = trackOf(movie, "audio");
  return {
    seconds: movie.duration_s,
    audio: sound ? playedSound(trackSound(read, sound, id), sound) : null,
    openPicture() {
      if (!picture) throw unreadable(id, "the recording has no picture");
      return videoSource(read, picture, id);
    },
  };
}

function trackOf({ tracks }: Movie, kind: Track["kind"]): Track | undefined {
  const found = tracks.filter((track) => track.kind === kind && track.frames > 0);
  return found.find(({ disabled }) => !disabled) ?? found[0];
}

function playedSound(source: SoundSource, { edits }: Track): SoundSource {
  return edits.length > 0 ? editedSource(source, edits) : source;
}

function trackSound(read: Read, track: Track, media: string): SoundSource {
  const { codec, channels, sampleRate, start_s, config, frames } = track;
  if (track.pcm) {
    const { bits, bytesPerFrame, pcmChunks } = track;
    const isPacked = PCM_BITS.has(bits) && bytesPerFrame === (channels * bits) / 8;
    if (!isPacked) return silentlyUnused(sampleRate, frames, media);
    const layout: PcmLayout = { ...track, isSigned8: track.fourcc !== "raw " };
    return pcmSource(read, layout, start_s, pcmChunks);
  }
  if (!codec) return silentlyUnused(sampleRate, frames, media);
  return codedSource(read, {
    packets: packetsOf(track),
    config: {
      codec,
      sampleRate,
      numberOfChannels: channels,
      ...(config && codec !== "mp3" && { description: config }),
    },
    start_s,
    media,
  });
}

/** A recording whose own sound can't be decoded still serves for its picture. */
function silentlyUnused(rate: number, totalFrames: number, media: string): SoundSource {
  return { channels: 0, rate, totalFrames, read: () => Promise.reject(undecodable(media)) };
}
