/*
 * Drives the narrator and the speech pump together on a test clock, while the test itself sends
 * the page's playback reports. Calling hearing() hands over the events since its last call, so a
 * call whose result is ignored clears the list before the part under test. Advancing the clock by
 * 0 lets pending promises settle, so that a line has become a numbered speech before a report
 * names that number.
 */
import { expect, test, vi } from "vitest";
import { audio, createTestSpeech } from "#dev/test-kit/speech-output.ts";
import type { TtsHandle } from "../index.ts";
import { NARRATE_GAP_MS } from "./narration.ts";

test("a line that the page cannot play is reported, and captioned in a lesson", async () => {
  const { clock, hearing, plays, narrate } = createTestSpeech();
  void narrate(1, "Read me.");
  await clock.advance(0);
  hearing();
  // This "ended" comes with no "playing" before it, so the line counts as failed rather than heard
  // and falls back to its caption.
  plays("ended", 1);
  await clock.advance(0);
  expect(hearing()).toEqual(["done speak-failed", "failure speak-failed", "caption Read me."]);
});

test.each([
  { by: "the recording of a call", reason: "meeting-live", page: "meeting-live" },
  { by: "switching the voice off", reason: "tts-off", page: "stopped" },
] as const)("$by silences a line, which is then captioned", async ({ reason, page }) => {
  const { clock, pump, hearing, plays, narrate, streamSlowly } = createTestSpeech();
  void narrate(1, "Read me.");
  await clock.advance(0);
  plays("playing", 1);
  hearing();
  pump.stopTts(reason);
  await clock.advance(0);
  expect(hearing()).toEqual([`done ${page}`, "caption Read me."]);

  // This stop comes before the page has reported any playback. The pending call must still
  // resolve, with ok true and the reason for the stop, so that a wanted silence is not taken for a
  // failure.
  streamSlowly();
  const spoken = pump.playTtsForText("An answer.");
  await clock.advance(0);
  pump.stopTts(reason);
  expect(await spoken).toEqual({ ok: true, reason });
});

test("speaks a lesson's lines in order after the answer, and ends speech once", async () => {
  const { clock, pump, hearing, plays, narrate } = createTestSpeech();
  await pump.playTtsForText("The answer.");
  const first = narrate(1, "[LANG:en] First.");
  await clock.advance(0);
  // The answer is speech 1 and has not ended, so the narrated line is still waiting in
  // pump.whenQuiet() and has no playback of its own.
  expect(hearing().filter((it) => it.startsWith("playing"))).toEqual(["playing 1"]);
  plays("playing", 1);
  plays("ended", 1);
  await clock.advance(0);
  plays("playing", 2);
  plays("ended", 2);
  await first;
  const second = narrate(2, "Second.");
  await clock.advance(0);
  plays("playing", 3);
  plays("ended", 3);
  await second;
  // These 1800 ms pass the 1500 ms grace, which was armed anew after the second line, so a single
  // end goes out, for speech 3. A gap timer that fires at 1800 ms then finds the session closed
  // and must not show thinking.
  await clock.advance(NARRATE_GAP_MS);
  const heard = hearing();
  expect(heard.filter((it) => it.startsWith("said"))).toEqual(["said 1", "said 2"]);
  expect(heard.filter((it) => it.startsWith("end"))).toEqual(["end 3"]);
  expect(heard.at(-2)).toBe("band idle");
  expect(heard).not.toContain("band thinking");
});

test("captions a line without audio and waits; skips a line from an older turn", async () => {
  const { clock, narration, narrate, hearing } = createTestSpeech({ isMuted: async () => true });
  const generation = narration.narrateGen();
  const unheard = narrate(1, "Read me.");
  // The caption of "Read me." stays for 600 + 45 * 8 = 960 ms, which is more than 70 * 8 = 560. At
  // 900 ms the line is still open, and at 1000 ms it is done.
  await clock.advance(900);
  expect(hearing()).toEqual(["done muted-output", "muted null", "caption Read me."]);
  await clock.advance(100);
  await unheard;
  narration.supersede();
  // The generation was read before supersede() raised it, so the line is skipped without sound or
  // caption. The overlay is still told that it is done, or the lesson would wait for it.
  await narrate(2, "Too late.", generation);
  expect(hearing()).toEqual(["said 1", "said 2"]);
});

test("a Chinese line gets the time that it takes to be spoken", async () => {
  const speak = async () => new Blob([new Uint8Array(40_000)]).stream();
  const { clock, told, hearing, plays, narrate } = createTestSpeech({ speak });
  // The string has 40 characters. Nine seconds into playback the line must not yet be reported as
  // said; here the page's "ended" report finishes it.
  void narrate(1, "直角三角形".repeat(8));
  await vi.waitFor(() => expect(told).toContain("done"));
  plays("playing", 1);
  await clock.advance(9_000);
  expect(hearing()).not.toContain("said 1");
  plays("ended", 1);
  await clock.advance(0);
  expect(hearing()).toContain("said 1");
});

test("a lesson goes on in captions while the user dictates", async () => {
  // A line is sent with whenHeld "drop", so this hold leaves it without speech. No speech events
  // appear, just the caption and its 960 ms of reading time.
  const speechHold = { isUserSpeaking: () => true, held: async () => false };
  const { clock, hearing, narrate } = createTestSpeech({ speechHold });
  void narrate(1, "Read me.");
  await clock.advance(900);
  expect(hearing()).toEqual(["caption Read me."]);
  await clock.advance(100);
  expect(hearing()).toEqual(["said 1"]);
});

test("a run's closing line that waits behind an answer survives a new turn", async () => {
  const speak = vi.fn<TtsHandle["speak"]>(async () => audio(1));
  const { clock, pump, narration } = createTestSpeech({ speak });
  await pump.playTtsForText("The answer.");
  void narration.sayClosingLine("This step needs you.", "turn-1");
  await clock.advance(0);
  // The closing line was queued under the old generation and is waiting for the answer to finish.
  // Once the stop makes the pump quiet, whenHeld "keep" gives the line the current generation, so
  // it passes the check that drops lesson lines.
  narration.supersede();
  pump.stopTts("superseded");
  await clock.advance(0);
  expect(speak.mock.lastCall?.[0].text).toBe("This step needs you.");
});

test("a run's closing line survives a new turn, but is not metered as a turn of its own", async () => {
  const speak = vi.fn<TtsHandle["speak"]>(async () => audio(1));
  const { clock, pump, narration, narrate } = createTestSpeech({ speak });
  void narrate(1, "First.");
  void narrate(2, "Second.");
  // Without a turn id, a metered voice makes sayClosingLine return at once, so this text never
  // enters the queue.
  void narration.sayClosingLine("Nobody asked.", null);
  void narration.sayClosingLine("This step needs you.", "turn-1");
  await clock.advance(0);
  // "First." is already in flight and "Second." carries the old generation, so it is skipped. The
  // closing line reads narrateGen when its place in the queue comes up, which is after this call.
  narration.supersede();
  pump.stopTts("superseded");
  await clock.advance(0);
  expect(speak.mock.calls.map(([{ text }]) => text)).toEqual(["First.", "This step needs you."]);
});

test("with the sound off, a long line of a lesson stays until it can be read", async () => {
  const { clock, hearing, narrate } = createTestSpeech({ speak: async () => null });
  const text =
    "Plants take in light, water and carbon dioxide, and make sugar out of them, while the oxygen " +
    "that is left over leaves through the underside of the leaf.";
  void narrate(1, text);
  // The text has 152 characters, so 70 ms for each gives 10,640 ms. The other formula, 600 + 45 *
  // 152 = 7440, would have ended the caption before this point.
  await clock.advance(8000); // 210 words a minute
  expect(hearing().at(-1)).toBe(`caption ${text}`);
  await clock.advance(8000);
  expect(hearing()).toContain("said 1");
});
