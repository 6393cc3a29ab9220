/*
 * Makes real three-second recordings with ffmpeg, in forms that the intake has to turn down, and
 * runs the whole intake on them with the real probes and a running exporter. The library, the
 * choice and the file panel are stubs, so the reason that the test reads comes from the code that
 * opened the file.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startExporter, type Exporter } from "#dev/test-kit/video/exporter.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { probeMedia, probeRecording } from "#main/jobs/listener/index.ts";
import { canExport } from "../render/can-export.ts";
import { createLaneIntake } from "./index.ts";

const folder = testFolder();
let exporter: Exporter;
beforeAll(async () => {
  exporter = await startExporter();
});
afterAll(() => exporter.stop());

test.each([
  ["a browser's recording", "-c:v libx264 -c:a aac -movflags frag_keyframe+empty_moov"],
  ["a recording in VP9", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a aac"],
])("the user is told why %s can't be edited, before a price", async (_, form) => {
  const file = folder("Talk.mp4");
  const sound = "-f lavfi -i sine=duration=3";
  ffmpeg(`-f lavfi -i testsrc=s=320x180:r=25:d=3 ${sound} -pix_fmt yuv420p ${form} FILE`, file);
  const { platform } = exporter;
  const problems: (string | undefined)[] = [];
  const intake = createLaneIntake({
    probe: (path) => probeMedia(path, { platform }),
    facts: (path) => probeRecording(path, { platform }),
    canExport: (path) => canExport(path, { platform }),
    inventory: async () => null,
    choose: async () => null,
    // The first panel hands over the recording. The intake fails on it and opens a second panel,
    // whose `problem` is the reason under test, and "cancelled" ends the loop there.
    async pickFile(_panel, problem) {
      problems.push(problem);
      return problems.length > 1 ? "cancelled" : { file };
    },
    outRoot: () => null,
    movies: folder(),
  });
  expect(await intake({ text: "edit this" })).toMatchObject({ ok: false });
  expect(problems.at(-1)).toMatch(/form|fragment|pieces/);
});
