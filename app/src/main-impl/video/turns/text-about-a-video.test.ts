import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, standInEditing } from "#dev/test-kit/routing-rig.ts";

const WORD = "com.microsoft.Word";
const VS_CODE = "com.microsoft.VSCode";

test.each([
  ["Shorten my video script", WORD],
  ["Cut the second paragraph of my video script", WORD],
  ["Tighten the ending of my film essay", WORD],
  ["Remove the part where I talk about my video", "com.apple.mail"],
  ["Shorten my film notes", "com.apple.Notes"],
  ["Make the edit button bigger", VS_CODE],
  ["Add a title to the edit page", VS_CODE],
])("“%s”, said over %s, changes no finished edit", async (words, app) => {
  const editing = standInEditing({ editorTarget: () => ({ runId: "r1", recent: false }) });
  const clock = createTestClock();
  const rig = createRoutingRig({ clock, neighbours: { editing }, front: { app }, check: "DO" });
  await rig.hear(words);
  expect(editing.calls).toEqual([]);
});
