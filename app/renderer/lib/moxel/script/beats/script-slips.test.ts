import { expect, test } from "vitest";
import { extractBeats, stripForStream } from "./index.ts";

test.each([
  { slip: "its lines are a list", lines: ["```moxel", "- [NARRATE:A.]", "- [TEXT:1,2:x]", "```"] },
  {
    slip: "it begins on the fence's line",
    lines: ["```moxel [NARRATE:A.]", "[TEXT:1,2:x]", "```"],
  },
  {
    slip: "its points stand in brackets",
    lines: ["```moxel", "[NARRATE:A.]", "[TEXT:(1,2):x]", "```"],
  },
  { slip: "its fence has no name", lines: ["```", "[NARRATE:A.]", "[TEXT:1,2:x]", "```"] },
])("a drawing is read although $slip, and the words after it stay", ({ lines }) => {
  const reply = ["Hi.", ...lines, "Done."].join("\n");
  expect(extractBeats(reply).beats).toMatchObject([
    { kind: "narrate", text: "A." },
    { kind: "text", x: 1, y: 2, text: "x" },
  ]);
  expect(stripForStream(reply, { finished: true })).toBe("Hi.\n\nDone.");
});
