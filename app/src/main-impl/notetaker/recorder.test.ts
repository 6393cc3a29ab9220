import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { speak } from "#dev/test-kit/spoken.ts";
import { samplesOf } from "#main/audio/pcm.ts";
import { Discussion } from "#main/notetaker/recording/discussion.ts";
import { createEarsStarter } from "./recorder.ts";

const FRAME_MS = 30;

test.each([
  { what: "what was said during an outage", frameMs: FRAME_MS },
  { what: "a sentence that a busy computer hears all at once", frameMs: 0 },
])("a call without headphones is in the notes once, also $what", async ({ frameMs }) => {
  const clock = createTestClock();
  const heard: string[] = [];
  const sound = speak([300, "shall we move the launch to early May", 900]);
  const endsAt = { you: clock.now() + 240_000, them: clock.now() + 250_000 };
  const ears = createEarsStarter({
    core: {
      clock,
      settings: { getSettings: () => ({}) },
      send: () => {},
      quitting: () => false,
    } as never,
    stt: { sttRoute: () => ({ engine: "hosted-batch" }), batchTerms: () => [] } as never,
    onDevice: undefined,
    async transcribe(pcm, { channel }) {
      // Each side tries again at its own times.
      if (clock.now() < endsAt[channel])
        throw Object.assign(new Error("offline"), { status: 0, code: "network_error" });
      return { text: sound.hear(Float32Array.from(samplesOf(pcm), (sample) => sample / 32_768)) };
    },
    deliver: ({ channel, text }) => heard.push(`${channel}: ${text}`),
    noteSpeech: () => {},
  })(new Discussion(1), () => {});

  for (const frame of sound.frames) {
    ears.push("them", frame);
    ears.push("you", frame);
    await clock.advance(frameMs);
  }
  await clock.advance(300_000);
  expect(heard).toEqual(["them: shall we move the launch to early May"]);
});
