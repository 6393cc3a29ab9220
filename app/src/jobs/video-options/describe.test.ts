import { expect, test } from "vitest";
import { describeOptions, resolveVideoOptions, textsSaid } from "./index.ts";

const STUDIO = { studio: true };

test("an edit is said as one phrase, without what the plan takes back", () => {
  const options = resolveVideoOptions(
    "a tight vertical edit with bold captions, calm music and three shorts, ready for YouTube",
  );
  expect(describeOptions(options)).toBe(
    "A vertical tight cut with bold highlight captions, punch-ins, loudness for YouTube and calm music, plus three vertical shorts",
  );
  expect(describeOptions(options, { leave: ["music"], closedCaptions: true })).toBe(
    "A vertical tight cut with closed captions, punch-ins and loudness for YouTube, plus three vertical shorts",
  );
  expect(describeOptions(resolveVideoOptions("only captions"))).toBe("Captions");
  expect(describeOptions(resolveVideoOptions("a vertical edit"), { leave: ["shape"] })).toBe(
    "A light clean-up with captions and punch-ins",
  );
  const matched = resolveVideoOptions("make the colours match my other video");
  expect(describeOptions(matched)).toContain("the colour of your other video");
  expect(describeOptions(matched, { leave: ["reference"] })).not.toContain("colour");
  const styled = resolveVideoOptions("neon captions");
  expect(describeOptions(styled)).toContain("neon captions");
  expect(describeOptions(styled, { leave: ["captionLook"] })).not.toContain("neon");
  expect(describeOptions(resolveVideoOptions("German subtitles, no zooms"))).toBe(
    "A light clean-up with captions in German",
  );
});

test("texts on screen are counted by kind", () => {
  const texts = ["overlay", "headline", "overlay"].map((kind) => ({ kind }));
  expect(textsSaid(texts)).toEqual(["a headline", "two texts on screen"]);
});

const planOf = (words: string) =>
  describeOptions(resolveVideoOptions(words, null, STUDIO), {}, STUDIO);

test.each([
  "Add captions to my video",
  "Can you add subtitles to my video?",
  "Add subtitles in German and English to my talk",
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
