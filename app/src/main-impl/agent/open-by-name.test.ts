import { mkdirSync, writeFileSync } from "node:fs";
import { expect, onTestFinished, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ScriptedProcess } from "#dev/test-kit/scripted-helper.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { usePlatformApps } from "#main/agents/gates/platform-browsers.ts";
import { namedAppOf } from "#main/moxel/routing/tasks/bring-forward.ts";
import { createWindowsAdapter } from "#main/platform/windows/index.ts";
import { createAppLookup } from "./app-lookup.ts";

const folder = testFolder();
const START = [
  { name: "Notepad", aumid: "Microsoft.WindowsNotepad_8wekyb3d8bbwe!App" },
  { name: "Notepad++", aumid: "D:\\Notepad++\\notepad++.exe" },
  { name: "Snipping Tool", aumid: "Microsoft.ScreenSketch_8wekyb3d8bbwe!App" },
  { name: "7-Zip File Manager", aumid: "D:\\7-Zip\\7zFM.exe" },
  { name: "Terminal", aumid: "Microsoft.WindowsTerminal_8wekyb3d8bbwe!App" },
];

test.each([
  ["Open Snipping Tool", "Snipping Tool"],
  ["Open the Snipping Tool", "Snipping Tool"],
  ["Open the terminal", "Terminal"],
  ["Open Notepad", "Notepad"],
  ["Open Notepad++", "Notepad++"],
  ["Open the file manager", undefined],
])("on Windows, %j means %s", async (task, name) => {
  const bin = folder("native", "bin", "win32-x64");
  mkdirSync(bin, { recursive: true });
  writeFileSync(`${bin}/ottervale-uia.exe`, "");
  const { apps } = createWindowsAdapter({
    appRoot: folder(),
    resourcesPath: null,
    clock: createTestClock(),
    verifyHash: () => true,
    spawn: () => new ScriptedProcess().serve("uia-reader", { "apps.list": () => START }),
  });
  usePlatformApps(apps);
  onTestFinished(() => usePlatformApps(null));
  const lookup = createAppLookup({ home: "", noteRaise: () => {}, apps: () => apps });
  const named = await namedAppOf(task, lookup, { openPermit: (words) => openPermit(words) });
  expect(named?.app).toBe(name);
});
