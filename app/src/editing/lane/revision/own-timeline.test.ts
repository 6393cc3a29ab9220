import { expect, test } from "vitest";
import { isOtherTimeline } from "./own-timeline.ts";

const PROJECT = "Tom & Ada (Ottervale r1)";
const asset = (name: string) => `<asset src="file:///Volumes/A/${encodeURIComponent(name)}"/>`;

test.each([
  ["its own name", '<project name="Tom &amp; Ada (Ottervale r1)">', false],
  ["a new name", `<project name="For Ada">${asset("Café 1.mov")}`, false],
  ["another recording", `<project name="Wedding">${asset("C0012.mov")}`, true],
])("an exported timeline with %s", (_, text, isOther) => {
  const run = { file: "/Users/ada/Cafe\u0301 1.mov" };
  expect(isOtherTimeline(run, PROJECT, text)).toBe(isOther);
  expect(isOtherTimeline({ ...run, mode: "story" }, PROJECT, text)).toBe(false);
});
