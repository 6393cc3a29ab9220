/*
 * Pins down how a whole spoken turn is read: as an answer to a question, as a command, or as a
 * wish to have one's style learned. Tables pair a raw transcript with the expected result, and a
 * loop over `NAMED_PHRASES` covers the stricter reading that wants the edit named. Many rows
 * expect null or false, because a turn that could mean something else must start nothing. The
 * functions keep no state between calls, so the order of rows doesn't matter.
 */
import { describe, expect, test } from "vitest";
import { styleAsk } from "../style-ask.ts";
import { NAMED_PHRASES } from "./answer-words.ts";
import { spokenAnswer, spokenCommand } from "./index.ts";

describe("a turn", () => {
  // The same words can differ by kind. "okay" opens an edit but doesn't start one, since `start`
  // is in `NO_FILLER`, and "open it" is a yes to `open` alone of the two kinds tried. Transcripts
  // keep their punctuation because it counts: "Add it?" answers nothing, though "add it" is among
  // the yes phrases of `add`. "No, that's too expensive." is caught by the price pattern before
  // the general reading. A row without a kind gives null even for a clear yes.
  test.each([
    ["Yes, go ahead.", "budget", "yes"],
    ["Yes, go ahead, please, thanks.", "budget", "yes"],
    ["Moxel, do it", "start", "yes"],
    ["okay", "open", "yes"],
    ["okay", "start", null],
    ["okay, perfect", "start", null],
    ["okay, do it", "start", "yes"],
    ["okay okay", "price", null],
    ["Yes, let's do it.", "start", "yes"],
    ["No, not now.", "budget", "no"],
    ["Okay, never mind.", "start", "no"],
    ["Don't start it.", "start", "no"],
    ["no, don't start the edit", "start", "no"],
    ["yes but make it shorter", "start", null],
    ["open it", "open", "yes"],
    ["open it", "start", null],
    ["show me", "start", null],
    ["no, make it vertical", "start", null],
    ["non, plus court", "start", null],
    ["Add it.", "import", "yes"],
    ["Yes please, start it now.", "start", "yes"],
    ["Um, yes, thank you.", "start", "yes"],
    ["Yes, that's good.", "start", null],
    ["okay great", "start", null],
    ["No, that's too expensive.", "start", "no"],
    ["Don't start it now.", "start", "no"],
    ["Yeah, that's a fair price, go for it.", "price", "yes"],
    ["That's way too expensive for me.", "price", "no"],
    ["Okay, that looks nice.", "start", null],
    ["No captions please.", "start", null],
    ["Oh yeah?", "price", null],
    ["Okay, so", "budget", null],
    ["Ja, Moment", "price", null],
    ["Ha!", "price", null],
    ["Alright.", "price", null],
    ["Va bene.", "price", null],
    ["Va bene, vai", "price", "yes"],
    ["Okay.", "budget", null],
    ["accha", "budget", null],
    ["Yes?", "budget", null],
    ["That'll do", "budget", null],
    ["Yeah, fine, thanks", "price", null],
    ["Yeah, fine", "price", "yes"],
    ["Yes, perfect", "start", "yes"],
    ["Yes, perfect मौसम", "start", null],
    ["Yes、でも明日", "price", null],
    ["Yes, perfect, thank you", "start", null],
    ["Of course that's right", "price", null],
    ["I'm afraid not", "price", "no"],
    ["Yes, go on", "carry-on", "yes"],
    ["Yes, go on", "budget", "yes"], // as its button reads
    ["Natürlich", "price", "yes"],
    ["Yes, you can go now", "price", null],
    ["You can make it", "price", null],
    ["Come on, start", "price", null],
    ["Please start", "price", null],
    ["Ha", "price", null],
    ["Ha, sure", "price", null],
    ["Add it?", "add", null],
    ["accha", "add", null],

    ["haan", "start", "yes"],
    ["haa ji", "start", "yes"],
    ["हाँ", "start", "yes"],
    ["हाँ, कर दो।", "start", "yes"],
    ["नहीं", "start", "no"],
    ["theek hai", "start", null],
    ["theek hai", "open", "yes"],
    ["haan go ahead", "start", "yes"],
    ["nahi, abhi nahi", "start", "no"],
    ["हाँ मौसम", "start", null],
    ["ha ha", "start", null],
    ["please don't", "start", "no"],
    ["absolutely not", "start", "no"],
    ["abhi shuru mat karo", "start", "no"],
    ["मत कीजिए", "start", "no"],
    ["रहने दीजिए", "start", "no"],
    ["शुरू कीजिए", "start", "yes"],
    ["खोल दीजिए", "open", "yes"],
    ["kholna mat", "open", "no"],
    ["mat ruko", "start", null],
    ["हाँ", undefined, null],

    ["", "start", null],
    ["…!", "start", null],
  ])("%j answers a question of kind %s with %s", (said, kind, answer) => {
    expect(spokenAnswer(said, kind)).toBe(answer);
  });

  test("must name the edit while another question may be meant", () => {
    // Runs over the table itself, so a phrase added there is tested with an English and a Hindi
    // yes without a new row here.
    for (const [kind, phrases] of Object.entries(NAMED_PHRASES)) {
      for (const phrase of phrases.split("|")) {
        expect(spokenAnswer(`Yes, ${phrase}`, kind, { named: true })).toBe("yes");
        expect(spokenAnswer(`haan, ${phrase}`, kind, { named: true })).toBe("yes");
      }
      // A bare yes holds none of the kind's phrases, so it stops at the `named` check, before its
      // meaning is looked at.
      expect(spokenAnswer("yes", kind, { named: true })).toBeNull();
      expect(spokenAnswer("haan", kind, { named: true })).toBeNull();
    }
  });

  // The last row begins like a command but goes on, and the patterns must cover the whole turn.
  // Taking it for "stop" would end an edit over a remark about where to cut.
  test.each([
    ["stop the edit", "stop"],
    ["How is my edit going?", "status"],
    ["go on with the edit", "go-on"],
    ["open the edit please", "open"],
    ["Start the edit!", "start"],
    ["stop the edit at two minutes", null],
  ])("%j is the command %s", (said, command) => {
    expect(spokenCommand(said)).toBe(command);
  });
});

// Several rows sit on the limits of `styleAsk`. Openings come off in three passes, one per pass:
// three times "please" leaves "learn my style", while a fourth stays in front and fails the
// pattern. Closings get two passes, so a third "thanks" fails as well. The row with 25 times "own"
// fits the pattern but has 28 words, and the limit of 24 refuses it. "from my past" fails because
// no word such as "projects" follows.
test.each([
  ["Hey Moxel, can you learn my style from my past projects, please?", true],
  ["learn how I edit", true],
  ["pick up my editing style from the final cut projects and videos", true],
  ["please please please learn my style", true],
  ["please please please please learn my style", false],
  ["learn my style thanks thanks thanks", false],
  ["how do I learn my style", false],
  ["edit this in my style", false],
  ["learn my style and then edit this video", false],
  ["learn my style from my past", false],
  [`learn my ${"own ".repeat(25)}style`, false],
])("%j asks to learn the style: %s", (said, asks) => {
  expect(styleAsk(said)).toBe(asks);
});
