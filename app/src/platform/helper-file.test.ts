import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { systemIo } from "./io.ts";
import { overlayAddon } from "./mac/addons.ts";
import { findHelper as findMacHelper, helperFinder } from "./mac/helper-lookup.ts";
import { findHelper as findWindowsHelper } from "./windows/helper-lookup.ts";

const folder = testFolder();
function put(...path: string[]): string {
  mkdirSync(dirname(folder(...path)), { recursive: true });
  writeFileSync(folder(...path), "");
  return folder(...path);
}

test("a packaged app starts the helper beside its archive, never one inside", () => {
  const places = { appRoot: folder("app.asar"), resourcesPath: folder() };
  put("app.asar", "native", "bin", "ax-reader"); // as the shell's own file reads would show it
  put("app.asar", "native", "bin", "win32-x64", "ottervale-uia.exe");
  expect(findMacHelper("ax-reader", places)).toBeNull();
  expect(findWindowsHelper("ottervale-uia", places)).toBeNull();
  const unpacked = put("app.asar.unpacked", "native", "bin", "ax-reader");
  expect(findMacHelper("ax-reader", places)).toBe(unpacked);
});

test("finds the source tree's helper once, and ignores a folder", () => {
  const places = { appRoot: folder(), resourcesPath: null };
  const helper = put("native", "bin", "win32-x64", "ottervale-uia.exe");
  expect(findWindowsHelper("ottervale-uia", places)).toBe(helper);
  expect(findWindowsHelper("ottervale-uia.exe", places)).toBeNull();
  expect(findMacHelper("win32-x64", places)).toBeNull();
  const find = helperFinder("doc-reader", places);
  expect(find()).toBeNull();
  put("native", "bin", "doc-reader");
  expect(find()).toBeNull();
});

test("loads an addon only if it passes the integrity check, else reports the last reason", () => {
  const loaded: string[] = [];
  const load = (path: string) => loaded.push(path);
  const io = systemIo({ appRoot: folder(), load, verifyHash: (path) => path.includes("Debug") });
  const release = "native/build/Release/mac_overlay.node";
  const debug = "native/build/Debug/mac_overlay.node";
  put(release);
  expect(overlayAddon(io)).toEqual({ addon: null, error: `not found: ${debug}` });
  expect(loaded).toEqual([]);
  const passing = put(debug);
  expect(overlayAddon(io)).toEqual({ addon: 1, error: null });
  expect(loaded).toEqual([passing]);
});
