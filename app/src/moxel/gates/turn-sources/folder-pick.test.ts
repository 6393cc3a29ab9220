import { expect, test } from "vitest";
import { type FolderCandidate, pickFolder, yearsSaid } from "./folder-pick.ts";

test.each([
  ["tax twenty twenty six", "tax 2026"],
  ["nineteen ninety nine or nineteen ninety", "1999 or 1990"],
  ["twenty five and three and twelve", "25 and three and twelve"],
])("reads %j as %j", (said, expected) => {
  expect(yearsSaid(said)).toBe(expected);
});

const at = (path: string, mtimeMs = 0): FolderCandidate => ({
  name: path.split(/[\\/]/).at(-1) ?? "",
  where: path.includes("Desktop") ? "desktop" : "documents",
  path,
  mtimeMs,
});
const TAX = [at("/u/Desktop/Tax 2025", 9), at("/u/Documents/Tax 2026", 5)];
const TWINS = [at("C:\\Documents\\Acme Ltd\\Contracts"), at("C:\\Documents\\Old\\Contracts")];
const Q3 = [at("/u/Documents/Q3"), at("/u/Documents/Q3 old")];

test.each([
  ["the second one", TAX, 1],
  ["the second one, I'm fairly sure that's the newer set", TAX, 1],
  ["the first one and then email it to Sam", TAX, null],
  ["number one, please", TAX, 0],
  ["the last one you mentioned", TAX, 1],
  ["the third one", TAX, null],
  ["the newer one", TAX, 0],
  ["the oldest one please", TAX, 1],
  ["the newer one", TWINS, 0],
  ["this year's one", TAX, 1],
  ["last year’s one", TAX, 0],
  ["the later year", [...TAX, ...Q3], null],
  ["twenty twenty six", TAX, 1],
  ["not the Desktop one, the Documents one", TAX, 1],
  ["Acme's", TWINS, 0],
  ["the one in Old", TWINS, 1],
  ["Contracts", TWINS, null],
  ["call Acme", TWINS, null],
  ["Acme never paid us", TWINS, null],
  ["Q3 old", Q3, 1],
  ["Q3", Q3, 0],
])("%j picks %#", (words, candidates, index) => {
  expect(pickFolder(candidates, words)).toBe(index === null ? null : candidates[index]);
});
