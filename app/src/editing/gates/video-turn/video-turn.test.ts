import { describe, expect, test } from "vitest";
import { otherRecording } from "#main/shared/video-request/new-edit.ts";
import { isNewEditAsk, keptEditChange } from "./index.ts";

test.each([
  ["edit yesterday's footage", true],
  ["now do the next one", true],
  ["make the next clip shorter", false],
  ["swap this clip for the next one", false],
  ["add a clip from another video", false],
  ["open the other recording", false],
  ["make my other video shorter", true],
  ["make the colours match my other video", false],
  ["can you open the other recording", false],
])("%j names another recording: %s", (said, other) => {
  expect(otherRecording(said)).toBe(other);
});

describe("while an edit is kept in the Studio", () => {
  test("a new edit is asked for by name, or by another recording", () => {
    expect(isNewEditAsk("edit my video")).toBe(true);
    expect(isNewEditAsk("make a film from my holiday clips")).toBe(true);
    expect(isNewEditAsk("make another video from the same clips")).toBe(true);
    expect(isNewEditAsk("make a short video of the interview")).toBe(false);
    expect(isNewEditAsk("edit this video down to a minute", { studioFront: true })).toBe(false);
    expect(isNewEditAsk("edit yesterday's footage")).toBe(false);
    expect(isNewEditAsk("edit yesterday's footage", { studioFront: true })).toBe(true);
  });

  test.each([
    ["make my video shorter", { edit: true, quietFront: false, recent: false }, true],
    ["make it shorter", { edit: true, quietFront: true, recent: true }, true],
    ["make it shorter", { edit: true, quietFront: false, recent: true }, false],
    ["edit my video", { edit: true, quietFront: true, recent: true }, false],
    ["edit this video", { edit: true, quietFront: true, recent: true }, false],
    ["cut the part where I open the menu", { edit: true, quietFront: true, recent: true }, true],
    ["make my video shorter", { edit: false, quietFront: true, recent: true }, false],
  ])("%j with %j changes it: %s", (said, facts, changes) => {
    expect(keptEditChange(said, facts)).toBe(changes);
  });
});
