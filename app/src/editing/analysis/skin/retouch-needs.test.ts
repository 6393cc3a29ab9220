/*
 * Runs the two answers of retouchNeeds on a clip that ffmpeg makes: a skin-coloured square on
 * grey, two seconds long. The calls follow the engine's order, from contact sheet to colour
 * samples to measures. Times past the end and a face off the square show what is left out, and the
 * last calls show what is refused.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { retouchNeeds } from "./retouch-needs.ts";

const folder = testFolder();
const RANGE = { ok: true, h: [10, 35], s: [0.2, 0.7], y: [90, 230] };

test("the engine gets a sheet to find the face on, then its colours, then its measures", async () => {
  const file = folder("face.mov");
  const square = "drawbox=80:60:80:80:color=0xD4A080:t=fill";
  ffmpeg(
    `-f lavfi -i color=gray:s=320x200:r=25:d=2,${square} -c:v libx264 -pix_fmt yuv420p FILE`,
    file,
  );
  const { faces, skin } = retouchNeeds({ platform: mediaFramework });
  const context = { jobId: "job", outDir: null, signal: new AbortController().signal };
  // The height is text on purpose, since recordingOf turns it into a number.
  const source = { width: 320, height: "200", fps: "25/1" };

  const sheet = await faces({ file, source, times: [0, 1, 9] }, context);
  expect(sheet).toMatchObject({
    mime: "image/jpeg",
    tiles: [
      { id: "1", frame: 0 },
      { id: "2", frame: 25 },
      { id: "3", error: expect.any(String) },
    ],
  });

  const box = { x: 80, y: 60, w: 80, h: 80 };
  const frames = [
    { t: 0.5, box },
    { t: 1, box },
    { t: 9, box },
  ];
  const { samples } = (await skin({ file, source, phase: "samples", frames }, context)) as {
    samples: { h: number[]; u: number[] };
  };
  // The frame at 9 seconds can't be read, so the two others share the budget at 1500 each. A split
  // by three would stop at 2000.
  expect(samples.u.length).toBeGreaterThan(2500);
  expect(samples.u.length).toBeLessThanOrEqual(3000);
  expect(Math.abs((samples.h[0] ?? 0) - 23)).toBeLessThan(3);

  const shapes = { face: { cx: 120, cy: 100, rx: 30, ry: 34, rot: 0 } };
  // This face spans x 260 to 320, on grey only. Its frame can be read but yields no facts.
  const away = { face: { ...shapes.face, cx: 290 } };
  const facts = { file, source, phase: "facts", colour: RANGE };
  const measured = await skin(
    {
      ...facts,
      frames: [
        { t: 0, shapes: away },
        { t: 1, shapes },
      ],
    },
    context,
  );
  expect(measured).toMatchObject({ phase: "facts", facts: [{ t: 1, marks_count: 0 }] });
  expect(JSON.stringify(measured)).not.toContain('"marks"');

  // The first two needs carry no frames either, yet fail on the recording, which is checked first.
  for (const [need, why] of [
    [{ ...facts, file: "face.mov" }, "without its path"],
    [{ ...facts, source: { ...source, fps: null } }, "size and rate"],
    [{ ...facts, frames: Array.from({ length: 7 }, () => ({ t: 0 })) }, "1 to 6 frames"],
    [{ ...facts, frames: [{ t: 0, shapes }], colour: null }, "without a skin range"],
    [{ ...facts, phase: "samples", frames: [{ t: 0 }] }, "its face box"],
  ] as const)
    await expect(skin(need, context)).rejects.toThrow(why);
  await expect(faces({ file, source, times: [] }, context)).rejects.toThrow("1 to 24 times");
});
