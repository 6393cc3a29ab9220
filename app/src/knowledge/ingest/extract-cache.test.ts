import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { docxFile } from "#dev/test-kit/office-files.ts";
import { loadAsync } from "../corpus/index.ts";

const folder = testFolder();
const filesIn = (path: string): string[] =>
  readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));

test("reading the user's documents writes nothing among them, which a cloud drive would upload", async () => {
  writeFileSync(folder("Plan.md"), "The harbour opens in May.");
  await loadAsync(folder());
  expect(filesIn(folder())).toEqual([folder("Plan.md")]);
});

test("nothing of a deleted document stays behind, neither in the folder nor in the cache", async () => {
  const docs = folder("docs");
  mkdirSync(docs);
  writeFileSync(join(docs, "Letter.docx"), docxFile("The lawyer advises zorbliquat."));
  writeFileSync(join(docs, "Plan.docx"), docxFile("The harbour opens in May."));
  const load = () => loadAsync(docs, { cacheDir: folder("cache") });
  const filesWith = (word: string) =>
    filesIn(folder()).filter((file) => readFileSync(file).includes(word));
  await load();
  expect(filesWith("zorbliquat")).toHaveLength(2); // its text, and the index
  rmSync(join(docs, "Letter.docx"));
  await load();
  expect([filesWith("zorbliquat").length, filesWith("harbour").length]).toEqual([0, 2]);

  // A drive that is not connected now keeps what was read from it.
  renameSync(docs, folder("away"));
  await load();
  expect(filesWith("harbour")).toHaveLength(2);
});

test("what earlier versions wrote there is removed, but nobody else's files, and never through a link", async () => {
  const hash = "a1".repeat(32);
  const old = [`index-5-${hash}.ndjson`, `index-5-${hash}.ndjson.7.8.tmp`, `extracted/${hash}.txt`];
  const writeOld = (at: string) => {
    mkdirSync(join(at, "extracted"), { recursive: true });
    for (const name of old) writeFileSync(join(at, name), "");
  };
  const docs = folder("docs");
  writeOld(join(docs, ".app-cache"));
  await loadAsync(docs);
  expect(readdirSync(docs)).toEqual([]);

  writeOld(join(docs, ".app-cache"));
  writeFileSync(join(docs, ".app-cache", "mine.txt"), "");
  await loadAsync(docs);
  expect(filesIn(docs)).toEqual([join(docs, ".app-cache", "mine.txt")]);

  rmSync(join(docs, ".app-cache"), { recursive: true });
  writeOld(folder("elsewhere"));
  symlinkSync(folder("elsewhere"), join(docs, ".app-cache"));
  await loadAsync(docs);
  expect(old.every((name) => existsSync(folder("elsewhere", name)))).toBe(true);
});

test("a cache folder that holds other files, too, loses none of them", async () => {
  writeFileSync(folder("Letter.docx"), docxFile("The harbour opens in May."));
  const own = ["index-cards.md", join("extracted", "teeth.txt")].map((name) =>
    folder("cache", name),
  );
  mkdirSync(folder("cache", "extracted"), { recursive: true });
  for (const file of own) writeFileSync(file, "Mine");
  await loadAsync(folder(), { cacheDir: folder("cache") });
  expect(own.filter((file) => !existsSync(file))).toEqual([]);
});
