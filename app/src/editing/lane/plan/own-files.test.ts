import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { TONE_NAME } from "#main/editing/bleep-tone.ts";
import type { PlanParams, VideoOptions } from "#main/jobs/video-options/index.ts";
import { createLaneState } from "../context.ts";
import { withSoundFiles } from "./own-files.ts";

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

test.each([
  { name: "as Final Cut shows them", isOpen: true, isRunning: true },
  { name: "as its folders show them while Final Cut is closed", isOpen: false, isRunning: false },
  {
    name: "as its folders show them while another library is open",
    isOpen: false,
    isRunning: true,
  },
])("a new edit counts on from the library's own projects, $name", async ({ isOpen, isRunning }) => {
  const { deps, asked, namesOf } = scriptLane(folder);
  const intake = deps.intake;
  const library = folder("Films.fcpbundle");
  deps.intake = async (request) => {
    const found = await intake(request);
    return found.ok ? { ...found, library } : found;
  };
  const name = "Talk (Ottervale r4)";
  const unread = { id: "1", frameDuration: null, duration: null, start: null, tcFormat: "" };
  const events = [{ name: "Ottervale", projects: [{ name, ...unread }] }];
  const inventory = vi.fn<typeof deps.inventory>(async () =>
    isRunning
      ? {
          ok: true,
          truncated: false,
          libraries: isOpen ? [{ name: "Films", path: library, events }] : [],
        }
      : { ok: false, why: "not-running" },
  );
  deps.inventory = inventory;
  if (!isOpen) mkdirSync(join(library, "Ottervale", name), { recursive: true });
  await asked();
  expect(inventory).toHaveBeenCalledWith({ library, event: "Ottervale" });
  expect(namesOf("plan")[0]).toMatchObject({ revision: 5 });
});

test("an edit for Premiere Pro never takes the name of an earlier one, whose run is long forgotten", async () => {
  const { lane, namesOf } = scriptLane(folder);
  mkdirSync(folder("Edits", "Talk"), { recursive: true });
  writeFileSync(folder("Edits", "Talk", "Talk (Ottervale r3).xml"), "");
  writeFileSync(folder("Edits", "Talk", "Another talk (Ottervale r7).xml"), "");
  await lane.enter({ entry: "typed", text: "edit this for Premiere Pro" });
  expect(namesOf("plan")[0]).toMatchObject({ editor: "premiere", revision: 4 });
});

test("an edit of “3/4 Wedding” has a name that its movie can have, too", async () => {
  const { deps, asked, namesOf } = scriptLane(folder);
  const intake = deps.intake;
  deps.intake = async (request) => ({ ...(await intake(request)), clip: "3:4 Wedding" });
  await asked();
  expect(namesOf("plan")[0]).toMatchObject({ name: "3-4 Wedding" });
});

test("the user is told when words are muted because their bleep couldn't be written", async () => {
  writeFileSync(folder("a file"), ""); // no folder can be made in it
  const sound = { bleep: "bleep", mute: ["damn"] };
  const params = { outDir: folder("a file", "Talk"), sound } as unknown as PlanParams;
  const lane = createLaneState(scriptLane(folder).deps);
  const told = await withSoundFiles(lane, params, { soundEffects: "off" } as VideoOptions);
  expect(params.bleep).toBeUndefined();
  expect(told).toHaveLength(1);
});
