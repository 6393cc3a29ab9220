import { expect, test } from "vitest";
import { jobEditor } from "./index.ts";

test.each([
  ["edit it for Premiere", null, undefined, { editor: "premiere" }],
  ["edit it", "com.blackmagic-design.DaVinciResolve", undefined, { editor: "resolve" }],
  ["edit it", "com.apple.Safari", undefined, { editor: "finalcut" }],
  [
    "edit it in Premiere",
    null,
    ["finalcut"] as const,
    { editor: "finalcut", unsupported: { ask: "a Premiere Pro project" } },
  ],
])("%j is written for the editor that is named, or in front", (words, front, editors, answer) => {
  expect(jobEditor(front, words, editors)).toMatchObject(answer);
});

test.each(["edit my video for the premiere on Friday", "edit my talk on how to resolve conflicts"])(
  "“%s” names no editor",
  (words) => {
    expect(jobEditor(null, words).editor).toBe("finalcut");
  },
);
