import { expect, test } from "vitest";
import { LESSON_REPLY } from "#dev/fixtures/lesson-reply.ts";
import { firstDslIndicator, stripForStream } from "./index.ts";

const PROSE =
  "The squares on the two short sides fill the one on the long side.\n\nTry it with your own numbers.";

test("a streaming lesson shows its prose and never a piece of a tag", () => {
  let shown = "";
  for (let end = 1; end <= LESSON_REPLY.length; end++) {
    shown = stripForStream(LESSON_REPLY.slice(0, end));
    expect(PROSE.startsWith(shown.trimEnd()), `after ${end}: ${shown}`).toBe(true);
  }
  expect(shown).toBe(PROSE);
});

test("a second drawing is hidden like the first", () => {
  const draw = (...lines: string[]) => ["```moxel", ...lines, "```"].join("\n");
  const reply = [
    "First the triangle.",
    draw("[SHAPE:polygon:0,0;100,0;0,100]", "[NARRATE:This is the triangle.]"),
    "Now its square.",
    draw("[TEXT:10,10:c²]", "[NARRATE:This is the square.]"),
    "Done.",
  ].join("\n");
  for (let end = 1; end <= reply.length; end++)
    expect(stripForStream(reply.slice(0, end))).not.toMatch(/[[`]/);
  expect(stripForStream(reply, { finished: true })).toBe(
    "First the triangle.\n\nNow its square.\n\nDone.",
  );
});

test.each([
  {
    said: "a closing task and point come off together",
    text: "Done.\n[TASK:book it] [POINT:none]",
    shown: "Done.",
  },
  { said: "a target tag on its way is hidden", text: "Press it. [TAR", shown: "Press it." },
  {
    said: "brackets of prose stay",
    text: "See [1], `a[0]` and\n[Save]",
    shown: "See [1], `a[0]` and\n[Save]",
  },
  { said: "a line that can be no tag stays", text: "Keys:\n[Q", shown: "Keys:\n[Q" },
  {
    said: "loose beat lines hide what follows",
    text: "Look.\n[SHAPE:line:1,2;3,4]\nand",
    shown: "Look.",
  },
  {
    said: "code after the script keeps its closing fence",
    text: "```moxel\n[STEP]\n```\n```sh\nls\n```",
    shown: "```sh\nls\n```",
  },
  { said: "nothing is nothing", text: undefined, shown: "" },
])("$said", ({ text, shown }) => {
  expect(stripForStream(text)).toBe(shown);
});

test("a finished answer keeps a heading that only names Moxel, and the end of its code", () => {
  const answer = "Yes.\n## Moxel can help\nHold the keys and ask.";
  expect(stripForStream(answer)).toBe("Yes.");
  expect(stripForStream(answer, { finished: true })).toBe(answer);
  const code = "Type this:\n```sh\nls\n```";
  expect(stripForStream(code, { finished: true })).toBe(code);
  expect(stripForStream("Yes.\n```moxel\n[NARRATE:cut o", { finished: true })).toBe("Yes.");
});

test("the script begins at its first line's first character", () => {
  expect(firstDslIndicator("Look.\n  [SHAPE:line:1,2;3,4]\n```moxel")).toBe(6);
  expect(firstDslIndicator("Nowhere. [POINT:none]\n[COPY:1,2;3,4]")).toBe(-1);
});
