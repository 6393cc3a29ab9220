import { mkdirSync, writeFileSync } from "node:fs";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ScriptedProcess } from "#dev/test-kit/scripted-helper.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { namedAppOf } from "#main/moxel/routing/tasks/bring-forward.ts";
import { findApp } from "#main/platform/mac/find-app.ts";
import type { AppsArea } from "#main/platform/types.ts";
import { createWindowsAdapter } from "#main/platform/windows/index.ts";
import { createAppLookup } from "./app-lookup.ts";

const folder = testFolder();

/** Finds the app that a task names, as a run does before it starts. */
async function appOf(
  task: string,
  apps: Pick<AppsArea, "appTable" | "findAppByName" | "openById">,
) {
  const lookup = createAppLookup({ home: "", noteRaise: () => {}, apps: () => apps });
  const named = await namedAppOf(task, lookup, { openPermit: (words) => openPermit(words) });
  return named?.found?.bundle;
}

const START = [
  { name: "Blender 4.2", aumid: "BlenderFoundation.Blender" },
  { name: "VLC media player - reset preferences and cache files", aumid: "VideoLAN.Reset" },
  { name: "VLC media player", aumid: "VideoLAN.VLC" },
  { name: "Adobe Photoshop 2024", aumid: "Adobe.Photoshop.24" },
  { name: "Adobe Photoshop 2025", aumid: "Adobe.Photoshop.25" },
];

test.each([
  ["Open Blender", "BlenderFoundation.Blender"],
  ["Open VLC", "VideoLAN.VLC"],
  ["Open Photoshop", "Adobe.Photoshop.25"],
  ["Öffne mal bitte Blender", "BlenderFoundation.Blender"],
])("on Windows, %j finds %s", async (task, id) => {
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
  expect(await appOf(task, apps)).toBe(id);
});

test.each([
  ["Open Photoshop", "Adobe Photoshop 2025"],
  ["Photoshopを開いて", "Adobe Photoshop 2025"],
  ["Open Affinity Photo", "Affinity Photo 2"],
  ["Open After Effects", "Adobe After Effects 2026"],
])("on a Mac, %j finds %s", async (task, name) => {
  for (const app of ["Adobe Photoshop 2025", "Adobe After Effects 2026", "Affinity Photo 2"])
    mkdirSync(folder("Applications", app, `${app}.app`), { recursive: true });
  const run = async (program: string, args: readonly string[]) => {
    const app = /([^/]+)\.app\//.exec(args.at(-1) ?? "")?.[1] ?? "";
    return { stdout: basename(program) === "plutil" ? app.replaceAll(" ", ".") : "", stderr: "" };
  };
  const found = await appOf(task, {
    appTable: () => null,
    findAppByName: (asked, opts) => findApp({ run }, asked, { ...opts, root: folder() }),
    openById: async () => ({ ok: true }),
  });
  expect(found).toBe(name.replaceAll(" ", "."));
});
