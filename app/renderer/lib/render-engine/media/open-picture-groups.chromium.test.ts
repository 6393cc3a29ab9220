import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { openMedia } from "./index.ts";

/** Moving, as filmed. Each picture's upper half is as bright as its number says. */
const FILMED =
  "-f lavfi -i nullsrc=s=320x180:r=30:d=3,geq=lum=20+2*N:cb=128:cr=128,noise=alls=12:allf=t";
/** The pictures shown just before a key picture are coded after it, and need the one before it, too. */
const OPEN = "-c:v libx264 -crf 18 -bf 3 -g 15 -x264-params open-gop=1:scenecut=0:b-adapt=0";

async function numberOf(frame: VideoFrame): Promise<number> {
  const bytes = new Uint8Array(frame.allocationSize());
  const [luma] = await frame.copyTo(bytes);
  const from = luma?.offset ?? 0;
  const row = bytes.subarray(from, from + 320 * 90);
  return Math.round((row.reduce((sum, light) => sum + light, 0) / row.length - 20) / 2);
}

test("a cut can begin just before a key picture of a camera's recording", async () => {
  const url = await commands.makeMedia(`${FILMED} -pix_fmt yuv420p ${OPEN} -f mp4`);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const media = await openMedia(
    {
      stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
      read: async (_id, offset, length) => bytes.slice(offset, offset + length),
    },
    { id: "m1", kind: "video" },
    { num: 30, den: 1 },
  );
  const seen: unknown[] = [];
  const wanted = [42, 43, 44, 45, 46, 72, 73, 74];
  for (const number of wanted) {
    const picture = media.openPicture!(); // as after a cut
    const frame = await picture.frameAt((number + 0.5) / 30).catch((error: Error) => error.message);
    seen.push(typeof frame === "string" ? frame : await numberOf(frame));
    picture.close();
  }
  expect(seen).toEqual(wanted);
});
