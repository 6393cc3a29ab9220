/*
 * Runs the plug-in and audio unit readers on the files and tools that createFinalCutFiles makes in
 * a test folder, and parses a small pluginkit listing directly.
 */
import { expect, test } from "vitest";
import { createFinalCutFiles } from "#dev/editors/final-cut-files.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { parsePluginkit, readAudioUnits, readFxPlug } from "./plug-ins.ts";

const folder = testFolder();

test("lists plug-ins, and units from their bundles and from a registry that fails late", async () => {
  const { home, auRoots, apps } = createFinalCutFiles(folder());
  const tools = { apps };
  expect(await readFxPlug(tools)).toMatchObject([
    { name: "Soft Glow", group: "Light", bundle: "com.otters.glow", version: "1.4" },
  ]);
  // The first unit is known from the registry alone and so has no version; the second takes its
  // version from its bundle.
  expect(await readAudioUnits(tools, { home, auRoots })).toMatchObject([
    { name: "AUDelay", vendor: "Apple", source: "system", version: null, registered: true },
    { name: "Tidy Voice", vendor: "Otters", source: "component", version: "2.1", registered: true },
  ]);
});

test("a line that is no plug-in is left out", () => {
  // The first line has no version in parentheses and is skipped. The second has a path but no
  // field in the form of a UUID.
  const lines = "com.otters.glow\n !  com.otters.haze((null))\t/A/Haze.appex\n";
  expect(parsePluginkit(lines)).toMatchObject([{ bundle: "com.otters.haze", uuid: null }]);
});
