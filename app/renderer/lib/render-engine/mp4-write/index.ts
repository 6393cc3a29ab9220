/**
 * NAME     mp4-write: puts encoded pictures and sound into an MP4 or QuickTime movie
 * PURPOSE  The movie's index stands before its media, so that it plays while it is still arriving.
 * SCOPE    createMp4Writer. The finished file is the head that `finish` returns, then the payload.
 * NOTES    Keeps only numbers for each sample. The bytes leave at once through `writePayload`.
 */
import {
  type AudioOptions,
  type Chapter,
  ftyp,
  mdatHeader,
  moov,
  timed,
  type Track,
  type VideoOptions,
} from "./boxes.ts";
import { Bytes } from "./bytes.ts";

const MAX_CHUNK_SAMPLES = 1024;

export interface Mp4Options {
  container: "mp4" | "mov";
  movieTimescale?: number;
  video: VideoOptions;
  audio?: AudioOptions;
  /** In rising order, in the picture's timescale. */
  chapters?: readonly Chapter[];
  /** Called with each piece of the payload, in the order of the file. */
  writePayload: (bytes: Uint8Array) => void;
}

export interface EncodedPicture {
  data: Uint8Array;
  pts: number;
  duration: number;
  key: boolean;
}

export interface Mp4Writer {
  /** In the encoder's order. */
  addVideo(picture: EncodedPicture): void;
  /** `duration` is in samples. */
  addAudio(frame: { data: Uint8Array; duration: number }): void;
  /** Writes the chapters, and returns what stands before the payload. */
  finish(): Uint8Array;
  readonly payloadBytes: number;
  readonly videoSamples: number;
  readonly audioSamples: number;
}

export function createMp4Writer(options: Mp4Options): Mp4Writer {
  const { container, video, audio, writePayload, chapters = [] } = options;
  const isQuickTime = container === "mov";
  const movieTimescale = options.movieTimescale ?? (isQuickTime ? 600 : 1000);
  const picture = newTrack(1, "video", video.timescale);
  const sound = audio ? newTrack(2, "audio", audio.sampleRate) : null;
  let payloadBytes = 0;
  let isFinished = false;

  return {
    addVideo({ data, pts, duration, key }) {
      mustBeOpen();
      add(picture, data, pts, duration, key);
    },
    addAudio({ data, duration }) {
      mustBeOpen();
      if (!sound) throw new Error("this movie has no sound");
      add(sound, data, (sound.pts.at(-1) ?? 0) + (sound.durations.at(-1) ?? 0), duration, true);
    },
    finish,
    get payloadBytes() {
      return payloadBytes;
    },
    get videoSamples() {
      return picture.sizes.length;
    },
    get audioSamples() {
      return sound?.sizes.length ?? 0;
    },
  };

  function mustBeOpen(): void {
    if (isFinished) throw new Error("the movie is finished");
  }

  function add(track: Track, data: Uint8Array, pts: number, duration: number, key: boolean): void {
    const at = payloadBytes;
    writePayload(data);
    payloadBytes += data.length;
    const chunk = track.chunks.at(-1);
    if (chunk && track.end === at && chunk.count < MAX_CHUNK_SAMPLES) chunk.count++;
    else track.chunks.push({ count: 1, at });
    track.end = payloadBytes;
    track.sizes.push(data.length);
    track.durations.push(duration);
    track.pts.push(pts);
    if (key) track.keys.push(track.sizes.length);
  }

  function finish(): Uint8Array {
    mustBeOpen();
    isFinished = true;
    if (picture.sizes.length === 0) throw new Error("the movie has no picture");
    const tracks = [picture, ...(sound ? [sound] : [])];
    if (chapters.length > 0) tracks.push(chapterTrack(tracks.length + 1));

    const movie = {
      isQuickTime,
      movieTimescale,
      video,
      audio: audio ?? null,
      tracks: tracks.map(timed),
    };
    const type = ftyp(isQuickTime);
    const header = mdatHeader(payloadBytes);
    // Offsets have a fixed width, so the index's length doesn't depend on them.
    const base = type.length + moov(movie, 0).length + header.length;
    return new Bytes().raw(type.bytes()).raw(moov(movie, base).bytes()).raw(header.bytes()).bytes();
  }

  function chapterTrack(id: number): Track {
    const track = newTrack(id, "text", video.timescale);
    const total = timed(picture).length;
    chapters.forEach(({ start, name }, index) => {
      const end = chapters[index + 1]?.start ?? total;
      const text = new TextEncoder().encode(name);
      const sample = new Bytes().u16(text.length).raw(text).bytes();
      add(track, sample, index === 0 ? 0 : start, Math.max(1, end - start), true);
    });
    return track;
  }
}

function newTrack(id: number, kind: Track["kind"], timescale: number): Track {
  return { id, kind, timescale, sizes: [], durations: [], pts: [], keys: [], chunks: [], end: -1 };
}
