import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { docxFile } from "#dev/test-kit/office-files.ts";
import { FOLDER_LIMITS } from "../folder-read/index.ts";
import { load, loadAsync } from "./index.ts";

const folder = testFolder();

/** One letter a year, as people file them: the newest folder comes last. */
function fileLetters(ending: string, contentOf: (text: string) => string | Uint8Array): void {
  for (let year = 2015; year <= 2026; year++) {
    const path = folder(String(year), `Letter${ending}`);
    mkdirSync(dirname(path));
    writeFileSync(path, contentOf(`The rent of ${year} is ${year - 1000} euros. `.repeat(20)));
    utimesSync(path, new Date(year, 0), new Date(year, 0));
  }
}

test.each([
  { what: "too many documents", ending: ".md", limits: { files: 6 } },
  { what: "too much text", ending: ".md", limits: { textBytes: 4_000 } },
  { what: "too much text in Word files", ending: ".docx", limits: { textBytes: 4_000 } },
])("of a folder with $what, this year's are known", async ({ ending, limits }) => {
  fileLetters(ending, ending === ".md" ? (text) => text : docxFile);
  const corpus = await loadAsync(folder(), { limits: { ...FOLDER_LIMITS, ...limits } });
  expect(corpus.overLimit).toBe(true);
  expect([...corpus.bodies.keys()]).toContain(`2026/Letter${ending}`);
});

test("notes that fill the limit don't keep a newer Word file out", async () => {
  fileLetters(".md", (text) => text);
  writeFileSync(folder("Lease.docx"), docxFile("The lease ends on 31 May."));
  const limits = { ...FOLDER_LIMITS, textBytes: 4_000 };
  const { bodies } = await loadAsync(folder(), { limits });
  expect([...bodies.keys()]).toContain("Lease.docx");
  expect([...load(folder(), { limits }).bodies.keys()]).toEqual([...bodies.keys()]);
});
