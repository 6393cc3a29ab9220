import { expect, test } from "vitest";
import { describeOptions, resolveVideoOptions } from "./index.ts";

const STUDIO = { studio: true };
const planOf = (words: string) =>
  describeOptions(resolveVideoOptions(words, null, STUDIO), {}, STUDIO);

test.each([
  "Add captions to my video",
  "Can you add subtitles to my video?",
  "Put German subtitles on my talk",
  "Subtitle my video",
  "Add captions to the video on my desktop",
  "Add captions to my video and export it as an mp4",
  "Caption my reel please, so people can watch it on mute",
  "I need captions for my interview",
])("%j cuts nothing, and zooms in nowhere", (words) => {
  expect(planOf(words)).not.toMatch(/clean-up|cut|punch|zoom/);
});

test.each([
  ["Edit my video with captions", /clean-up with captions/],
  ["Cut the pauses and add subtitles to my video", /cut with captions/],
  ["Add captions to my video and make it vertical", /vertical light clean-up with captions/],
  ["Add captions and music to my video", /clean-up with captions, .*music/],
  ["Remove the captions from my video", /clean-up with punch-ins/],
])("%j is an edit", (words, plan) => {
  expect(planOf(words)).toMatch(plan);
});
