import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { installHelpers } from "#dev/stand-ins/native-helpers/install.ts";
import { loadAsync } from "../../corpus/index.ts";
import { refusedIn } from "./find-run.ts";
import { awayFolders, awayFoldersSync, listFolders } from "./index.ts";
import { listPlainly } from "./plain-listing.ts";

const folder = testFolder();
const bin = mkdtempSync(join(tmpdir(), "ottervale-tools-"));
beforeAll(() => installHelpers(bin));
afterAll(() => rmSync(bin, { recursive: true }));

beforeEach(() => {
  vi.stubEnv("OTTERVALE_PLATFORM", "darwin");
  vi.stubEnv("OTTERVALE_TOOLS", join(bin, "tools"));
  for (const name of ["far/inside", "near", "build/far", "Ünï\nx", "[a]*", ".hidden/far"]) {
    mkdirSync(folder(name), { recursive: true });
    writeFileSync(folder(name, "a.md"), name);
  }
  for (const name of ["far", "build/far", ".hidden/far"]) chmodSync(folder(name), 0o1755);
});

test("finds the folders that are only in the cloud, but not below skipped names", async () => {
  const options = { skip: ["build", "*"], skipAnyCase: ["NEAR"], skipEndings: ["app"] };
  expect(await awayFolders(folder(), options)).toEqual(new Set([folder("far")]));
  expect(awayFoldersSync(folder(), options)).toEqual(new Set([folder("far")]));
  expect(await awayFolders("relative")).toBeNull();
});

test("lists the folders on this computer apart from those in the cloud", async () => {
  const here = [".hidden", "[a]*", "build", "near", "Ünï\nx"].map((name) => folder(name));
  const listing = await listFolders([folder(), folder(), "relative"]);
  expect(listing).toEqual({
    here: expect.arrayContaining(here),
    away: [folder("far")],
    refused: [],
  });
  expect(listing.here).toHaveLength(here.length);
  expect(await listFolders([folder("near"), folder("far")], { self: true })).toEqual({
    here: [],
    away: [folder("far")],
    refused: [],
  });
  const few = await listFolders([folder()], { max: 2 });
  expect([few.cut, few.here.length + few.away.length]).toEqual([true, 2]);
  expect(await listFolders([folder()], { deadline: 0 })).toMatchObject({
    here: [],
    timedOut: true,
  });
});

test("a `find` that does not know the flag gives no answer, and the folder is not read", async () => {
  vi.stubEnv("OTTERVALE_TOOLS", folder("none"));
  expect([await awayFolders(folder()), awayFoldersSync(folder())]).toEqual([null, null]);
  expect(await listFolders([folder()])).toMatchObject({ here: [], failed: true });
  await expect(loadAsync(folder())).rejects.toThrow();
});

test("a load opens neither files nor folders that are only in the cloud", async () => {
  writeFileSync(folder("cloud.md"), "");
  truncateSync(folder("cloud.md"), 9000); // a size, but no data on the disk
  const corpus = await loadAsync(folder());
  expect([...corpus.bodies.keys()]).toEqual(["[a]*/a.md", "near/a.md", "Ünï\nx/a.md"]);
  expect(corpus.notLocal).toBe(2);
});

test("names the folders that may not be listed", () => {
  const errors =
    "find: /a: b: Permission denied\nfind: /c: Operation not permitted\nfind: /d: No such file\n";
  expect(refusedIn(errors)).toEqual(["/a: b", "/c"]);
});

test("a system without the flag lists folders plainly, and follows no link", async () => {
  symlinkSync(folder("near"), folder("link"));
  const { here } = await listPlainly([folder("none"), folder()], {
    deadline: Date.now() + 9000,
    max: 99,
  });
  expect(here).toHaveLength(6);
  expect(await listPlainly([folder()], { deadline: Date.now() + 9000, max: 2 })).toMatchObject({
    here: { length: 2 },
    cut: true,
  });
  expect(await listPlainly([folder()], { deadline: 0, max: 2 })).toMatchObject({ timedOut: true });
});
