/*
 * Checks that forWindow swaps media paths for addresses and drops other paths, but keeps viewers'
 * text that merely looks like one.
 */
import { expect, test } from "vitest";
import { forWindow } from "./window-spec.ts";

test("the page gets every text that the movie shows, and no path", () => {
  const spec = {
    media: [{ id: "talk", kind: "video", file: "/Users/ana/talk.mov" }],
    captions: { cues: [{ text: "/etc is a folder", words: [{ text: "/etc" }] }], look: {} },
    titles: [{ text: "~/ home", sub: "c:\\ too", style: { font: "/Library/Fonts/Ana.ttf" } }],
    chapters: [{ start: 0, name: "/ 1" }],
    grade: { lut: "/Users/ana/night.cube", amount: 1 },
  };
  // Font and lut go because their keys aren't among the kept ones, while text, sub and name stay.
  // The empty output is there because forWindow builds one even when none was given.
  expect(forWindow(spec, new Map([["talk", "ot-media://m/1"]]))).toEqual({
    media: [{ id: "talk", kind: "video", url: "ot-media://m/1" }],
    captions: { cues: [{ text: "/etc is a folder", words: [{ text: "/etc" }] }], look: {} },
    titles: [{ text: "~/ home", sub: "c:\\ too", style: {} }],
    chapters: [{ start: 0, name: "/ 1" }],
    grade: { amount: 1 },
    output: {},
  });
});
