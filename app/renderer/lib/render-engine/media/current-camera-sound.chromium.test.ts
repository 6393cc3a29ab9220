import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { asCurrentCamera } from "#dev/test-kit/video/recording-forms.ts";
import { openMedia } from "./index.ts";

const RATE = 48_000;

test("the uncompressed sound of current cameras is heard", async () => {
  const sound = `-f lavfi -i sine=frequency=500:sample_rate=${RATE}:duration=1`;
  const url = await commands.makeMedia(`${sound} -af volume=4 -ac 2 -c:a pcm_s24be -f mov`);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const open = async () => {
    const files = {
      stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
      read: async (_id: string, offset: number, length: number) =>
        bytes.slice(offset, offset + length),
    };
    const media = await openMedia(files, { id: "m1", kind: "audio" }, { num: 30, den: 1 });
    return media.audio!.read(0, RATE / 2);
  };
  const heard = await open();
  expect(Math.max(...heard)).toBeGreaterThan(0.3);
  asCurrentCamera(bytes);
  expect(await open()).toEqual(heard);
});
