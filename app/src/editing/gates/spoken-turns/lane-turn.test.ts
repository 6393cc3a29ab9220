/*
 * Checks the routing of spoken turns in two tables. The first spreads a row's facts beside the
 * transcript into laneTurn and compares only the kind that comes back, so a row shows which facts
 * must hold before the words count. The second calls isChangeRequest with its default options, so
 * a remark has to pass as a wish without help from context.
 */
import { expect, test } from "vitest";
import { isChangeRequest, laneTurn } from "./lane-turn.ts";

/**
 * The kind is not "storyboard", so rows with this question do not get the wider film answers such
 * as "drop" and "remove".
 */
const pending = { kind: "start", runId: "edit-1" };

// The same words appear with different facts on purpose: "stop" needs a whole, positive live
// count, so 2.5 gives "none". "Allow once" gives "none" because the waiting prompt takes it, and
// "Moxel!" does so because nothing is left once the name is removed, even though an answer was
// passed in.
test.each([
  ["stop", {}, "none"],
  ["stop", { live: 1 }, "stop"],
  ["stop", { live: 2.5, delivered: true }, "none"],
  ["open my last edit", { editor: true }, "show"],
  ["open my last edit", {}, "none"],
  ["Open my edit in the studio again, please", { editor: true }, "show"],
  ["Open it in the Edit Studio", { editor: true }, "show"],
  ["Open the editor", { editor: true }, "show"],
  ["Open the text editor", { editor: true }, "none"],
  ["yes", { pending, answer: "yes" }, "answer"],
  [
    "yes",
    { pending, answer: "yes", answerNamed: "yes", promptWaiting: true, promptAnswer: "approve" },
    "which",
  ],
  [
    "allow once",
    { pending, promptWaiting: true, promptAnswer: "approve", cardWords: true },
    "none",
  ],
  ["stop it please", { pending, live: 1 }, "stop"],
  ["how's it going?", { live: 1 }, "none"],
  ["how's it going?", { live: 1, started: true }, "status"],
  ["carry on", { interrupted: true }, "resume"],
  ["play the movie", { delivered: true, movie: true }, "open-movie"],
  ["make it shorter", { board: true }, "board"],
  ["Remove the last paragraph", { board: true }, "none"],
  ["Take out the clip with the message", { board: true }, "board"],
  ["tighten the ending", { delivered: true, promptWaiting: true }, "revise"],
  ["Moxel!", { pending, answer: "yes" }, "none"],
])("%j with %j is %s", (transcript, facts, kind) => {
  expect(laneTurn({ transcript, ...facts }).kind).toBe(kind);
});

// Many rows come in pairs that differ only in what they speak of: "bigger captions" against
// "faster internet", or "turn the lights off in the last scene" against "turn off the kitchen
// lights".
test.each([
  ["tighten the ending", true],
  ["tighten it", false],
  ["make a 60-second version", true],
  ["I'd like a shorter version", true],
  ["could you make the music a bit quieter", true],
  ["can you take the captions off", true],
  ["get rid of the captions", true],
  ["translate the captions to Spanish", true],
  ["translate good morning into French", false],
  ["less music please", true],
  ["more details please", false],
  ["bigger captions", true],
  ["faster internet", false],
  ["take it off", false],
  ["take the day off", false],
  ["turn off the kitchen lights", false],
  ["add milk to my shopping list", false],
  ["take the weekend off", false],
  ["put the meeting in my calendar", false],
  ["zoom in on my calendar", true],
  ["turn the lights off in the last scene", true],
  ["how do I tighten the ending", false],
  ["thanks", false],
  ["the intro's way too long", true],
  ["there are too many zooms in it", true],
  ["I don't like the font", true],
  ["louder please", true],
  ["I need it under a minute", true],
  ["you cut off my last word", true],
  ["the captions cover my face", true],
  ["my voice is gone", false],
  ["I can't hear the doorbell", false],
  ["my laptop is getting slower", false],
  ["the ending is great", false],
  ["it's too late now", false],
  ["the start of the meeting is at three", false],
  ["I need a minute", false],
  ["I can't hear you", false],
  ["change my password", false],
])("%j asks for a change: %s", (said, asks) => {
  expect(isChangeRequest(said)).toBe(asks);
});
