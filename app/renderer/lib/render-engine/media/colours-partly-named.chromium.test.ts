import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import { openMedia } from "./index.ts";

/** Screen recorders and converters often name a recording's matrix and range, and nothing else. */
test.each([
  { range: "pc", matrix: "bt709", wanted: { matrix: "bt709", fullRange: true } },
  { range: "pc", matrix: "smpte170m", wanted: { matrix: "smpte170m", fullRange: true } },
  { range: "tv", matrix: "smpte170m", wanted: { matrix: "smpte170m", fullRange: false } },
])("a recording keeps the colours that it names: $matrix $range", async (colour) => {
  const { range, matrix, wanted } = colour;
  const tags = `-colorspace ${matrix} -color_range ${range}`;
  const url = await commands.makeMedia(
    `-f lavfi -i color=red:s=64x48:r=30:d=1 -pix_fmt yuv420p ${tags} -c:v libx264 -f mp4`,
  );
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const media = await openMedia(
    {
      stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
      read: async (_id, offset, length) => bytes.slice(offset, offset + length),
    },
    { id: "m1", kind: "video" },
    { num: 30, den: 1 },
  );
  const picture = media.openPicture!();
  const { colorSpace } = await picture.frameAt(0);
  expect(colorSpace.toJSON()).toMatchObject(wanted);
  picture.close();
});
