/*
 * Checks where typed words are sent and what a streamed reply shows. Routing and binding take
 * plain values, with the current time passed as a number, so these cases need no clock. The reply
 * cases feed pieces in order into a fresh hold and collect what its callback receives.
 */
import { expect, test } from "vitest";
import { createTaskTagHold } from "./task-tag-hold.ts";
import { bindTypedWords, routeTyped } from "./typed-words.ts";

test.each([
  ["why is the sky blue?", "ask", "why is the sky blue?"],
  ["@moxel ring the button", "moxel", "ring the button"],
  ["Moxel, what is this?", "moxel", "what is this?"],
  ["Hey Moxel!", "moxel", "Hey Moxel!"],
  ["@moxel !", "moxel", "@moxel !"],
  ["moxels are small", "ask", "moxels are small"],
  ["@moxel do the invoice", "agent", "the invoice"],
  ["@moxel do the invoice?", "moxel", "do the invoice?"],
  ["Hey Moxel, do you like tea", "moxel", "do you like tea"],
  ["@moxel do not send that mail", "moxel", "do not send that mail"],
  ["@agent book the room", "agent", "book the room"],
])("%j goes to %s", (typed, feature, text) => {
  expect(routeTyped(typed)).toEqual({ feature, text });
});

// With `at` at 1000, the age is 10 ms for 1010, 15001 for 16001, which is one over the limit, and
// -1 for 999, which is refused as well.
test.each([
  { said: "typed a moment ago", now: 1_010, binds: true },
  { said: "typed too long ago", now: 16_001, binds: false },
  { said: "typed later", now: 999, binds: false },
  { said: "other words", now: 1_010, words: "send it!", binds: false },
  { said: "another lane", now: 1_010, feature: "ask", binds: false },
])("words are the user's own: $said is $binds", ({ now, words = "send it", feature, binds }) => {
  const record = { raw: "@moxel send it", at: 1_000 };
  expect(bindTypedWords(record, feature ?? "moxel", words, now)).toBe(binds ? words : "");
});

test.each([
  { said: "no bracket waits", pieces: ["Hel", "lo."], shown: ["Hel", "lo."] },
  { said: "a tag in two pieces", pieces: ["On it. [TA", "SK:book a room]"], shown: ["On it. "] },
  { said: "a wrapped tag", pieces: ["On it.\n**[TASK:book]", "**"], shown: ["On it.\n"] },
  {
    said: "brackets that are words",
    pieces: ["See [Task 1] and", " go"],
    shown: ["See ", "[Task 1]", " and", " go"],
  },
  {
    said: "a tag that did not close the reply",
    pieces: ["[TASK:x] One.\n\nTwo.\n\n", "Three."],
    shown: [" One.\n\nTwo.\n\n", "Three."],
  },
  { said: "marks at the end", pieces: ["It is **blue", "**"], shown: ["It is ", "**blue", "**"] },
])("visible text of a streamed reply: $said", ({ pieces, shown }) => {
  const seen: string[] = [];
  const hold = createTaskTagHold((text) => seen.push(text));
  for (const piece of pieces) hold.push(piece);
  hold.end();
  // Joined before comparing, so the cuts inside `shown` are not checked, only the whole text.
  expect(seen.join("")).toBe(shown.join(""));
  expect(seen).not.toContain("");
});

test("words after a tag that its line never closed are shown while the reply streams", () => {
  const seen: string[] = [];
  const hold = createTaskTagHold((text) => seen.push(text));
  // `end` is not called here, so `push` alone must let these words out.
  hold.push("Write [task\nand then");
  expect(seen.join("")).toBe("Write [task\nand then");
});
