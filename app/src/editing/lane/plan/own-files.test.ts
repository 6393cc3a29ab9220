import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { TONE_NAME } from "#main/editing/bleep-tone.ts";
import type { PlanParams } from "#main/jobs/video-options/index.ts";

const folder = testFolder();

test("a plan carries this computer's own sounds, and the card names the missing one", async () => {
  const { deps, asked, namesOf, shown } = scriptLane(folder);
  const read = deps.options;
  const options: typeof read = Object.assign(
    async (...given: Parameters<typeof read>) => {
      const found = await read(...given);
      const own = { ...found.options, soundEffects: "both", muteWords: ["damn"] };
      return { ...found, options: own };
    },
    { editors: read.editors },
  );
  deps.options = options;
  const whoosh = { file: "/Loops/Whoosh.caf", duration_s: 0.8 };
  deps.soundEffects = async () => ({ effects: { whoosh }, missing: ["hit"] });
  deps.flags = ((flags) => () => ({ ...flags(), studio: true }))(deps.flags);
  await asked();
  const params = namesOf("plan")[0] as PlanParams;
  expect(params.effects).toEqual({ whoosh });
  expect(params.bleep?.tone.file).toBe(join(params.outDir, TONE_NAME));
  expect(existsSync(params.bleep?.tone.file ?? "")).toBe(true);
  expect(shown.at(-1)?.text).toContain("a soft hit on titles");
});

test("a new edit counts on from what Final Cut's library already holds", async () => {
  const { deps, asked, namesOf } = scriptLane(folder);
  const intake = deps.intake;
  deps.intake = async (request) => {
    const found = await intake(request);
    return found.ok ? { ...found, library: "/Films.fcpbundle" } : found;
  };
  const time = { num: 1, den: 25 };
  const project = {
    id: "1",
    name: "Talk (Ottervale r4)",
    frameDuration: time,
    duration: time,
    start: null,
    tcFormat: "",
  };
  deps.inventory = async () => ({
    ok: true,
    truncated: false,
    libraries: [
      {
        name: "Films",
        path: "/Films.fcpbundle",
        events: [{ name: "Ottervale", projects: [project] }],
      },
    ],
  });
  await asked();
  expect(namesOf("plan")[0]).toMatchObject({ revision: 5 });
});
