import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { asDoubledRate } from "#dev/test-kit/video/recording-forms.ts";
import { openMedia } from "./index.ts";

const RATE = 48_000;
const PITCH = 500;
test.each([
  { name: "AAC", change: () => {} },
  { name: "HE-AAC, as in many downloads", change: asDoubledRate },
])("a song plays at its own pitch: $name", async ({ change }) => {
  const tone = `-f lavfi -i sine=frequency=${PITCH}:sample_rate=22050:duration=4`;
  const url = await commands.makeMedia(`${tone} -af volume=4 -ac 2 -c:a aac -b:a 64k -f mp4`);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  change(bytes);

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
