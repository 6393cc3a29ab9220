/*
 * Makes short real sound files with ffmpeg, then lists them, picks from them and fills a plan with
 * them. `setUp` builds the folders and hands back a reader bound to them, which the listing and
 * plan tests share. The word test needs names alone, so it writes empty files instead.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { effectsForPlan, pickEffect, readSoundEffects } from "./sound-effects.ts";

const folder = testFolder();

function setUp() {
  const sound = (path: string, seconds: number) => {
    const file = folder(path);
    mkdirSync(file.slice(0, file.lastIndexOf("/")), { recursive: true });
    ffmpeg(`-f lavfi -i sine=d=${seconds} FILE`, file);
    return file;
  };
  sound("Loops/Apple/Cut Sound Effects/Swoosh long.caf", 5);
  sound("Loops/Apple/Cut Sound Effects/Whoosh_soft.caf", 0.8);
  sound("Loops/Apple/Jam/Beat.caf", 2);
  // This file lies outside the system root, so the link to it must not be listed. Bell links to a
  // sound within the root and is listed beside its target.
  const outside = sound("private/Hit.aiff", 0.5);
  sound("System/Glass.aiff", 0.6);
  symlinkSync(outside, folder("System", "Hit.aiff"));
  symlinkSync(folder("System", "Glass.aiff"), folder("System", "Bell.aiff"));
  // The editor folder lies inside the loops root, so its files can be met twice. The absent folder
  // adds nothing and raises no error.
  const roots = {
    loops: [folder("Loops")],
    editorParents: [folder("Loops", "Apple")],
    system: [folder("System"), folder("gone")],
  };
  return (maxFiles?: number) => readSoundEffects({ roots, ...(maxFiles && { maxFiles }) });
}

test("each sound is listed once, and a link leads nowhere else", async () => {
  const read = setUp();
  const { effects } = await read();
  expect(effects.map(({ name, source, category }) => [name, source, category])).toEqual([
    ["Swoosh long", "editor", "whoosh"],
    ["Whoosh_soft", "editor", "whoosh"],
    ["Bell", "system", "bell"],
    ["Glass", "system", "bell"],
  ]);
  expect(await read(1)).toMatchObject({ effects: [{ name: "Swoosh long" }], truncated: true });
  // Both editor names have 11 characters, so plain text order decides and S comes before W.
  expect(pickEffect(effects)?.name).toBe("Swoosh long");
  // The 5 s sound is too long. Bell and Glass have no known length, so they rank behind the 0.8 s
  // one.
  expect(pickEffect(effects, { maxDuration_s: 1.5 })?.name).toBe("Whoosh_soft");
  const avoid = effects.slice(0, 1).map(({ id }) => id);
  expect(pickEffect(effects, { category: "whoosh", avoid })?.name).toBe("Whoosh_soft");
});

// "Surprise" holds "rise" and "Train" holds "rain", but neither starts there, so the word boundary
// refuses them.
test.each([
  ["Surprise", "other"],
  ["Building Site", "other"],
  ["Sliding Door", "other"],
  ["Train Horn", "other"],
  ["Slow Build", "riser"],
  ["Doorbell", "bell"],
  ["DeepRiser02", "riser"],
  ["Roomtone", "ambience"],
])("a sound's kind is read from whole words: %s is %s", async (name, category) => {
  mkdirSync(folder("System"));
  writeFileSync(folder("System", `${name}.wav`), "");
  const { effects } = await readSoundEffects({
    roots: { loops: [folder("none")], editorParents: [], system: [folder("System")] },
  });
  expect(effects).toMatchObject([{ name, category }]);
});

test("a plan gets a sound of each kind that it wishes for, and is told of the others", async () => {
  const read = setUp();
  const probe = async () => ({ duration_s: 0.6, audio_channels: 1, audio_rate: 44_100 });
  // No sound here is a hit or a pop, so the bells are tried, and Bell has the shorter name. The
  // whoosh's length was known, so it wasn't probed and carries no channels or rate.
  expect(await effectsForPlan("both", { read, probe })).toEqual({
    effects: {
      whoosh: { file: expect.stringContaining("soft"), duration_s: 0.8, name: "Whoosh_soft" },
      hit: {
        file: expect.stringContaining("Bell"),
        duration_s: 0.6,
        name: "Bell",
        channels: 1,
        rate: 44_100,
      },
    },
    missing: [],
  });
  // Without a probe the system sounds' length stays unknown, and they can't be used.
  expect(await effectsForPlan("titles", { read })).toEqual({ effects: {}, missing: ["hit"] });
  expect(await effectsForPlan("off")).toEqual({ effects: {}, missing: [] });
});
