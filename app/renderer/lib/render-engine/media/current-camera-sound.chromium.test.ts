import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { openMedia } from "./index.ts";

const RATE = 48_000;

/** Rewrites how a movie's plain sound is described, from QuickTime's way to that of ISO/IEC 23003-5. */
function asCurrentCamerasDo(bytes: Uint8Array): void {
  const name = new TextEncoder().encode("in24");
  const at = bytes.findIndex((_, from) => name.every((byte, i) => bytes[from + i] === byte));
  const view = new DataView(bytes.buffer, bytes.byteOffset);
  const end = at - 4 + view.getUint32(at - 4);
  const box = (from: number, size: number, type: string) => {
    view.setUint32(from, size);
    bytes.set(new TextEncoder().encode(type), from + 4);
  };
  bytes.set(new TextEncoder().encode("ipcm"), at);
  view.setUint16(at + 4 + 8, 0); // the entry's version
  view.setUint16(at + 4 + 18, 24); // bits a sample
  const form = at + 4 + 28;
  bytes.fill(0, form, end);
  box(form, 14, "pcmC");
  bytes[form + 13] = 24; // big-endian, as no flag is set
  box(form + 14, end - form - 14, "free");
}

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
  asCurrentCamerasDo(bytes);
  expect(await open()).toEqual(heard);
});
