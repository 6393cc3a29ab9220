import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { resolveImport, toProjectPath } from "./build/paths.mjs";

const ROOT = join(import.meta.dirname, "..");
/** The build, Electron or a page loads these by name. */
const LOADED =
  /^app\/(src\/main\/index|src\/main-impl\/wire-[\w-]+|bridge\/[\w-]+\/index|.+\/boot|.+-work(er|let))\.ts$/;
const IMPORTED = /(?:\bfrom|\bimport|\bimport\(|new URL\()\s*"([.#][^"]+\.ts)"/g;

const files = ["app", "dev"]
  .flatMap((folder) =>
    readdirSync(join(ROOT, folder), { recursive: true, encoding: "utf8" }).map((name) =>
      toProjectPath(ROOT, join(ROOT, folder, name)),
    ),
  )
  .filter((file) => /(?<!\.(?:test|bench|d))\.ts$/.test(file));
const sources = new Map(files.map((file) => [file, readFileSync(join(ROOT, file), "utf8")]));

test("a module that nothing imports says that it has no caller yet, and no other one does", () => {
  const imported = new Set(
    [...sources].flatMap(([file, text]) =>
      Array.from(text.matchAll(IMPORTED), ([, specifier = ""]) => resolveImport(specifier, file)),
    ),
  );
  const uncalled = files.filter(
    (file) => file.startsWith("app/") && !imported.has(file) && !LOADED.test(file),
  );
  const saysSo = files.filter((file) =>
    /^ \* NOTES {4}No caller yet\./m.test(sources.get(file) ?? ""),
  );
  expect(saysSo).toEqual(uncalled);
});
