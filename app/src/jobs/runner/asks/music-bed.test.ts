/*
 * Runs bedLoops over three loops whose tags differ, to check which of them a mood selects.
 */
import { expect, test } from "vitest";
import { bedLoops, type LoopEntry } from "./music-bed.ts";

/** With the tags that Apple's loops carry. */
const loop = (name: string, ...descriptors: string[]): LoopEntry => ({
  file: `/Library/Audio/Apple Loops/${name}.caf`,
  kind: "loop",
  duration_s: 8,
  tempo: 100,
  key: null,
  descriptors,
});
const LOOPS = [
  loop("Club Beat", "electric", "grooving", "intense", "dark"),
  loop("Quiet Piano", "acoustic", "melodic", "relaxed"),
  loop("Beach Guitar", "acoustic", "melodic", "cheerful"),
];

// "peaceful" maps to the tag "relaxed", which only Quiet Piano carries. Had no tag matched,
// bedLoops would fall back to all three files and the comparison would fail.
test.each([
  ["relaxed", "Quiet Piano"],
  ["calm", "Quiet Piano"],
  ["peaceful", "Quiet Piano"],
  ["happy", "Beach Guitar"],
  ["energetic", "Club Beat"],
])("%s music is made of loops that sound so", async (mood, name) => {
  const bed = await bedLoops(async () => LOOPS, mood);
  expect(bed?.map(({ file }) => file)).toEqual([`/Library/Audio/Apple Loops/${name}.caf`]);
});
