/*
 * Runs spoken phrases through storyParamsFromWords and compares the whole result, so a row fails
 * on a missing field as well as on a surplus one.
 */
import { expect, test } from "vitest";
import { storyParamsFromWords } from "./index.ts";

// "2.0 minimal" checks that a unit must be a whole word: the "min" in "minimal" sets no length.
test.each([
  ["two and a half minutes, vertical and widescreen", { target_s: 150, aspect: "both" }],
  ["a 2.5 minute film", { target_s: 150 }],
  ["a film of 1.25 minutes", { target_s: 75 }],
  ["A Film of .75 Minutes", { target_s: 45 }],
  ["a 2.0 minimal film", {}],
  ["two minutes and 30 seconds", { target_s: 150 }],
  ["half a minute", { target_s: 30 }],
  ["a 90-second film, vertical", { target_s: 90, aspect: "9:16" }],
  ["vertical, and widescreen too", { aspect: "both" }],
  ["match everything to the Sony and use my own song", { hero_words: "sony", song: true }],
  ["an hour of film, no music", { no_music: true }],
  ["leave the music out", { no_music: true }],
  ["widescreen, not vertical", { aspect: "16:9" }],
])("%j set a story film", (said, params) => {
  expect(storyParamsFromWords(said)).toEqual(params);
});
