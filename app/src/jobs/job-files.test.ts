import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { clipInScope } from "./gates/broll-scope.ts";
import { chooseEngine, NO_DEV_HOST, SIGN_IN } from "./gates/engine-choice.ts";
import {
  folderProblem,
  onCameraCard,
  resultFolder,
  safeName,
  writeResultFiles,
} from "./job-files.ts";

const folder = testFolder();

test.each([
  { name: "a/b:c.fcpxml", safe: "a-b-c.fcpxml" },
  { name: "..hidden.srt", safe: "hidden.srt" },
  { name: "\u0007/\\", safe: "-" },
  { name: " ", safe: "untitled" },
  { name: `${"é".repeat(300)}.fcpxml`, safe: `${"é".repeat(96)}.fcpxml` },
  { name: "con.srt", windows: true, safe: "_con.srt" },
  { name: 'Is it "good"?.srt', windows: true, safe: "Is it -good-.srt" },
])("$name is written as $safe", ({ name, safe, windows = false }) => {
  expect(safeName(name, windows)).toBe(safe);
});

describe("a batch of results", () => {
  const text = "new";
  test("never overwrites a file of the user's", () => {
    writeFileSync(folder("Edit.fcpxml"), "mine");
    const written = writeResultFiles(folder(), [
      { name: "Edit.fcpxml", text },
      { name: "Edit.fcpxml", text },
    ]);
    expect(written).toEqual([folder("Edit 2.fcpxml"), folder("Edit 3.fcpxml")]);
    expect(readFileSync(folder("Edit.fcpxml"), "utf8")).toBe("mine");
  });

  test("is written whole or not at all", () => {
    expect(() =>
      writeResultFiles(folder(), [
        { name: "a.srt", text },
        { name: ".srt", text },
      ]),
    ).toThrow("not a kind of file a job writes");
    const many = Array.from({ length: 257 }, () => ({ name: "a.srt", text }));
    expect(() => writeResultFiles(folder(), many)).toThrow("too many files");
    expect(() => writeResultFiles("out", [])).toThrow("absolute");
    expect(readdirSync(folder())).toEqual([]);
  });
});

test("results stay out of cards, packages and folders that can't be written", () => {
  mkdirSync(folder("DCIM"));
  mkdirSync(folder("Trip.fcpbundle"));
  mkdirSync(folder("old/dcim"), { recursive: true }); // by itself, as most disks take it for the same name
  writeFileSync(folder("file"), "");
  const names = ["DCIM", "Trip.fcpbundle", "old/dcim", "file", "none"];
  const problems = names.map((name) => folderProblem(folder(name), true));
  expect(readdirSync(folder("old/dcim"))).toEqual([]);
  expect(problems).toEqual([
    "the folder is on a camera card",
    "the folder is inside a library or app package",
    null,
    "it is not a folder",
    "the folder cannot be opened",
  ]);
  expect(onCameraCard("/Volumes/SD/PRIVATE/M4ROOT/CLIP/C1.MP4")).toBe(true);
  expect(
    resultFolder(folder("DCIM", "C1.mp4"), { fallback: folder("Movies", "Ottervale") }),
  ).toEqual({
    dir: folder("Movies", "Ottervale"),
    own: false,
    why: "the folder is on a camera card",
  });
});

test.each([
  { file: "/Media/Trip/day1/a.mov", isIn: true },
  { file: "/Media/Trip2/a.mov", isIn: false },
  { file: "/Media/Trip/../Trip/day1/a.mov", isIn: false },
  { file: "/Media/Trip/day1/other.mov", isIn: false },
])("$file may be read for a cutaway: $isIn", ({ file, isIn }) => {
  const files = ["/Media/Trip/day1/a.mov", "/Media/Trip2/a.mov", "/Media/Trip/../Trip/day1/a.mov"];
  const rules = { sep: "/", resolve: (path: string) => path.replace("/Trip/..", "") };
  expect(clipInScope(file, { files, roots: ["/Media/Trip", "", "/"] }, rules)).toBe(isIn);
});

test.each([
  { facts: { signedIn: true, override: "dev", devHost: true }, choice: "gateway" },
  { facts: { packaged: true, devHost: true }, choice: SIGN_IN },
  { facts: { packaged: false, override: " Gateway ", devHost: true }, choice: SIGN_IN },
  { facts: { packaged: false, override: "dev", signedIn: true, devHost: true }, choice: "dev" },
  { facts: { packaged: false, override: "dev", signedIn: true }, choice: NO_DEV_HOST },
  { facts: { packaged: false, override: "local", devHost: true }, choice: "dev" },
])("with $facts, jobs run on $choice", ({ facts, choice }) => {
  const { engine, reason } = chooseEngine(facts);
  expect(engine ?? reason).toBe(choice);
});
