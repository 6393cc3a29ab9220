/**
 * NAME     footage-pile: makes the clips of a day out, from two cameras
 * PURPOSE  Every picture shows its clip and its number, so a film made from them can be checked shot by shot.
 * SCOPE    makePile, and sceneOf for its pictures. One clip is dark, one shaky and one turned. frameNumbers(movie, 1) reads the clips of a movie.
 */
import { execFile } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import sharp from "sharp";
import { levelsOf, type Phrase } from "#dev/gateway/known-recordings.ts";
import { FFMPEG } from "#dev/stand-ins/media-programs.ts";
import { ffmpegArguments } from "./ffmpeg.ts";
import { enlarged, FPS, HEIGHT, RATE, speak, WIDTH, writeNumbers } from "./footage.ts";

export interface PileClipMade {
  name: string;
  file: string;
  /** What its pictures show beside their own number. */
  number: number;
  camera: "Otter-One" | "Otter-Two";
  seconds: number;
  flaw: "dark" | "shaky" | null;
  turned: boolean;
  phrases: Phrase[];
  /**
   * Measured over the whole sound track, including the silence after the words.
   */
  levels: number[];
}

interface ClipPlan {
  name: string;
  camera: PileClipMade["camera"];
  /**
   * Written into the film's metadata as it stands, and its hour also picks the light of the scene,
   * so it has to keep the form 2026-06-20T08:10:00Z.
   */
  at: string;
  seconds: number;
  flaw?: "dark" | "shaky";
  turned?: boolean;
  says?: string;
}

/** Both cameras heard the same words at the same moment, but the second one's clock is 2 seconds ahead. */
const DAY_OUT: readonly ClipPlan[] = [
  {
    name: "C0001.mov",
    camera: "Otter-One",
    at: "2026-06-20T08:10:00Z",
    seconds: 9,
    says: "Welcome to the old harbour.",
  },
  { name: "C0002.mov", camera: "Otter-One", at: "2026-06-20T08:12:00Z", seconds: 7 },
  {
    name: "D0001.mov",
    camera: "Otter-Two",
    at: "2026-06-20T08:10:02Z",
    seconds: 9,
    says: "Welcome to the old harbour.",
  },
  { name: "C0003.mov", camera: "Otter-One", at: "2026-06-20T14:30:00Z", seconds: 8 },
  { name: "D0002.mov", camera: "Otter-Two", at: "2026-06-20T14:33:00Z", seconds: 7 },
  { name: "C0004.mov", camera: "Otter-One", at: "2026-06-20T14:36:00Z", seconds: 4, flaw: "dark" },
  { name: "D0003.mov", camera: "Otter-Two", at: "2026-06-20T14:38:00Z", seconds: 4, flaw: "shaky" },
  { name: "D0004.mov", camera: "Otter-Two", at: "2026-06-20T14:40:00Z", seconds: 6, turned: true },
];

/** How the view is taken from the scene, frame by frame. */
const STEADY = "60+n";
/**
 * The left edge of the crop swings around 300 and stays between 195 and 405. It starts at 300,
 * then goes to about 359 and 260 in the next two frames, which is the shake.
 */
const SHAKY = "300+60*sin(n*1.9)+45*sin(n*3.1)";
/** Each camera has a tint of its own. */
const TINTS = { "Otter-One": "u=val+5:v=val-3", "Otter-Two": "u=val-12:v=val+10" } as const;

/**
 * Makes the clips side by side and returns them in the order of the plans. The intermediate files
 * stay in a temporary folder, apart from the finished clips, and are deleted even when a clip
 * fails.
 */
export async function makePile(
  folder: string,
  plans: readonly ClipPlan[] = DAY_OUT,
): Promise<PileClipMade[]> {
  mkdirSync(folder, { recursive: true });
  const parts = mkdtempSync(join(tmpdir(), "ottervale-pile-"));
  try {
    // A clip's number is its place in the list, from 1. It also seeds the scene, so moving a plan
    // changes the houses in its pictures as well as the number shown.
    return await Promise.all(plans.map((plan, at) => makeClip(folder, parts, plan, at + 1)));
  } finally {
    rmSync(parts, { recursive: true });
  }
}

/**
 * Draws the scene, writes the voice and the picture numbers to files, and has ffmpeg join the
 * three. A turned clip goes through ffmpeg a second time.
 */
async function makeClip(
  folder: string,
  parts: string,
  plan: ClipPlan,
  number: number,
): Promise<PileClipMade> {
  const { name, camera, at, seconds, flaw = null, turned = false, says } = plan;
  const file = join(folder, name);
  const part = (kind: string) => join(parts, `${number}.${kind}`);
  const [scene, voice, numbers, whole] = [part("png"), part("raw"), part("cells"), part("mov")];
  await sharp(Buffer.from(sceneOf(number, at))).toFile(scene);
  const spoken = speak(says ? [1, says] : []);
  // Two bytes for each sample of 16-bit mono sound. The buffer starts as silence and fixes the
  // length: shorter speech is followed by silence, and longer speech is cut off by the copy.
  const sound = Buffer.alloc(seconds * RATE * 2);
  spoken.sound.copy(sound);
  writeFileSync(voice, sound);
  const rows = writeNumbers(numbers, seconds * FPS, [number]);
  // Squeezes the brightness towards video black at 16: a white of 235 becomes about 27, while 16
  // stays 16.
  const light = flaw === "dark" ? "y=16+(val-16)*0.05" : "y=val";
  // The single picture is repeated without end, and `setpts=N` gives each repeat its own time, one
  // frame after the last. The crop comes after the loop, since its position depends on the frame
  // number `n`.
  const view = `loop=-1:1,settb=1/${FPS},setpts=N,crop=${WIDTH}:${HEIGHT}:${flaw === "shaky" ? SHAKY : STEADY}:60`;
  // Input 0 is the scene, 1 the voice and 2 the numbers. The looped scene never ends, so
  // `shortest=1` stops the pictures with the numbers. In a dark clip `enable=0` leaves the numbers
  // undrawn, but their stream still sets the length.
  const graph =
    `[0:v]format=yuv420p,lutyuv=${light}:${TINTS[camera]},${view}[s];[2:v]${enlarged(2)}[n];` +
    `[s][n]overlay=shortest=1${flaw === "dark" ? ":enable=0" : ""}[v]`;
  const day = `-metadata creation_time=${at} -metadata com.apple.quicktime.creationdate=${at}`;
  const made = `-metadata com.apple.quicktime.make=Otters -metadata com.apple.quicktime.model=${camera}`;
  // The options are split at spaces and no shell reads them, so the filter graph, the date and the
  // camera name must not contain a space. The last file is the output.
  await run(
    `-i FILE -f s16le -ar ${RATE} -ac 1 -i FILE ${rows} -filter_complex ${graph} -map [v] -map 1:a ` +
      `-c:v libx264 -preset veryfast -crf 18 -pix_fmt yuv420p -c:a aac -b:a 96k ` +
      `-movflags use_metadata_tags ${day} ${made}`,
    [scene, voice, numbers, turned ? whole : file],
  );
  if (turned) {
    // Only a copied stream takes the turn.
    const turn = "-i FILE -c copy -metadata:s:v:0 rotate=90 -movflags use_metadata_tags";
    // The date is given again because ffmpeg doesn't carry `creation_time` over to a new file by
    // itself.
    await run(`${turn} ${day}`, [whole, file]);
  }
  const { phrases } = spoken;
  return { name, file, number, camera, seconds, flaw, turned, phrases, levels: levelsOf(sound) };
}

/**
 * Runs ffmpeg without blocking, so that several clips can be made at once. A failed run rejects.
 */
async function run(options: string, files: string[]): Promise<void> {
  await promisify(execFile)(FFMPEG, ffmpegArguments(options, files));
}

/** A bay with houses, by the light of its hour. Each clip has its own houses. */
export function sceneOf(number: number, at: string): string {
  // Characters 11 and 12 are the hour as written: "08" gives the morning colours, "14" the later
  // ones.
  const isMorning = Number(at.slice(11, 13)) < 12;
  const [high, low, sea] = isMorning
    ? ["#7FB2D9", "#F4DFC0", "#4F88A3"]
    : ["#5E8FC4", "#CFE3EE", "#2F6D86"];
  // The same number always gives the same scene. It must not be 0, because a seed of 0 would stay
  // 0 and every draw would be 0.
  let seed = number * 7919;
  // Returns a whole number from 0 to `most - 1` and moves the shared seed on. For clip 1 the seed
  // goes from 7919 to 382258049, so `any(90)` gives 16 and the first house is 86 high. An extra
  // call anywhere changes everything drawn from later calls.
  const any = (most: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return Math.floor((seed / 2_147_483_647) * most);
  };
  const walls = ["#E8C9A0", "#D98E73", "#F0E4D2", "#B9C7B0", "#C96F5A"];
  const houses = Array.from({ length: 26 }, (_, place) => {
    const [x, height, width] = [place * 56 - 20, 70 + any(90), 48 + any(20)];
    const top = 290 - height;
    // Three panes to a row, and a row for each full 26 of height. A house 86 high gets 3 rows, the
    // last of which ends 77 below the top, so panes never reach past the wall.
    const panes = Array.from({ length: Math.floor(height / 26) * 3 }, (_pane, pane) => {
      const [across, down] = [pane % 3, Math.floor(pane / 3)];
      return `<rect x="${x + 7 + across * 15}" y="${top + 12 + down * 26}" width="8" height="13" fill="#3C4A58"/>`;
    }).join("");
    const roof = `<path d="M${x - 3} ${top} l${width / 2 + 3} -22 l${width / 2 + 3} 22z" fill="#8E4B3C"/>`;
    return `<rect x="${x}" y="${top}" width="${width}" height="${height}" fill="${walls[any(5)]}"/>${roof}${panes}`;
  }).join("");
  const waves = Array.from(
    { length: 160 },
    () =>
      `<rect x="${any(1400)}" y="${296 + any(150)}" width="${14 + any(40)}" height="2" fill="#FFF" opacity="0.45"/>`,
  ).join("");
  const boats = Array.from({ length: 6 }, (_, place) => {
    const [x, y] = [80 + place * 220 + any(90), 330 + any(50)];
    return (
      `<path d="M${x} ${y} h60 l-10 14 h-40z" fill="#F7F4EC"/><path d="M${x + 28} ${y - 4} v-52 l26 48z" fill="#FFF"/>` +
      `<path d="M${x + 24} ${y - 4} v-40 l-18 38z" fill="${walls[any(5)]}"/>`
    );
  }).join("");
  // Later shapes cover earlier ones, so the order runs from back to front: sky, hills, houses,
  // sea, waves, boats. The sea starts at 290, where the houses end, and hides the foot of the
  // hills.
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="1400" height="460"><defs><linearGradient id="sky" x2="0" y2="1">` +
    `<stop stop-color="${high}"/><stop offset="1" stop-color="${low}"/></linearGradient></defs>` +
    `<rect width="1400" height="300" fill="url(#sky)"/><path d="M0 250 Q250 130 520 230 T1000 190 T1400 240 V300 H0z" fill="#8FA58E"/>` +
    `${houses}<rect y="290" width="1400" height="170" fill="${sea}"/>${waves}${boats}</svg>`
  );
}
