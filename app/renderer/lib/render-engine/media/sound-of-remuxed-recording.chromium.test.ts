import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { openMedia } from "./index.ts";

const RATE = 48_000;
const SECONDS = 6;
const PITCH = 997;

/** When ffmpeg or a recorder turns an MKV or FLV file into an MP4, the second piece of sound is 8 samples short. */
const COPIED = "-bsf:a setts=ts=TS-8*gte(N\\,2)";

test("a recording that was turned from MKV into MP4 sounds without clicks", async () => {
  const tone = `-f lavfi -i sine=frequency=${PITCH}:sample_rate=${RATE}:duration=${SECONDS}`;
  const url = await commands.makeMedia(`${tone} -af volume=4 -c:a aac -b:a 192k ${COPIED} -f mp4`);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const media = await openMedia(
    {
      stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
      read: async (_id, offset, length) => bytes.slice(offset, offset + length),
    },
    { id: "m1", kind: "audio" },
    { num: 30, den: 1 },
  );
  const sound = await media.audio!.read(0, SECONDS * RATE);

  // Each sample of a steady tone follows from the two before it.
  const follows = 2 * Math.cos((2 * Math.PI * PITCH) / RATE);
  const clicks: number[] = [];
  for (let at = RATE / 2; at < (SECONDS - 0.5) * RATE; at++) {
    const [before, here, after] = [at - 1, at, at + 1].map((frame) => sound[frame * 2]!);
    if (Math.abs(after! - follows * here! + before!) < 0.02) continue;
    clicks.push(Math.round((at / RATE) * 100) / 100);
    at += 100;
  }
  expect(clicks).toEqual([]);
});
