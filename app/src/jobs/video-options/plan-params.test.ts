import { expect, test } from "vitest";
import type { RecordingFacts } from "#main/shared/video-wire.ts";
import { planParams, resolveVideoOptions } from "./index.ts";

const STUDIO = { studio: true };

test("the engine gets the choices, and the runner what needs the user's files", () => {
  const source: RecordingFacts = {
    duration_s: 60,
    width: 1920,
    height: 1080,
    audio_rate: 48_000,
    audio_channels: 2,
    fps: "25/1",
    assumed: [],
  };
  const options = resolveVideoOptions(
    "bold captions in Comic Sans, my own song, the teal LUT, two square clips, in my style",
  );
  const body = planParams({ file: "/a.mov", source, outDir: "/out", editor: "finalcut", options });
  expect(body).toMatchObject({
    captions: { burn: true, style: "bold-highlight", font: "Comic Sans" },
    zooms: { mode: "punch" },
    clips: { count: 2, aspect: "1:1" },
    asks: {
      style: "mine",
      styleSaid: { aspect: false, captions: true, zooms: false },
      music: { from: "file" },
      lut: { name: "teal" },
    },
  });
  expect(body.grade).toBeUndefined();

  const studio = { ...options, musicGainDb: -13 }; // the engine's own is -14
  const asked = { file: "/a.mov", source, outDir: "/out", editor: "finalcut" } as const;
  expect(planParams({ ...asked, options: studio }, STUDIO).mix).toEqual({ gain_db: 1 });
});
