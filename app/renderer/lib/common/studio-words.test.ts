import { expect, test } from "vitest";
import { studioStep } from "./studio-words.ts";

test.each([
  ["Undo that, please.", "undo"],
  ["can you redo the last change?", "redo"],
  ["Go back to the version before.", "undo"],
  ["Could we bring back the old version?", "undo"],
  ["go back to the beginning", null],
  ["go back to version 1", null],
  ["bring back the last pause", null],
  ["undo the zoom at the end", null],
  ["Export it.", "export"],
  ["Can you export the movie now, please?", "export"],
  ["export it without the captions", null],
  ["export the subtitles", null],
  ["ok then, could you save it as an mp4 on my desktop", "export"],
  ["save the last clip", null],
  ["go to the next cut", "next"],
  ["close the studio", "close"],
  ["close the gap after the first clip", null],
  ["ok, play it", "play"],
  ["let me see the whole film", "play"],
  ["can you play it from the start?", "replay"],
  ["play it again", "replay"],
  ["play some music", null],
  ["play the song under the speech", null],
  ["stop playing", "pause"],
  ["cut the pause", null],
  ["put this edit into my project", "final-cut"],
  ["okay, export it to Final Cut now", "final-cut"],
  ["put a title into my project", null],
])("%j is %s", (words, step) => {
  expect(studioStep(words)).toBe(step);
});
