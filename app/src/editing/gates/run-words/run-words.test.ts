/*
 * Feeds spoken turns to runWord and controlShape and checks what each makes of them. The first
 * table pairs a turn with whether an edit is held, and expects a run word or null. The second
 * passes options and expects a shape or null. Many rows differ from a neighbour in a few words or
 * in that one setting, so a changed pattern shows up as a pair that no longer splits.
 */
import { expect, test } from "vitest";
import { controlShape, runWord } from "./index.ts";

/**
 * The answer for a turn where nothing else changes the ask. "start editing" passes false for
 * names, because its form doesn't name the edit.
 */
const clean = (kind: string, names = true) => ({ kind, names, clean: true });

// Null means no form took the turn, while clean: false means one did but other words change the
// ask. In "start the edit, but make it shorter" the second clause is no known remark, so the start
// is found but not clean. The row with 33 times "please" has 36 words, over runWord's limit of 34.
test.each([
  ["alright, sounds good, begin the edit", false, clean("start")],
  ["Begin the edit!", false, clean("start")],
  ["begin the edits", false, null],
  ["start editing", false, clean("start", false)],
  ["start editing my video", false, null],
  ["continue editing my video", false, null],
  ["do the edit", false, null],
  ["do the edit", true, clean("start")],
  ["start the edit again", false, clean("resume")],
  ["stop the video", false, null],
  ["stop the edit, I need to change something", false, clean("stop")],
  ["stop the edit when it reaches the end", true, { kind: "stop", names: true, clean: false }],
  ["end the edit with a fade", true, null],
  ["drop the edit into the folder", true, null],
  ["don't start the edit", true, null],
  ["start the edit, but make it shorter", false, { kind: "start", names: true, clean: false }],
  ["how's my edit going?", false, clean("status")],
  ["how's my edit going with the music", false, null],
  [`start the edit ${"please ".repeat(33)}`, false, null],
  ["Hey Moxel, how's my edit going?", false, clean("status")],

  // About the movie, not about the work.
  ["end the edit, with a fade", true, null],
  ["stop the edit sounding so tinny", true, null],
  ["end the edit sooner", true, null],
  ["scrap the edit music", true, null],
  ["the edit should stop being so slow", true, null],
  // Still a stop.
  ["Stop the edit, I don't like it.", true, clean("stop")],
  ["it's not good enough, stop the edit", true, clean("stop")],
  ["stop the edit before it costs me more", true, clean("stop")],
  ["pause the edit for a minute", true, clean("stop")],
  ["I want to stop the edit", true, clean("stop")],
  ["I don't need the edit anymore", true, clean("stop")],
  ["stop making the video", true, clean("stop")],
  ["stop making the video", false, null],
  ["when will my video be ready?", true, clean("status")],
  ["is my video done yet?", true, clean("status")],
  ["scrap the edit and start a new one", true, clean("stop")],
  ["pause the edit for a second on her face", true, null],
  ["end the edit and close on her smile", true, null],
  // Neither stops nor spends by itself.
  ["stop the edit, no wait, don't", true, { kind: "stop", names: true, clean: false }],
  ["he said, stop the edit", true, { kind: "stop", names: true, clean: false }],
  ["carry on with the edit, wait, stop", true, { kind: "resume", names: true, clean: false }],
  ["resume the edit, what will it cost?", true, { kind: "resume", names: true, clean: false }],
  ["start the edit, in an hour", true, { kind: "start", names: true, clean: false }],
  ["Hey Moxel, if it's free, start the edit", true, null],
  ["carry on with the edit, I'm back online", true, clean("resume")],
])("%j, with an edit held: %s, is the run word %j", (said, live, word) => {
  // Compares by content, as runWord builds a new object for each answer.
  expect(runWord(said, { live })).toEqual(word);
});

// Rows here turn on where reading ends. "hang on, stop" gets past the soft hold to the stop, but
// "go ahead, stop" ends at its first clause. "don't carry on" is a resume taken back, hence
// "hold".
test.each([
  ["hang on, stop", {}, "stop"],
  ["hold on a second", {}, "hold"],
  ["go ahead, stop", {}, "start"],
  ["sounds good, go ahead", {}, "start"],
  ["don't carry on", {}, "hold"],
  ["never stop dreaming", {}, null],
  ["stop the video", {}, null],
  ["stop the video", { video: true }, "stop"],
  ["stop the video right there", { video: true }, null],
  ["stop the job when it's done", {}, "hold"],
  ["stop the video, with a fade", { video: true }, null],
  ["stop, I don't like it", {}, "stop"],
  ["what happens if I stop", {}, null],
  ["carry on with the music louder", {}, null],
])("%j with %j has the shape %s", (said, options, shape) => {
  // Empty options leave video false, so "the job" can name the edit and "the video" can't.
  expect(controlShape(said, options)).toBe(shape);
});
