import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { openMedia } from "./index.ts";

const RATE = 48_000;
const PITCH = 500;
/** How an AAC decoder is set up: for 22,050 samples a second, and then also for twice as many (HE-AAC). */
const PLAIN = [0x13, 0x90, 0x56, 0xe5, 0x00];
const DOUBLED = [0x13, 0x90, 0x56, 0xe5, 0xa0];

test.each([
  { name: "AAC", setup: PLAIN },
  { name: "HE-AAC, as in many downloads", setup: DOUBLED },
])("a song plays at its own pitch: $name", async ({ setup }) => {
  const tone = `-f lavfi -i sine=frequency=${PITCH}:sample_rate=22050:duration=4`;
  const url = await commands.makeMedia(`${tone} -af volume=4 -ac 2 -c:a aac -b:a 64k -f mp4`);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const at = bytes.findIndex((_, from) => PLAIN.every((byte, i) => bytes[from + i] === byte));
  expect(at).toBeGreaterThan(0);
  bytes.set(setup, at);

  const media = await openMedia(
    {
      stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
      read: async (_id, offset, length) => bytes.slice(offset, offset + length),
    },
    { id: "m1", kind: "audio" },
    { num: 30, den: 1 },
  );
  expect(media.frames).toBe(120);
  const sound = await media.audio!.read(RATE, RATE);
  const left = sound.filter((_, sample) => sample % 2 === 0);
  const turns = left.filter((level, sample) => level > 0 !== (left[sample - 1] ?? level) > 0);
  expect(Math.abs(turns.length / 2 - PITCH)).toBeLessThan(3);
});
