/**
 * NAME     pictures: saves what the app reads of a recording's pictures, to look at
 * SCOPE    `node dist/dev/clips/pictures.js FILE [FOLDER]`, after a build. Writes a contact sheet, stills, the small
 *          pictures behind the signatures, and a pair and a crop of the quality read.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { encodePng } from "#main/editing/analysis/png.ts";
import {
  buildContactSheet,
  buildStills,
  planSheetFrames,
  planSignatureFrames,
  Q_CH,
  Q_CW,
  Q_H,
  Q_W,
  sampleQuality,
  sampleSignatures,
  SIG_H,
  SIG_W,
} from "#main/editing/frames/index.ts";
import { probeClip } from "#main/editing/media/probe-clip/index.ts";

const [clip = "", to = "clip-pictures"] = process.argv.slice(2);
const [file, folder] = [resolve(clip), resolve(to)];
mkdirSync(folder, { recursive: true });
const deps = { platform: mediaFramework };

const { video, duration_s } = await probeClip(file, deps);
const { fps, width, height } = video;
// Also narrows the four values for the code below, which divides by the duration and needs real
// dimensions.
if (!fps || !duration_s || !width || !height) throw new Error("The recording has no picture.");
/**
 * A frame's duration is the inverse of the rate. It stays a fraction, because 30000/1001 frames a
 * second gives exactly "1001/30000" and a decimal would be rounded.
 */
const frameDuration = `${fps.den}/${fps.num}`;
const timing = { frameDuration, duration_s };

const plan = succeeded(planSheetFrames(timing));
/**
 * Only the first sheet is drawn, even when the plan holds several. A plan without sheets gives an
 * empty list of tiles.
 */
const tiles = (plan.sheets[0] ?? []).map(({ frame }) => frame);
const size = { width, height };
const sheet = succeeded(await buildContactSheet(file, tiles, deps, { ...timing, ...size }));
save("sheet.jpg", sheet.jpeg);

const middle = { t: duration_s / 2 };
/**
 * Asks for two stills, at the start and halfway through: a recording of 10 s gives `t` 5.
 */
const { stills } = succeeded(await buildStills(file, [0, middle], deps, timing));
// A still without a JPEG is passed over, and the others keep their index. If the first one failed,
// only `still-1.jpg` is written.
for (const [i, still] of stills.entries()) if ("jpeg" in still) save(`still-${i}.jpg`, still.jpeg);

const frames = planSignatureFrames(timing);
const { samples } = succeeded(await sampleSignatures(file, frames, deps, timing));
// Three signatures are enough to look at. The last line printed still counts all that were read.
for (const { frame, luma } of samples.slice(0, 3))
  saveGrey(`signature-${frame}.png`, luma, SIG_W, SIG_H);

const { pairs, crops } = succeeded(await sampleQuality(file, deps, timing));
for (const { a, b } of pairs.slice(0, 1)) {
  saveGrey("pair-a.png", a, Q_W, Q_H);
  saveGrey("pair-b.png", b, Q_W, Q_H);
}
for (const { crop } of crops.slice(0, 1)) saveGrey("crop.png", crop, Q_CW, Q_CH);
console.log(
  `${samples.length} signatures, ${pairs.length} pairs and ${crops.length} crops were read.`,
);

/**
 * Turns a refused read into an error, so the script stops at the first step that fails. Files
 * saved before it stay in the folder.
 */
function succeeded<T extends { ok: boolean }>(answer: T): Extract<T, { ok: true }> {
  if (isOk(answer)) return answer;
  throw new Error("why" in answer ? String(answer.why) : "the read failed");
}

/**
 * Checking `ok` directly would not narrow a generic `T`, so the narrowing needs this predicate.
 */
function isOk<T extends { ok: boolean }>(answer: T): answer is Extract<T, { ok: true }> {
  return answer.ok;
}

function saveGrey(name: string, luma: Uint8Array, width: number, height: number): void {
  // The PNG is written with three channels, so each brightness is repeated for red, green and
  // blue: 40 becomes 40, 40, 40. The data is then three times width × height bytes long.
  const data = Buffer.from([...luma].flatMap((value) => [value, value, value]));
  save(name, encodePng({ width, height, data, channels: 3 }));
}

/**
 * Needs `folder` to be set and created. A second run into the same folder overwrites files of the
 * same name.
 */
function save(name: string, bytes: Uint8Array): void {
  writeFileSync(join(folder, name), bytes);
  console.log(join(folder, name));
}
