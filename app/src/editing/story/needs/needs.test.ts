/*
 * Puts needs to createStoryNeeds as a job would and checks the answers, then tests the two sound
 * packers directly. The helper `ask` builds a pile of two clips and dependencies that find
 * nothing, and a test overrides just what it is about. Because no optional reader is among those
 * defaults, a need for sound fails until a test supplies a decoder. Clip files are paths in a test
 * folder and don't exist unless a test writes them, which is how unreadable clips come about.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { NeedContext } from "#main/jobs/runner/types.ts";
import { sha256, type UnknownRecord } from "#main/shared/values.ts";
import { composeFacts, type MediaFacts } from "../../media/probe-clip/index.ts";
import type { PileClip } from "../ingest/index.ts";
import type { FindShot } from "../story-sheet.ts";
import { createStoryNeeds, packEnvelope, spanAudio, type StoryNeedsDeps } from "./index.ts";

const folder = testFolder();
const context: NeedContext = { jobId: "job", outDir: null, signal: new AbortController().signal };

/**
 * `more` replaces whole groups of facts and does not merge into them. A test that changes one
 * field of `video` must therefore spread the base `video` first, or lose the rest.
 */
function clip(id: string, more: Partial<MediaFacts> = {}): PileClip {
  const file = folder(`${id}.mov`);
  return {
    id,
    file,
    take: { id, chapters: [], joined_by: null },
    duration_s: 12,
    facts: { ...composeFacts({ file, siblings: [] }), ...more },
    removable_volume: false,
    in_library: null,
    cached: false,
  };
}

/**
 * `deps` is spread last, so it wins over the defaults. A test that passes its own `pileOf`
 * replaces both clips.
 */
function ask(kind: keyof ReturnType<typeof createStoryNeeds>, need: UnknownRecord, deps = {}) {
  const clips = [clip("c001"), clip("c002")];
  const needs = createStoryNeeds({
    pileOf: () => ({ clips }),
    storyDirOf: () => folder("story"),
    loadCached: async () => null,
    songOf: () => null,
    keepSheet: async () => {},
    ...deps,
  });
  return needs[kind](need, context);
}

// The timecode is 107,892 × 1001 / 30,000 = 3599.9964 s. The first and third clips share make and
// model, so both are "k1"; the second has a serial and becomes "k2". Its model is null because "™"
// is not among the characters that a model may have.
test("describes a clip by its camera, its clock and a key that survives a new name", async () => {
  const rate = { num: 30_000, den: 1001 };
  const base = clip("c001").facts;
  const phone = { make: "Apple", model: "iPhone 17", serial: null, from: "mdta" };
  const clips = [
    clip("c001", {
      camera: phone,
      video: {
        ...base.video,
        fps: { ...rate, from: ["stts"] },
        tc: { ...rate, start_frame: 107_892, drop: true, from: "tmcd" },
      },
      audio: { tracks: 1, channels: null, rate: 48_000, from: "stsd" },
    }),
    clip("c002", { camera: { ...phone, make: null, model: "Mini™", serial: "7" } }),
    clip("c003", { camera: phone }),
  ];
  // Only this file is written, so c001 gets a key of six bytes and c003, whose file is absent,
  // gets null.
  writeFileSync(folder("c001.mov"), "a film");
  const answer = await ask("clip-facts", { first: 0, count: 3 }, { pileOf: () => ({ clips }) });
  expect(answer).toMatchObject({
    clips: [
      {
        id: "c001",
        camera: "k1",
        fps: [30_000, 1001],
        tc_start_s: 3599.9964,
        has_audio: true,
        model: "iPhone 17",
        key: { size: 6, head: sha256("a film") },
      },
      { id: "c002", camera: "k2", fps: null, tc_start_s: 0, has_audio: false, model: null },
      { id: "c003", camera: "k1", key: null },
    ],
  });
});

test("a page of summaries leaves out the clips that were not read", async () => {
  const summary = { v: 1, clip: "c002", bytes: 20 };
  const loadCached = async (_: string, { id }: { id: string }) =>
    id === "c002" ? { summary } : null;
  const answer = await ask("clip-analysis", { first: 0, count: 2 }, { loadCached });
  expect(answer).toEqual({ clips: [summary] });
});

// Places are counted in `order`. From place 1, two clips are c002 and c003, and the summaries skip
// the first. Place 2 is still c003 although the pile now holds it second. The facts of places 0
// and 1 fail because c002 is among them.
test("a clip that has gone since moves no other clip to its place on a page", async () => {
  const pile = { clips: [clip("c001"), clip("c003")], order: ["c001", "c002", "c003"] };
  const deps = {
    pileOf: () => pile,
    loadCached: async (_: string, { id }: PileClip) => ({ summary: { clip: id } }),
  };
  const page = (kind: "clip-analysis" | "clip-facts", first: number, count: number) =>
    ask(kind, { first, count }, deps);
  expect(await page("clip-analysis", 1, 2)).toEqual({ clips: [{ clip: "c003" }] });
  expect(await page("clip-facts", 2, 1)).toMatchObject({ clips: [{ id: "c003" }] });
  await expect(page("clip-facts", 0, 2)).rejects.toThrow("a clip this pile does not hold");
});

test("finds the clips of a sheet by the pile, and answers although the sheet is not kept", async () => {
  const found: unknown[] = [];
  const fact = { v: 1, kind: "story-sheet", sheet: "s1" };
  const answer = await ask(
    "sheets",
    {
      event: "e1",
      sheet: "s1",
      tiles: [
        { id: "T1", shot: "a", at_s: 0, clip: "c002" },
        { id: "T2", shot: "b", at_s: 0, clip: "/etc/passwd" },
      ],
    },
    {
      // Asks for three shots: "a" has a clip of the pile, "b" names a path where an id belongs,
      // and "c" has no tile. The last two must both give null.
      async buildSheet(_need: unknown, clipOf: FindShot) {
        found.push(clipOf("a")?.file, clipOf("b"), clipOf("c"));
        return { ok: true, fact, layout: {} };
      },
      // Throws at once instead of rejecting, and must still not cost the engine its answer.
      keepSheet() {
        throw new Error("the disk is full");
      },
    },
  );
  expect(answer).toBe(fact);
  expect(found).toEqual([folder("c002.mov"), null, null]);
});

/**
 * One second of sound: 16,000 samples at 16,000 a second. The span [1, 2] starts just where it
 * ends, and [3, 2] runs backwards, so neither yields a sample.
 */
const silence: Partial<StoryNeedsDeps> = {
  decodeSound: async () => ({ ok: true, rate: 16_000, mono: new Int16Array(16_000) }),
};
const lostClip = "the engine asked for a clip this pile does not hold";
// `why` need only be a part of the message. The motion case has no motion reader either, so it
// also shows that an unknown clip is reported before a missing reader.
test.each([
  { kind: "clip-facts", need: { first: 1, count: 2 }, why: "the engine asked for clips this pile" },
  { kind: "clip-facts", need: { first: 0, count: 0 }, why: "the engine asked for clips this pile" },
  { kind: "clip-features", need: { key: "clip:../c001" }, why: lostClip },
  { kind: "clip-features", need: { key: "clip:c001" }, why: "this Mac cannot hear clips here" },
  { kind: "clip-audio", need: { clip: "c001", spans: [[1, 2]] }, deps: silence, why: "no speech" },
  { kind: "tracks", need: { clip: "c001", spans: [[3, 2]] }, deps: silence, why: "no sound where" },
  { kind: "motion", need: { clip: "c003", t: 1 }, why: lostClip },
  {
    kind: "song-features",
    need: { ref: "song-1" },
    deps: { songOf: () => null },
    why: "that song could not be read",
  },
  { kind: "sheets", need: {}, deps: { pileOf: () => null }, why: "this job has no pile of clips" },
] as const)("$kind fails with “$why”", async ({ kind, need, why, ...more }) => {
  await expect(ask(kind, need, "deps" in more ? more.deps : {})).rejects.toThrow(why);
});

test("packs an onset envelope into one byte a value, of ten minutes at most", () => {
  const { env } = packEnvelope(Float64Array.of(-3, -2, 3, 8, 20));
  expect([...Buffer.from(env, "base64")]).toEqual([0, 0, 128, 255, 255]);
  expect(Buffer.from(packEnvelope(new Float64Array(60_100)).env, "base64")).toHaveLength(60_000);
});

test.each([
  {
    name: "joins stretches in the order given",
    spans: [
      [1, 2],
      [0, 0.5],
    ],
    heard: [2, 3, 0],
  },
  { name: "cuts at the sound's end", spans: [[2, 99]], heard: [4, 5] },
  {
    name: "skips what is too long, and takes a later one",
    spans: [
      [0, 3],
      [0, 1],
    ],
    heard: [0, 1],
  },
  { name: "skips what is no stretch", spans: [[1, 1], ["0", 1], null, [2, 1]], heard: [] },
])("span audio $name", ({ spans, heard }) => {
  // At two samples a second, a limit of 2 s leaves room for four samples. [1, 2] takes samples 2
  // and 3; [0, 3] would need six and is skipped, which leaves room for [0, 1].
  const rate = 2;
  const sound = Int16Array.of(0, 1, 2, 3, 4, 5);
  const bytes = spanAudio(sound, rate, spans, 2);
  expect(bytes).toEqual(Buffer.from(Int16Array.from(heard).buffer));
});
