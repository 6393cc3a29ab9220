/**
 * NAME     footage: makes recordings of which every word and picture is known
 * PURPOSE  A cut can be checked in the movie itself: by what is said in it, and by the numbers of its frames.
 * SCOPE    makeTalk speaks a script over numbered frames. frameNumbers reads the numbers of any movie made from it.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, extname, join } from "node:path";
import { arrangeGateway } from "#dev/gateway/arrange.ts";
import { levelsOf, type Phrase } from "#dev/gateway/known-recordings.ts";
import { ffmpeg } from "./ffmpeg.ts";
import { madeOnce } from "./made-once.ts";

/** A text is said. A number is a pause, in seconds. */
export type Script = readonly (string | number)[];
export interface Talk {
  file: string;
  phrases: Phrase[];
  /** How loud each hundredth of a second is. */
  levels: number[];
  duration_s: number;
  /** Pictures a second. */
  fps: number;
  /** When a click of one sample sounds. */
  click_s: number | null;
}
export interface TalkOptions {
  /** Which phrase the click follows. */
  clickAfter?: number;
  /** As a camera in North America records, with drop-frame timecode from one hour on. */
  hasTimecode?: boolean;
  /** Somebody speaks, right of the middle, with red cheeks and rough skin. */
  hasFace?: boolean;
  /** A picture of at least 1200 × 420 that drifts by behind the speaker. The frames are then not numbered. */
  scenery?: string;
}

export const BOAT_TALK: Script = [
  "Welcome to the boat.",
  0.4,
  "Today I show you how we trim the sails.",
  2.8,
  "Um,",
  0.3,
  "first we look at the wind.",
  0.5,
  "Then we pull the line until the sail stops shaking.",
  3.2,
  "That is all there is to it.",
  0.6,
  "Thank you for coming.",
];

const KNOTS =
  "anchor bend, bowline, clove hitch, figure eight, half hitch, reef knot, rolling hitch, sheet bend";
const USES =
  "tie up the boat, hold the sail, join two ropes, make a loop, hang a fender, lift a bucket";
/** More than two minutes. No two sentences are alike. */
export const LONG_TALK: Script = [
  "Today I show you my favourite knots.",
  ...KNOTS.split(", ").flatMap((knot, at) => [
    2 + (at % 3),
    `Number ${at + 1} is the ${knot}.`,
    0.5,
    `You need it to ${USES.split(", ")[at % 6]}, and it takes me about ${at + 3} seconds.`,
    1.5,
    `Watch how the rope goes around ${at + 2} times before I pull it tight.`,
  ]),
  2,
  "That was all.",
];

export const RATE = 16_000;
const CLICK = 30_000;
const CLICK_AFTER_S = 0.1;
const CLICK_RATE = 48_000;
export const FPS = 25;
const BITS = 16;
const CELL = 40;
export const [WIDTH, HEIGHT] = [BITS * CELL, 360];

/** Rows of cells that tell numbers, white for 1: each frame's own number, and `more`. */
export function writeNumbers(
  file: string,
  frames: number,
  more: readonly number[] = [],
  rate = String(FPS),
): string {
  const cells = Array.from({ length: frames }, (_, frame) =>
    [frame, ...more].flatMap((number) =>
      Array.from({ length: BITS }, (_bit, bit) => ((number >> bit) & 1) * 255),
    ),
  );
  writeFileSync(file, Uint8Array.from(cells.flat()));
  const rows = more.length + 1;
  return `-f rawvideo -pix_fmt gray -s ${BITS}x${rows} -r ${rate} -i FILE`;
}
export const enlarged = (rows: number): string => `scale=${WIDTH}:${rows * CELL}:flags=neighbor`;

export function makeTalk(
  file: string,
  script: Script = BOAT_TALK,
  { clickAfter, hasTimecode = false, hasFace = false, scenery }: TalkOptions = {},
): Talk {
  mkdirSync(dirname(file), { recursive: true });
  const { sound, phrases } = speak(script);
  const before = clickAfter === undefined ? undefined : phrases[clickAfter];
  const click_s = before ? before.end + CLICK_AFTER_S : null;
  if (click_s !== null) sound.writeInt16LE(CLICK, Math.round(click_s * RATE) * 2);
  const [rate, fps] = hasTimecode ? ["30000/1001", 30_000 / 1001] : [String(FPS), FPS];
  const raw = join(dirname(file), "voice.raw");
  writeFileSync(raw, sound);
  const duration = sound.length / 2 / RATE;
  const numbers = join(dirname(file), "numbers.raw");
  const speaker = join(dirname(file), "speaker.raw");
  writeFileSync(speaker, hasFace ? drawFace() : Buffer.alloc(WIDTH * HEIGHT * 4));
  const rows = writeNumbers(numbers, Math.ceil(duration * fps), [], rate);
  const numbered = `[1:v]${enlarged(1)}[n];[2:v][3:v]overlay[s];[s][n]overlay=shortest=1[v]`;
  const drifting =
    `[1:v]loop=-1:1,settb=1/(${rate}),setpts=N,crop=${WIDTH}:${HEIGHT}:280+260*sin(n/600):60[b];` +
    "[2:v][b]overlay[d];[d][3:v]overlay[v]";
  const options =
    `-f s16le -ar ${RATE} -ac 1 -i FILE ${scenery ? "-i FILE" : rows} ` +
    `-f lavfi -i color=0x4A6B7C:s=${WIDTH}x${HEIGHT}:r=${rate}:d=${duration} ` +
    `-f rawvideo -pix_fmt rgba -s ${WIDTH}x${HEIGHT} -r 1 -i FILE ` +
    `-filter_complex ${scenery ? drifting : numbered} -map [v] -map 0:a -t ${duration} ` +
    "-c:v libx264 -preset ultrafast -crf 14 -pix_fmt yuv420p -c:a aac -b:a 128k" +
    (hasTimecode ? " -timecode 01:00:00;00" : "");
  const inputs = [raw, scenery ?? numbers, speaker];
  const recipe = [options, ...inputs.map((input) => readFileSync(input))];
  copyFileSync(
    madeOnce(recipe, extname(file), (made) => ffmpeg(options, ...inputs, made)),
    file,
  );
  for (const made of [raw, numbers, speaker]) rmSync(made);
  return { file, phrases, levels: levelsOf(sound), duration_s: duration, fps, click_s };
}

/** Where the speaker's face is, in pixels. */
export const FACE = { x: 430, y: 150, rx: 52, ry: 70 } as const;

function drawFace(): Uint8Array {
  const within = (x: number, y: number, [cx, cy, rx, ry]: readonly number[]) =>
    ((x - (cx ?? 0)) / (rx ?? 1)) ** 2 + ((y - (cy ?? 0)) / (ry ?? 1)) ** 2 <= 1;
  const { x: cx, y: cy, rx, ry } = FACE;
  const parts = [
    { at: [cx - 18, cy - 12, 6, 4], colour: [46, 40, 44] },
    { at: [cx + 18, cy - 12, 6, 4], colour: [46, 40, 44] },
    { at: [cx, cy + 32, 16, 5], colour: [168, 92, 84] },
    { at: [cx - 26, cy + 12, 13, 9], colour: [212, 140, 114], isSkin: true },
    { at: [cx + 26, cy + 12, 13, 9], colour: [212, 140, 114], isSkin: true },
    { at: [cx, cy, rx, ry], colour: [212, 160, 128], isSkin: true },
    { at: [cx, cy - 16, rx + 10, ry + 2], colour: [52, 44, 52] },
    { at: [cx, cy + 190, 120, 116], colour: [58, 84, 74] },
  ];
  const pixels = new Uint8Array(WIDTH * HEIGHT * 4);
  for (let at = 0; at < WIDTH * HEIGHT; at += 1) {
    const [x, y] = [at % WIDTH, Math.floor(at / WIDTH)];
    const part = parts.find((one) => within(x, y, one.at));
    const pore = part?.isSkin ? ((x * 7919 + y * 104_729 + x * y * 31) % 25) - 12 : 0;
    if (part) pixels.set([...part.colour.map((level) => level + pore), 255], at * 4);
  }
  return pixels;
}

/** A video that has no sound track. */
export function makeSilent(file: string, seconds = 4): string {
  mkdirSync(dirname(file), { recursive: true });
  const picture = `-f lavfi -i color=0x4A6B7C:s=${WIDTH}x${HEIGHT}:r=${FPS}:d=${seconds}`;
  ffmpeg(`${picture} -c:v libx264 -preset veryfast -pix_fmt yuv420p`, file);
  return file;
}

/** What is left of a recording whose copy was interrupted. Its index was at the end. */
export function makeTruncated(file: string, of: string): string {
  const whole = readFileSync(of);
  writeFileSync(file, whole.subarray(0, Math.floor(whole.length * 0.6)));
  return file;
}

/** 16-bit mono sound at 16 kHz. */
export function speak(script: Script): { sound: Buffer; phrases: Phrase[] } {
  const parts: Buffer[] = [];
  const phrases: Phrase[] = [];
  let samples = 0;
  const add = (part: Buffer) => {
    parts.push(part);
    samples += part.length / 2;
  };
  for (const line of script) {
    if (typeof line === "number") {
      add(Buffer.alloc(Math.round(line * RATE) * 2));
      continue;
    }
    const said = spoken(line);
    const start = samples / RATE;
    add(said);
    phrases.push({ text: line, start, end: samples / RATE });
  }
  return { sound: Buffer.concat(parts), phrases };
}

/** Without the silence before and after the words. */
function spoken(text: string): Buffer {
  const trim = "silenceremove=start_periods=1:start_threshold=-50dB";
  const options = `-i FILE -af ${trim},areverse,${trim},areverse -f s16le -ar ${RATE} -ac 1 FILE`;
  const voice = ["-v", "en-us", "-s", "150"];
  const made = madeOnce([text, options, ...voice], ".raw", (file) => {
    const wav = `${file}.wav`;
    execFileSync("espeak-ng", [...voice, "-w", wav, text]);
    ffmpeg(options, wav, file);
    rmSync(wav);
  });
  return readFileSync(made);
}

/** The number that each picture of a movie shows, or the one in a lower row. */
export function frameNumbers(movie: string, row = 0): number[] {
  const small = `crop=iw:ih/9:0:${row}*ih/9,scale=${BITS}:1:flags=area`;
  const pixels = ffmpeg(`-i FILE -vf ${small} -f rawvideo -pix_fmt gray pipe:1`, movie);
  return Array.from({ length: pixels.length / BITS }, (_, frame) => {
    const cells = pixels.subarray(frame * BITS, (frame + 1) * BITS);
    return cells.reduce((number, light, bit) => number + (light > 125 ? 2 ** bit : 0), 0);
  });
}

/**
 * The number that each picture shows at its own scale, grown from the middle. The outer cells of a larger picture
 * are outside, so its number is told without the last bit.
 */
export function numbersAtScale(movie: string, scales: readonly number[]): number[] {
  const top = `crop=iw:4:0:6,scale=${WIDTH}:1:flags=area`;
  const pixels = ffmpeg(`-i FILE -vf ${top} -f rawvideo -pix_fmt gray pipe:1`, movie);
  return Array.from({ length: pixels.length / WIDTH }, (_, frame) => {
    const scale = scales[frame] ?? 1;
    const bits = Array.from({ length: BITS }, (_bit, bit) => {
      const x = Math.round(((bit + 0.5) * CELL - WIDTH / 2) * scale + WIDTH / 2);
      const isSeen = x >= 0 && x < WIDTH;
      return isSeen && (pixels[frame * WIDTH + x] ?? 0) > 125 ? 2 ** bit : 0;
    });
    return bits.reduce((number, value) => number + value, 0);
  });
}
export const numberAtScale = (frame: number, scale: number): number =>
  scale > 1 ? frame - (frame % 2) : frame;

/** When the loudest sample near a moment of a movie sounds. In seconds, as is `near`. */
export function clickIn(movie: string, near: number): number {
  const raw = ffmpeg(`-i FILE -ac 1 -ar ${CLICK_RATE} -f f32le pipe:1`, movie);
  const sound = new Float32Array(Uint8Array.from(raw).buffer).map(Math.abs);
  const from = Math.max(0, Math.round((near - 0.1) * CLICK_RATE));
  const part = sound.subarray(from, from + 0.2 * CLICK_RATE);
  return (from + part.indexOf(Math.max(...part))) / CLICK_RATE;
}

/** Tells a development gateway what a recording says. */
export async function tellGateway(
  origin: string,
  { phrases, levels }: Pick<Talk, "phrases" | "levels">,
): Promise<void> {
  const heard = { phrases, levels: levels.map(Math.round) };
  const answer = await arrangeGateway(origin, "recording", heard);
  if (!answer.ok) throw new Error(`The gateway did not take the recording (${answer.status}).`);
}
