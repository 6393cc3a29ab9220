/**
 * NAME     talk-intent.bench: classifying the words of a turn
 * PURPOSE  A verdict must take under 1 ms, and ten times the text at most twelve times the time.
 * SCOPE    npm run bench -- talk-intent
 */
import { bench, describe } from "vitest";
import * as talk from "#main/moxel/routing/talk-intent/index.ts";

describe("one verdict, within 1 ms", () => {
  for (const said of [
    "open Safari",
    "How do I share this chart?",
    "I recorded a podcast this morning, can you tighten it up and take out the long pauses",
    "The printer has been slow all week, and nobody on the second floor seems to know the reason",
    "kya tum mere liye is video ko thoda chhota kar sakte ho",
    "इस वीडियो को कैसे ट्रिम करते हैं, मुझे सिखाओ",
  ]) {
    // Each sentence gets its own benchmark, so one slow phrasing can't hide in an average.
    bench(said, () => void talk.classifyTalkIntent(said));
  }
});

/**
 * Each piece is repeated without a separator, so those that end in a space or a mark keep their
 * word boundaries, while "a" grows into a single word.
 */
const HOSTILE: Record<string, string> = {
  prose: "The committee met on Tuesday, and nobody could say where the report had gone. ",
  "lead words": "so ok please just ",
  "open frames": "can you put all the how do i where is my ",
  "small talk": "hi thanks a lot how are you ",
  "one long word": "a",
  "blanks and marks": " ?.\n",
  equations: "2x + 3 = ",
  "lesson steps": "write the formula of x and ",
  Hinglish: "is video ko mat khol ki ",
  Devanagari: "वीडियो को मत खोलो, ",
};

for (const [name, piece] of Object.entries(HOSTILE)) {
  describe(`every reading of ${name}, within 12 ×`, () => {
    for (const size of [3000, 30_000]) {
      // `repeat` drops the fraction, so a text ends on a whole piece and may fall just short of
      // the size. "so ok please just " has 18 characters and is repeated 166 times for 3000, which
      // gives 2988.
      const text = piece.repeat(size / piece.length);
      // The shorter text is the peer. Linear work takes about 10 times as long on the longer one,
      // but quadratic work about 100 times, far beyond the limit of 12. The sizes count string
      // units, not encoded bytes.
      bench(`${size === 3000 ? "peer: " : ""}${size / 1000} KB`, () => {
        // The readings share one measurement, so the ratio is that of their sum. To find which one
        // grows too fast, time them apart.
        talk.classifyTalkIntent(text);
        talk.isHowTo(text);
        talk.isAppHowTo(text);
        talk.storyAsk(text);
        talk.goesSomewhere(text);
        talk.taskWordsFor(text);
        talk.isConsequentialTask(text);
        talk.isDrawFollowUp(text);
        talk.notesStopWhileRecording(text);
        talk.smallTalkLead(text);
        talk.classifyInterjection(text);
      });
    }
  });
}
