/**
 * NAME     start-video: prepares a development run for trying video editing
 * PURPOSE  `npm start -- --video` finds a talk to edit, and the clips and the song of a day out for a film.
 * SCOPE    node dist/dev/start-video.js GATEWAY FOLDER. Prints what to ask for.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { makePile, sceneOf } from "./test-kit/video/footage-pile.ts";
import { makeSong } from "./test-kit/video/footage-song.ts";
import {
  BOAT_TALK,
  LONG_TALK,
  makeSilent,
  makeTalk,
  makeTruncated,
  type Script,
  type Talk,
  tellGateway,
} from "./test-kit/video/footage.ts";

const [origin = "", folder = ""] = process.argv.slice(2);
const recording = join(folder, "Boats & tea.mov");
const clips = join(folder, "Day out");
const song = join(folder, "Music", "Harbour song.m4a");

type Heard = Pick<Talk, "phrases" | "levels">;

/** What is said in the recordings is kept beside them. */
async function once(told: string, make: () => Promise<Heard[]> | Heard[]): Promise<void> {
  if (!existsSync(told)) writeFileSync(told, JSON.stringify(await make()));
  const known: Heard[] = JSON.parse(readFileSync(told, "utf8"));
  for (const heard of known) if (heard.phrases.length > 0) await tellGateway(origin, heard);
}

/** Somebody talks in front of a bay, by the light of that hour. */
async function talkByTheSea(file: string, script: Script, at: string): Promise<Heard[]> {
  const scenery = `${file}.png`;
  mkdirSync(folder, { recursive: true });
  await sharp(Buffer.from(sceneOf(script.length, at))).toFile(scenery);
  const talk = makeTalk(file, script, { hasTimecode: true, hasFace: true, scenery });
  rmSync(scenery);
  return [talk];
}

await once(`${recording}.words.json`, () =>
  talkByTheSea(recording, BOAT_TALK, "2026-06-20T08:10:00Z"),
);
const long = join(folder, "Knots.mov");
await once(`${long}.words.json`, () => talkByTheSea(long, LONG_TALK, "2026-06-20T14:30:00Z"));
const [silent, broken] = [join(folder, "No sound.mov"), join(folder, "Half copied.mov")];
if (!existsSync(silent)) makeSilent(silent);
if (!existsSync(broken)) makeTruncated(broken, recording);
await once(`${clips}.words.json`, () => makePile(clips));
if (!existsSync(song)) makeSong(song);
console.log(`A recording to edit: ${recording}`);
console.log("Beside it lie a longer one, one without sound and one that is damaged.");
console.log('Ask for it by voice, or type: "Edit my video and cut the pauses out"');
console.log(`Add "with cutaways from my footage", and choose ${clips} for them.`);
console.log(`Clips to make a film from: ${clips}, with a song in ${join(folder, "Music")}`);
console.log('Ask for it by voice, or type: "Make a film from my clips"');
