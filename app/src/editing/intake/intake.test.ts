import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { defaultSpec, type EditSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { resolveVideoOptions } from "#main/jobs/video-options/index.ts";
import {
  createLaneIntake,
  createLaneOptions,
  type IntakeDeps,
  lanePlanParams,
  laneResultFolder,
  libraryForImport,
  type PlanInputs,
  studioOptions,
} from "./index.ts";
import { withDefaults } from "../studio/presets.ts";
import { withUsual } from "./options.ts";
import { asksForSeveral } from "./several-ask.ts";

const folder = testFolder();
const SOURCE = {
  duration_s: 60,
  width: 1920,
  height: 1080,
  audio_rate: 48_000,
  audio_channels: 2,
  fps: "25/1",
  assumed: [],
};

// ---- The recording

function intake(given: Partial<IntakeDeps> = {}) {
  return createLaneIntake({
    probe: async () => ({ duration_s: 60 }),
    facts: async () => SOURCE,
    canExport: async () => true,
    inventory: async () => ({
      ok: true,
      libraries: [{ path: folder("Lib.fcpbundle"), events: [] }],
    }),
    choose: async () => null,
    pickFile: async () => "cancelled",
    outRoot: () => null,
    movies: folder(),
    ...given,
  });
}

function recording(name: string): string {
  mkdirSync(folder("Clips"), { recursive: true });
  writeFileSync(folder("Clips", name), "x");
  return folder("Clips", name);
}

test("a picked recording is edited, with the sound that the user chose as its voice", async () => {
  const file = recording("Talk.mov");
  recording("Talk.wav");
  const found = await intake({
    pickFile: async () => ({ file }),
    choose: async ({ options }) => ({ id: options[0]?.id ?? "" }),
  })({ text: "edit this" });
  expect(found).toMatchObject({
    ok: true,
    file,
    clip: "Talk",
    companion: { name: "Talk.wav" },
    library: null,
    into: folder("Lib.fcpbundle"),
    how: "picked",
  });
});

test("tells when a recording is being read, and when the user is asked instead", async () => {
  const file = recording("Walk.mov");
  recording("Walk.wav");
  const log: unknown[] = [];
  await intake({
    pickFile: async () => (log.push("panel"), { file }),
    choose: async ({ options }) => (log.push("question"), { id: options[0]?.id ?? "" }),
  })({ text: "edit this", onReading: (isReading) => log.push(isReading) });
  expect(log).toEqual([false, "panel", true, true, false, "question", true]);
});

test("a synchronized clip keeps its separate sound when its shorter recording had to be asked about", async () => {
  const media = folder("Trips.fcpbundle", "Oslo", "Original Media");
  mkdirSync(media, { recursive: true });
  for (const name of ["C0004.mp4", "C0004.wav"]) writeFileSync(join(media, name), "x");
  const label = "C0004 - Synchronized Clip";
  const item = { role: "AXLayoutItem", label, value: "00:01:30:00", path: "", selected: true };
  const found = await intake({
    inventory: async () => ({
      ok: true,
      libraries: [{ path: folder("Trips.fcpbundle"), events: [{ name: "Oslo" }] }],
    }),
    probe: async (file) => ({ duration_s: file.endsWith(".wav") ? 90 : 60 }),
    choose: async ({ options }) => ({ id: options[0]?.id ?? "" }),
  })({ text: "edit this", scene: { app: "com.apple.FinalCut", targets: [item] } });
  expect(found).toMatchObject({ how: "asked", clip: "C0004", companion: { name: "C0004.wav" } });
});

test("a file that can't be edited opens the panel once more with its reason, which is then said", async () => {
  const file = recording("Silent.mov");
  const problems: unknown[] = [];
  const deps: Partial<IntakeDeps> = {
    facts: async () => Promise.reject(new Error("the recording has no sound to edit by")),
    pickFile: async (_panel, problem) => {
      problems.push(problem);
      return { file };
    },
  };
  const line = "The recording has no sound to edit by.";
  const refusal = { ok: false, line };
  expect(await intake(deps)({ text: "edit this" })).toMatchObject(refusal);
  expect(problems).toEqual([undefined, line]);
  expect(await intake(deps)({ text: "edit this", file })).toMatchObject(refusal);
  expect(problems).toHaveLength(2);
});

test("a recording that the app can't export is edited only for another editor", async () => {
  const file = recording("Talk.mov");
  const edit = intake({ canExport: async () => false });
  const line = "The picture is in a form this computer does not decode.";
  expect(await edit({ text: "cut the pauses", file })).toMatchObject({ ok: false, line });
  expect(await edit({ text: "cut the pauses for Premiere Pro", file })).toMatchObject({ ok: true });
});

test.each(["cancelled", "moved-on"] as const)("a panel that was %s says nothing", async (why) => {
  expect(await intake({ pickFile: async () => why })({ text: "" })).toEqual({ ok: false, why });
});

test.each([
  ["Edit these recordings the same way", true],
  ["Cut the pauses out of all my interviews", true],
  ["add captions to both of my talks", true],
  ["in dono videos ko edit karo", true],
  ["Cut the pauses out of my video", false],
  ["make three short videos from my talk", false],
  ["turn all these videos into a film", false],
  ["take these ums out of my recording", false],
])("%j is about several recordings: %s", (words, isSeveral) => {
  expect(asksForSeveral(words)).toBe(isSeveral);
});

// ---- Libraries and folders

test.each([
  [["Ottervale Scratch", "Work"], [], "Work"],
  [["Work", "Home"], ["Work"], "Work"],
  [["Work", "Home"], ["Work", "Home"], null],
  [["Work", "Home"], [], null],
])("of the open libraries %j, with our event in %j, an edit goes into %s", (open, ours, into) => {
  const libraries = open.map((name) => ({
    path: `/V/${name}.fcpbundle/`,
    events: ours.includes(name) ? [{ name: "Ottervale" }] : [],
  }));
  expect(libraryForImport({ ok: true, libraries })).toBe(into && `/V/${into}.fcpbundle`);
});

test("the edit's folder is made below the one from Settings", () => {
  const file = recording("Talk.mov");
  const dir = folder("Edits", "Talk");
  expect(laneResultFolder(file, { root: folder("Edits") })).toEqual({ dir, own: false });
  writeFileSync(join(dir, "edit.fcpxml"), "");
  expect(laneResultFolder("/no/such/Talk.mov", {})).toEqual({ dir: null, own: false });
  symlinkSync(folder("Edits"), folder("Linked"));
  expect(laneResultFolder(file, { root: folder("Linked") })).toEqual({ dir, own: false });
});

// ---- Options

test("the words decide when the router model takes too long, and another editor is named first", async () => {
  const clock = createTestClock();
  const read = createLaneOptions({
    clock,
    decide: () => new Promise(() => {}),
    editors: ["finalcut"],
  });
  const asked = read(
    "edit it in Premiere with neon captions, each word growing, and fix my eye contact",
  );
  await clock.advance(60_000);
  const { options, editor, description } = await asked;
  expect(editor).toBe("finalcut");
  expect(options.unsupported.map(({ kind }) => kind)).toEqual([
    "editor",
    "eye-contact",
    "caption-animation",
  ]);
  expect(description).toContain("neon captions");
  expect(description).not.toContain("growing");
});

test.each([
  ["edit this", {}, { captions: "none", clips: 3, music: true, look: "soft-print" }],
  ["edit this with captions", {}, { captions: "clean", clips: 3 }],
  ["edit this, but no shorts this time", {}, { clips: 0, music: true }],
  ["edit this without the film look", {}, { look: null, clips: 3 }],
  ["बिना संगीत के एडिट करो", { music: "none" }, { music: false, clips: 3 }],
])("what “%s” says wins over the user's saved default", async (words, picks, expected) => {
  const saved = (
    [
      ["captions.look", "none"],
      ["outputs.clips.count", 3],
      ["sound.music.on", true],
      ["colour.look", "soft-print"],
    ] as const
  ).reduce((spec, [path, value]) => setField(spec, path, value), defaultSpec());
  const decide = async () => ({ picks });
  const read = createLaneOptions({ clock: createTestClock(), decide });
  const usual = (asked: EditSpec) => withDefaults(asked, {}, saved);
  const { editors } = read;
  const { options } = withUsual(await read(words, { studio: true }), words, { usual, editors });
  expect({ look: null, ...options }).toMatchObject(expected);
});

test("a Studio edit says what it can't do yet, or what is wrong with it", () => {
  const spec = setField(setField(defaultSpec(), "motion.towardFace", true), "editor", "premiere");
  expect(studioOptions(spec, { editors: ["finalcut"], words: "use stock footage" })).toMatchObject({
    ok: true,
    editor: "finalcut",
    options: {
      unsupported: [{ kind: "editor" }, { kind: "stock-footage" }, { kind: "zoom-face" }],
    },
  });
  expect(studioOptions({ v: 2 })).toEqual({ ok: false, errors: ["v must be 1"] });
});

test("a Studio edit asks for a video to match as long as its colour is matched", () => {
  const matched = setField(defaultSpec(), "colour.grade", "reference");
  const warm = setField(setField(matched, "style.reference", "colour"), "colour.grade", "warm");
  const referenceOf = (spec: unknown) => {
    const chosen = studioOptions(spec);
    return chosen.ok && chosen.options.reference;
  };
  expect([matched, warm].map(referenceOf)).toEqual(["colour", undefined]);
});

// ---- The plan request

const body = (words: string, given: Partial<PlanInputs> = {}, studio = false) =>
  lanePlanParams(
    {
      file: "/a/Talk.mov",
      source: SOURCE,
      outDir: "/out",
      editor: "finalcut",
      options: resolveVideoOptions(words, null, { studio }),
      ...given,
    },
    { studio },
  );

test("the plan request carries the library as its path, and the user's own words", () => {
  const into = { library: "/V/Work.fcpbundle/", event: " Trip " };
  expect(body("", { ...into, words: ` ${"a".repeat(2500)} `, via: "studio" })).toMatchObject({
    importOptions: { library: "/V/Work.fcpbundle", event: "Trip", copy_assets: 0 },
    request: "a".repeat(2000),
    via: "voice",
  });
  expect(body("", { ...into, event: "  " }).importOptions).toBeUndefined();
  expect(body("", { ...into, editor: "resolve" }).importOptions).toBeUndefined();
});

test("a separate sound is the voice, but not in Premiere Pro", () => {
  const audio = { file: "/a/Talk.wav", duration_s: 61 };
  expect(body("", { audio }).audio).toEqual(audio);
  expect(body("", { audio, editor: "premiere" }).audio).toBeUndefined();
});

test("only the fonts that can match reach the engine", () => {
  const fonts = ["ComicSansMS", "Comic Sans-Bold", "comic_sans", "Arial"];
  expect(body("captions in Comic Sans", { fonts }).captions?.fonts).toEqual([
    "Comic Sans-Bold",
    "comic_sans",
  ]);
});

test("a loudness has the voice ridden, unless the Studio switched that off", () => {
  expect(body("ready for YouTube").ride).toBe(true);
  expect(body("").ride).toBeUndefined();
  const options = { ...resolveVideoOptions("ready for YouTube"), ride: false };
  expect(body("", { options }, true).ride).toBe(false);
  expect(body("", { options }).ride).toBe(true);
});
