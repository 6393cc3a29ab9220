import { expect, test } from "vitest";
import { commands } from "vitest/browser";
import type { Host } from "../engine/host.ts";
import { openRecording } from "./recording.ts";

/** A white wall, and a grey one, as a phone records them in HDR. Both look the same in the exported movie. */
test.each([
  { curve: "arib-std-b67", wall: "white", level: 721, light: 255 },
  { curve: "arib-std-b67", wall: "grey", level: 476, light: 128 },
  { curve: "smpte2084", wall: "white", level: 573, light: 255 },
])("a still of an HDR recording is as bright as its movie: $wall, $curve", async (shot) => {
  const wall = `-f lavfi -i nullsrc=s=64x48:r=30:d=1,format=yuv420p10le,geq=lum=${shot.level}:cb=512:cr=512`;
  const tags = `-colorspace bt2020nc -color_primaries bt2020 -color_trc ${shot.curve} -color_range tv`;
  const url = await commands.makeMedia(`${wall} ${tags} -c:v libx264 -qp 2 -f mov`);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const files: Pick<Host, "stat" | "read"> = {
    stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
    read: async (_id, offset, length) => bytes.slice(offset, offset + length),
  };
  const recording = await openRecording(files as Host, "m0");
  const { draw } = await recording.pictureAt([1, 2]);
  const page = new OffscreenCanvas(64, 48).getContext("2d")!;
  await draw(page, { x: 0, y: 0, w: 64, h: 48 });
  const [red = 0] = page.getImageData(32, 24, 1, 1).data;
  expect(Math.abs(red - shot.light)).toBeLessThan(8);
});
