import { describe, expect, test } from "vitest";
import { createTestSpeech } from "#dev/test-kit/speech-output.ts";

describe("a second speaker", () => {
  const REPLY = { gen: 1_000_001, mime: "audio/mpeg" };
  function joined() {
    const speech = createTestSpeech();
    const { door, told } = speech;
    const other = door.speaker({
      onHeard: (gen) => told.push(`other heard ${gen}`),
      onOver: (_gen, why) => told.push(`other ${why}`),
      onStop: () => told.push("other stop") > 0,
    });
    return { ...speech, other };
  }

  test("cannot add audio to the pump's line, or end it", async () => {
    const { pump, hearing, other } = joined();
    other.playing(REPLY);
    await pump.playTtsForText("One.");
    expect(hearing()).toContain("other taken");
    expect(other.chunk(Uint8Array.of(1))).toBe(false);
    other.done({ ok: true, reason: "superseded" });
    expect(hearing()).toEqual([]);
  });

  test("cuts the pump's line off, and is not ended by a line that has no audio", async () => {
    const { clock, pump, page, hearing, plays, streamSlowly, other } = joined();
    streamSlowly();
    const spoken = pump.playTtsForText("One.");
    await clock.advance(0);
    other.playing(REPLY);
    expect(await spoken).toEqual({ ok: true, reason: "stopped" });
    hearing();
    await pump.playTtsForText("");
    plays("playing", REPLY.gen);
    await page.ask("moxel:tts:stop");
    plays("ended", REPLY.gen);
    expect(hearing()).toEqual(["end 2", "other heard 1000001", "other stop", "other ended"]);
  });
});
