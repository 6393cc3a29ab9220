import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createConversationKit } from "#dev/test-kit/conversation.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames } from "#dev/test-kit/transcriber.ts";
import { GatewayTurnsSession } from "#main/speech/backends/gateway-turns.ts";
import { ConversationSession } from "./session.ts";

const BYTES_PER_MS = 32;

test("a question with a pause in it is heard to its end, and is one message", async () => {
  const { sessionOptions, room } = createConversationKit();
  const { lanes, uploads } = createTestTranscriber();
  const clock = createTestClock();
  const session = new ConversationSession({
    ...sessionOptions,
    clock,
    sampleRate: 16_000,
    sttKind: "batch-turns",
    sttFactory: () => new GatewayTurnsSession({ lanes, sampleRate: 16_000 }),
  });
  await session.connect();
  const microphone = {
    sendAudio: (frame: Buffer) => session.sendAudio(frame.toString("base64")),
  };

  feedFrames(microphone, steady(2000, 1000), steady(20, 800)); // "Can you tell me …"
  feedFrames(microphone, steady(2000, 600)); // "… what the capital"
  uploads[0]?.answer("Can you tell me");
  await clock.advance(0);
  feedFrames(microphone, steady(2000, 1000), steady(20, 800)); // "of France is?"
  const heardMs = (uploads[1]?.pcm.length ?? 0) / BYTES_PER_MS;
  expect(heardMs).toBeGreaterThanOrEqual(1600);

  const messages = () => new Set(uploads.map(({ options }) => options.turnId)).size;
  uploads[1]?.answer("what the capital");
  await clock.advance(0);
  feedFrames(microphone, steady(2000, 1000), steady(20, 800)); // "of France is?"
  expect([uploads.length, messages()]).toEqual([3, 1]);

  uploads[2]?.answer("of France is?");
  await clock.advance(0);
  room.isAudible = true;
  feedFrames(microphone, steady(20, 20));
  room.isAudible = false;
  await clock.advance(1000);
  feedFrames(microphone, steady(2000, 1000), steady(20, 800)); // "And of Spain?"
  expect([uploads.length, messages()]).toEqual([4, 2]);
});
