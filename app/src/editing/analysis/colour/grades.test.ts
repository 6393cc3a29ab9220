import { mkdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { parseCubeLattice, sampleCube } from "./cube.ts";
import { createGradeNeed } from "./grade-need.ts";

const folder = testFolder();
const source = { width: 320, height: 180, duration_s: 3 };
const grade = createGradeNeed({ platform: mediaFramework, isWindows: false });

/** Somebody with a grey shirt, before a wall. */
function speaker(name: string, wall: string, more = ""): string {
  const file = folder(name);
  const box = (x: number, y: number, w: number, h: number, colour: string) =>
    `drawbox=${x}:${y}:${w}:${h}:${colour}:fill`;
  const drawn = [
    box(120, 30, 70, 90, "0xD2A083"),
    box(90, 120, 130, 60, "0x808080"),
    box(128, 30, 54, 14, "0x4A3628"),
  ];
  const picture = `gradients=s=320x180:r=5:d=3:n=2:speed=0.0001:seed=1:${wall},${drawn.join(",")}${more}`;
  ffmpeg(`-f lavfi -i ${picture} -c:v libx264 -crf 10 -pix_fmt yuv420p FILE`, file);
  return file;
}

async function graded(file: string, mode: string, colour: [number, number, number]) {
  mkdirSync(folder("job"), { recursive: true });
  const { path } = await grade({ mode, file, source }, { outDir: folder("job") });
  return sampleCube(parseCubeLattice(readFileSync(path, "utf8")), ...colour);
}

test.each(["c0=0x2060D0:c1=0x3070E0", "c0=0x2E7D32:c1=0x43A047", "c0=0xB03A2E:c1=0xC0483A"])(
  "a corrected speaker before a coloured wall (%s) keeps a grey shirt",
  async (wall) => {
    const shirt = await graded(speaker("wall.mp4", wall), "correct", [0.5, 0.5, 0.5]);
    expect(Math.max(...shirt) - Math.min(...shirt)).toBeLessThan(0.06);
  },
);

test.each(["warm", "cool", "correct"])("black bars stay black in a %s grade", async (mode) => {
  const bars = ",drawbox=0:0:320:24:black:fill,drawbox=0:156:320:24:black:fill";
  const file = speaker("bars.mp4", "c0=0x8A8070:c1=0xB0A690", bars);
  expect(Math.max(...(await graded(file, mode, [0, 0, 0])))).toBeLessThan(0.02);
});
