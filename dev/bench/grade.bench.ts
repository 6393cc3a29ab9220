/**
 * NAME     grade.bench: making a colour grade for a recording
 * PURPOSE  The user waits for it, and Moxel keeps moving meanwhile.
 * SCOPE    npm run bench -- grade. Decoding plays no part: the media framework is another program.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, describe } from "vitest";
import { buildChild } from "#dev/test-kit/run-child.ts";
import { createGradeNeed } from "#main/editing/analysis/colour/grade-need.ts";
import type { SamplerDeps } from "#main/editing/analysis/skin/sample-frames.ts";
import { measure } from "#main/editing/story/measuring/index.ts";
import { longestStall, measured } from "./measured.ts";

const root = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
afterAll(() => rmSync(root, { recursive: true }));

const [width, height] = [320, 180];
/** A bright sky over dark ground, with some noise. */
const picture = Uint8Array.from({ length: width * height * 4 }, (_, i) => {
  const light = i < width * height * 2 ? [150, 170, 210, 255] : [70, 60, 45, 255];
  return (light[i % 4] ?? 0) + ((i * 7919) % 37);
});
const video: SamplerDeps["platform"]["video"] = {
  async decode(_kind, { outFile = "", req }) {
    const frames = Array.isArray(req) ? req : [];
    const list = frames.map((_, i) => ({ width, height, file: join(outFile, `${i}.rgba`) }));
    for (const frame of list) await writeFile(frame.file, picture);
    return { ok: true, stdout: JSON.stringify(list) };
  },
};
const thread = await buildChild("app/src/editing/story/measuring/worker.ts", root);
const grade = createGradeNeed({
  platform: { video },
  isWindows: false,
  match: (...colours) => measure("grade", { colours }, { thread }),
});
const source = { width, height, duration_s: 20 };
const make = () => grade({ mode: "warm", file: "/clip.mov", source }, { outDir: root });

describe("a warmer grade", () => {
  measured("until it is written, under 1 s", async () => {
    const since = performance.now();
    await make();
    return performance.now() - since;
  });
  measured("the app's longest stall meanwhile, under 50 ms", () => longestStall(make));
});
