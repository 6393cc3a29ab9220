/*
 * Builds a real folder tree with symbolic links in a temporary directory, then checks which paths
 * are accepted as roots for a given home folder. The tree is shared by the tests and removed at
 * the end. The last test checks folder names alone.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { isDeniedDir, underAllowedRoot } from "./allowed-roots.ts";

let disk = "";
beforeAll(() => {
  disk = mkdtempSync(join(tmpdir(), "roots-"));
  // "Adam" and "libraries" catch comparisons by bare prefix; ".SSH" and "library" catch
  // case-sensitive ones.
  for (const folder of ["Ada/Documents", "Ada/.SSH", "Ada/library/Logs", "Ada/libraries", "Adam"]) {
    mkdirSync(join(disk, folder), { recursive: true });
  }
  symlinkSync(join(disk, "Adam"), join(disk, "Ada/way-out"));
  symlinkSync(join(disk, "Ada/library"), join(disk, "Ada/way-to-keys"));
  symlinkSync(join(disk, "Ada/Documents"), join(disk, "way-in"));
  // Home is itself a link, so comparing unresolved paths would refuse even "Ada".
  symlinkSync(join(disk, "Ada"), join(disk, "home"));
});
afterAll(() => rmSync(disk, { recursive: true, force: true }));

test.each([
  { folder: "Ada", may: true },
  { folder: "Ada/Documents", may: true },
  { folder: "Ada/libraries", may: true },
  { folder: "way-in", may: true },
  { folder: "", may: false },
  { folder: "Adam", may: false },
  { folder: "Ada/way-out", may: false },
  { folder: "Ada/way-to-keys", may: false },
  { folder: "Ada/.SSH", may: false },
  { folder: "Ada/library/Logs", may: false },
  { folder: "Ada/Documents/../.SSH", may: false },
  { folder: "Ada/missing", may: false },
])("'$folder' may be a root: $may", ({ folder, may }) => {
  // `join` would collapse the ".." before the function saw it.
  expect(underAllowedRoot(`${disk}/${folder}`, join(disk, "home"))).toBe(may);
});

test("a relative path is no root, wherever the app was started", () => {
  // Home is the current folder here, so "." is refused for being relative, not for its location.
  expect(underAllowedRoot(".", process.cwd())).toBe(false);
});

test("does not resolve a network share path, even one that leads to the home folder", () => {
  expect(underAllowedRoot(`/${disk}/Ada/Documents`, join(disk, "home"))).toBe(false);
});

test("a walk skips credential stores by name, at any depth", () => {
  expect([".aws", "LIBRARY", "AppData"].every(isDeniedDir)).toBe(true);
  expect(isDeniedDir("libraries")).toBe(false);
});
