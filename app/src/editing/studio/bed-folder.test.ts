/*
 * Tries the preview folder on a real file system, with real modes and links: which folders are
 * accepted, which are refused, and what the clean-up removes.
 */
import { chmodSync, mkdirSync, readdirSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { clearBedFolder, prepareBedFolder } from "./bed-folder.ts";

const folder = testFolder();
const id = "0123456789abcdef01234567";

test("makes a folder that only its owner can open, and closes one that others can", () => {
  expect(prepareBedFolder(folder("new", "beds"))).toBe(folder("new", "beds"));
  mkdirSync(folder("open"));
  // Set apart from mkdir, whose mode is narrowed by the process's umask.
  chmodSync(folder("open"), 0o755);
  expect(prepareBedFolder(folder("open"))).toBe(folder("open"));
  expect(statSync(folder("open")).mode & 0o777).toBe(0o700);
});

test.each([
  { name: "a relative path", dir: () => "beds" },
  { name: "a path that steps back", dir: () => `${folder("a")}/../beds` },
  { name: "a link", dir: () => folder("link") },
  { name: "a folder behind a link", dir: () => folder("link", "beds") },
  { name: "another user's folder", dir: () => folder("real"), uid: 12_345 },
])("refuses $name", ({ dir, uid }) => {
  mkdirSync(folder("real"));
  // For "link/beds" the last part is a real folder, so lstat finds no link. The comparison with
  // realpath is what refuses it.
  symlinkSync(folder("real"), folder("link"));
  expect(prepareBedFolder(dir(), uid === undefined ? {} : { uid })).toBeNull();
});

test("removes old previews and work folders, and nothing else", () => {
  const kept = ["notes.txt", `bed-${id.toUpperCase()}.m4a`, `bed-${id.slice(1)}.m4a`];
  for (const name of [...kept, `bed-${id}.m4a`]) writeFileSync(folder(name), "");
  mkdirSync(folder(`.bed-${id}.partial-x1`, "deep"), { recursive: true });
  // The name fits the pattern, with f for 0, but lstat sees a link and not a file, so it stays.
  const link = `bed-${id.replaceAll("0", "f")}.m4a`;
  symlinkSync(folder("notes.txt"), folder(link));
  // Counts one preview and one work folder; what lies inside the folder is not counted.
  expect(clearBedFolder(folder())).toBe(2);
  expect(readdirSync(folder()).toSorted()).toEqual([...kept, link].toSorted());
  expect(clearBedFolder(folder("gone"))).toBe(0);
});
