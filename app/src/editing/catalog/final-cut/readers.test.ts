/*
 * Runs the readers of this folder against one set of made-up files: plug-ins, audio units, LUTs,
 * presets and loops. The tests that read files call setUp for a fresh set, so they share no state.
 * The last two tests give text straight to parsePluginkit and lutInputOf and need no files.
 */
import { expect, test } from "vitest";
import { createFinalCutFiles } from "#dev/editors/final-cut-files.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { readLoops } from "./loop-packs.ts";
import { lutInputOf, readLuts } from "./luts.ts";
import { parsePluginkit, readAudioUnits, readFxPlug } from "./plug-ins.ts";
import { readPresets } from "./presets.ts";

const folder = testFolder();

/**
 * The tools are wrapped in an object because the readers take their dependencies that way; the
 * real platform is used when apps is absent.
 */
function setUp() {
  const { home, auRoots, apps } = createFinalCutFiles(folder());
  return { home, auRoots, tools: { apps } };
}

test("lists plug-ins, and units from their bundles and from a registry that fails late", async () => {
  const { home, auRoots, tools } = setUp();
  expect(await readFxPlug(tools)).toMatchObject([
    { name: "Soft Glow", group: "Light", bundle: "com.otters.glow", version: "1.4" },
  ]);
  // Units are sorted by vendor, so Apple comes before Otters although the bundles are read before
  // the registry.
  expect(await readAudioUnits(tools, { home, auRoots })).toMatchObject([
    { name: "AUDelay", vendor: "Apple", source: "system", version: null, registered: true },
    { name: "Tidy Voice", vendor: "Otters", source: "component", version: "2.1", registered: true },
  ]);
});

test("lists LUTs, presets and loops", async () => {
  const { home } = setUp();
  // "Sea" is the folder that holds the first LUT. "Flat" lies right in its root, so it has no
  // pack, and its name gives no encoding.
  expect(await readLuts({ home })).toMatchObject([
    {
      pack: "Sea",
      source: "custom",
      format: "cube",
      dimension: "3d",
      size: 33,
      title: "Apple Log",
    },
    { name: "Flat", pack: null, dimension: "1d", size: 1024, input: null },
  ]);
  expect(await readPresets({ home })).toEqual({
    effects: ["Warm skin"],
    export: [],
    share: ["For the web"],
  });
  // The root is passed in, because the default list also holds the computer's own loop folder,
  // which would change the counts.
  const loopRoots = [`${home}/Library/Audio/Apple Loops`];
  // Two of the three files share a pack and a category; the third lies in no folder.
  expect(await readLoops({ home, loopRoots })).toMatchObject({
    files: 3,
    packs: [
      { vendor: "Apple", name: "Jam Pack", files: 2, categories: [{ name: "Drums", files: 2 }] },
      { vendor: null, name: "(loose)", files: 1, categories: [] },
    ],
  });
  // No home gives an empty list and no error.
  expect(await readLuts({ home: null })).toEqual([]);
});

test("a line that is no plug-in is left out", () => {
  // Without a version in parentheses the first line is not a plug-in; the sign before the second
  // is skipped.
  const lines = "com.otters.glow\n !  com.otters.haze((null))\t/A/Haze.appex\n";
  expect(parsePluginkit(lines)).toMatchObject([{ bundle: "com.otters.haze", uuid: null }]);
});

// The names vary in spaces, signs and case, and in how they write "to", including "2" and a "To"
// between joined words.
test.each([
  ["AppleLogToRec709-v1.0", "apple-log"],
  ["Apple Log 2 to Rec709", "apple-log-2"],
  ["SLog3SGamut3.CineToLC-709", "s-log3-cine"],
  ["1_SGamut3CineSLog3_To_LC-709", "s-log3-cine"],
  ["SL3SG3Ctos709", "s-log3-cine"],
  ["S-Log3_S-Gamut3 to Cine look", "s-log3"],
  ["SLog3 SGamut3 to Rec709", "s-log3"],
  ["Slog3 Cinematic Teal", "s-log3"],
  ["ALog2_to_Rec709", "apple-log-2"],
  ["DJI Mavic 3 D-Log to Rec.709 V1", "d-log"],
  ["DJI_D-Log M to Rec.709", "d-log-m"],
  ["DLog2Rec709", "d-log"],
  ["HLG to Rec709", "hlg"],
  ["Rec709 warm", null],
  ["Kodak 2383", null],
  ["Customized S-Log2", "s-log2"],
])("the name %s declares %s", (name, encoding) => {
  expect(lutInputOf(name)?.encoding ?? null).toBe(encoding);
});
