/*
 * Checks that a short courtesy survives as the whole text of a hold whose only loud part is a
 * tone. The fake transcriber gives the same answer to every upload, so a mismatch means that the
 * hold dropped it.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady, tone } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames } from "#dev/test-kit/transcriber.ts";
import { openTalkStt } from "./index.ts";

test.each(["Thank you.", "Thanks.", "Bye!", "Good night."])(
  "hears a lone “%s” that somebody said to Moxel",
  async (said) => {
    const { lanes } = createTestTranscriber((upload) => upload.answer(said));
    const stt = openTalkStt({
      engine: "hosted-batch",
      turnId: "turn",
      batchAllowed: true,
      lanes,
      clock: createTestClock(),
    });
    feedFrames(stt, steady(50, 300), tone(150, 700), steady(50, 200));
    expect((await stt.finish()).text).toBe(said);
  },
);
