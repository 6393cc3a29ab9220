/*
 * Follows the status band and the turn's thinking state while lines are heard, end, get lost or
 * are replaced. The page's "playing" and "ended" events drive both, and the latest "band" message
 * in `told` is what the user would see.
 */
import { describe, expect, test } from "vitest";
import { createTestSpeech } from "#dev/test-kit/speech-output.ts";
import { NARRATE_GAP_MS } from "./narration.ts";

test("audible speech ends the turn's thinking state", async () => {
  const { turn, pump, plays } = createTestSpeech();
  await pump.playTtsForText("Press Share.");
  expect(turn.isThinking).toBe(true);
  plays("playing", 1);
  plays("ended", 1);
  expect(turn.isThinking).toBe(false);
});

// The sound does start, as "start 1" shows, but neither the band nor the thinking state may change
// for it.
test("an acknowledgement leaves the band to the model's work", async () => {
  const { clock, told, turn, plays, narrate } = createTestSpeech();
  void narrate(1, "Let me find it.");
  await clock.advance(0);
  plays("playing", 1);
  expect(told).toContain("start 1");
  expect(told).not.toContain("band speaking");
  expect(turn.isThinking).toBe(true);
});

describe("the band stops showing speech", () => {
  /** A line that is being heard. */
  async function heard() {
    const speech = createTestSpeech();
    await speech.pump.playTtsForText("One.");
    speech.plays("playing", 1);
    return { ...speech, band: () => speech.told.findLast((it) => it.startsWith("band")) };
  }

  test("when the page never reports the end", async () => {
    const { clock, pump, band } = await heard();
    // No "ended" event arrives here. Time alone has to end the line, or the pump would count as
    // speaking for good.
    await clock.advance(6000);
    expect([band(), pump.isSpeaking()]).toEqual(["band idle", false]);
  });

  test("when the page is gone", async () => {
    const { door, band } = await heard();
    door.pageGone();
    expect(band()).toBe("band idle");
  });

  test("when the sound ends while a newer line is still being fetched", async () => {
    const { clock, service, pump, plays, band } = await heard();
    service.speak = () => new Promise(() => {});
    void pump.playTtsForText("Two.");
    await clock.advance(0);
    // Generation 2 is already current, so this end does not finish it. The band falls back to
    // thinking, not idle, since a line is still on its way.
    plays("ended", 1);
    expect(band()).toBe("band thinking");
  });

  test("and the old sound is halted, when a newer line cannot be spoken", async () => {
    const { told, pump, band } = await heard();
    await pump.playTtsForText("[LANG:en]");
    expect(told).toContain("done superseded");
    expect(band()).toBe("band idle");
  });

  test("when a lesson is superseded between two lines", async () => {
    const { clock, service, narration, plays, narrate, band } = await heard();
    plays("ended", 1);
    const line = narrate(1, "First.");
    await clock.advance(0);
    // `heard()` used up generation 1, so the lesson's first line is 2.
    plays("playing", 2);
    plays("ended", 2);
    await line;
    service.speak = () => new Promise(() => {});
    void narrate(2, "Second.");
    // Once the gap is over, the second line waits for a voice that never answers.
    await clock.advance(NARRATE_GAP_MS);
    expect(band()).toBe("band thinking");
    narration.supersede();
    expect(band()).toBe("band idle");
  });
});
