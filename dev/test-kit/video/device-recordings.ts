/**
 * NAME     device-recordings: recordings in the forms that cameras, phones and other programs write
 * PURPOSE  ffmpeg's usual form hides what a reader gets wrong.
 * SCOPE    DEVICE_RECORDINGS, all of one scene and one tone. The changes to a file's bytes also serve tests in a page.
 */
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { readWholeMovie } from "#page/lib/render-engine/mp4-read/index.ts";
import { ffmpeg } from "./ffmpeg.ts";
import { asCurrentCamera, asDoubledRate, withMatrix } from "./recording-forms.ts";

export const TONE_HZ = 500;
export const SECONDS = 3;
/** What the upright picture shows: one colour above, grey on the lower left, and black beside it. */
export const [RED, WHITE] = [
  [200, 30, 30],
  [255, 255, 255],
];
const [WIDTH, HEIGHT] = [320, 180];

const H264 = "-pix_fmt yuv420p -c:v libx264 -g 30 -bf 2";
const AAC = "-c:a aac -b:a 128k -ac 2";
const NAMED = "-colorspace bt709 -color_primaries bt709 -color_trc bt709 -color_range tv";

interface Form {
  name: string;
  /** ffmpeg's options for the picture and the sound. */
  picture?: string;
  sound?: string;
  rate?: number;
  filter?: string;
  range?: "tv" | "pc";
  isAboutSound?: true;
  container?: "mp4" | "mov";
  /** A white scene in the codes of an HDR curve. */
  hdr?: { curve: string; white: number; grey: number };
  /** Changes the finished file. */
  change?: (file: string) => void | Promise<void>;
}

const FORMS: readonly Form[] = [
  {
    name: "open picture groups, as of drones",
    picture: `-pix_fmt yuv420p -c:v libx264 -g 15 -bf 3 -x264-params open-gop=1:scenecut=0:b-adapt=0 ${NAMED}`,
  },
  { name: "HLG, as of phones", hdr: { curve: "arib-std-b67", white: 721, grey: 476 } },
  { name: "PQ, as of cameras", hdr: { curve: "smpte2084", white: 573, grey: 436 } },
  {
    name: "plain sound in a current camera's form",
    isAboutSound: true,
    sound: "-c:a pcm_s24be -ac 2",
    container: "mov",
    change: inPlace(asCurrentCamera),
  },
  {
    name: "a mirrored front camera",
    filter: "hflip",
    change: inPlace((bytes) => withMatrix(bytes, [-1, 0, 0, 1, WIDTH, 0])),
  },
  {
    name: "a varying frame rate",
    filter: "select=gte(mod(t\\,1)\\,0.3)",
    picture: `${H264} ${NAMED} -vsync vfr -video_track_timescale 600`,
  },
  {
    name: "colours that are named only in part",
    range: "pc",
    picture: `${H264} -colorspace bt709 -color_range pc`,
  },
  {
    name: "HE-AAC",
    isAboutSound: true,
    rate: 22_050,
    sound: "-c:a aac -b:a 64k -ac 2",
    change: inPlace(asDoubledRate),
  },
  { name: "an MP4 that was an MKV", isAboutSound: true, change: throughMkv },
  { name: "one damaged picture", change: (file) => damage(file, "video") },
  {
    name: "one damaged packet of sound",
    isAboutSound: true,
    change: (file) => damage(file, "audio"),
  },
];

export interface DeviceRecording {
  name: string;
  /** Its sound has the form, and not its picture. */
  isAboutSound: boolean;
  /** What the upright picture shows above. */
  top: readonly number[];
  make: (file: string) => Promise<void>;
}

export const DEVICE_RECORDINGS: readonly DeviceRecording[] = FORMS.map((form) => ({
  name: form.name,
  isAboutSound: form.isAboutSound === true,
  top: form.hdr ? WHITE : RED,
  async make(file) {
    const {
      rate = 48_000,
      sound = AAC,
      filter = "null",
      container = "mp4",
      range = "tv",
      hdr,
    } = form;
    const tone = `-f lavfi -i sine=frequency=${TONE_HZ}:sample_rate=${rate}:duration=${SECONDS}`;
    const source = `-f lavfi -i ${hdr ? hdrScene(hdr) : scene(range)},${filter}`;
    const picture = hdr
      ? `-c:v libx264 -qp 4 -g 30 -colorspace bt2020nc -color_primaries bt2020 -color_trc ${hdr.curve} -color_range tv`
      : (form.picture ?? `${H264} ${NAMED}`);
    ffmpeg(`${source} ${tone} -af volume=4 ${picture} ${sound} -f ${container} FILE`, file);
    await form.change?.(file);
  },
}));

function scene(range: "tv" | "pc"): string {
  const boxes = [
    `drawbox=0:0:${WIDTH}:${HEIGHT / 2}:0xC81E1E:fill`,
    `drawbox=0:${HEIGHT / 2}:${WIDTH / 2}:${HEIGHT / 2}:0x808080:fill`,
  ];
  const black = `color=black:s=${WIDTH}x${HEIGHT}:r=30:d=${SECONDS},format=gbrp`;
  return [black, ...boxes, `scale=out_color_matrix=bt709:out_range=${range},format=yuv420p`].join(
    ",",
  );
}

function hdrScene({ white, grey }: { white: number; grey: number }): string {
  const light = `if(lt(Y\\,${HEIGHT / 2})\\,${white}\\,if(lt(X\\,${WIDTH / 2})\\,${grey}\\,64))`;
  return `nullsrc=s=${WIDTH}x${HEIGHT}:r=30:d=${SECONDS},format=yuv420p10le,geq=lum=${light}:cb=512:cr=512`;
}

function inPlace(change: (bytes: Uint8Array) => void): (file: string) => void {
  return (file) => {
    const bytes = readFileSync(file);
    change(bytes);
    writeFileSync(file, bytes);
  };
}

/** An MKV rounds all times to milliseconds. */
function throughMkv(file: string): void {
  const mkv = `${file}.mkv`;
  ffmpeg("-i FILE -c copy -f matroska FILE", file, mkv);
  ffmpeg("-i FILE -c copy -f mp4 FILE", mkv, `${file}.new`);
  renameSync(`${file}.new`, file);
}

/** Overwrites one sample, as a bad spot on a memory card does. */
async function damage(file: string, kind: "video" | "audio"): Promise<void> {
  const bytes = readFileSync(file);
  const read = async (at: number, length: number) =>
    Uint8Array.from(bytes.subarray(at, at + length));
  const { tracks } = await readWholeMovie(read, bytes.length);
  const sample = tracks.find((track) => track.kind === kind)?.samples[40];
  if (!sample) throw new Error("the recording is too short");
  bytes.fill(0, sample.offset, sample.offset + sample.size);
  writeFileSync(file, bytes);
}
