import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady, tone } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames } from "#dev/test-kit/transcriber.ts";
import { canSpeak, VOICE_RATE, WAV_HEADER_BYTES } from "#dev/gateway/voice.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { type GatewayTurnsOptions, GatewayTurnsSession, MAX_TURN_S } from "./gateway-turns.ts";

const UTTERANCE = [steady(2000, 400), steady(20, 700)];

function converse(options: Partial<GatewayTurnsOptions> = {}) {
  const clock = createTestClock();
  const { lanes, uploads } = createTestTranscriber();
  let ids = 0;
  const session = new GatewayTurnsSession({
    lanes: () => lanes,
    sampleRate: 16_000,
    now: () => clock.now(),
    newTurnId: () => `turn-${++ids}`,
    ...options,
  });
  const events: string[] = [];
  session.on("turnStart", () => events.push("start"));
  session.on("turnEnd", (text, result) => events.push(`${result?.turnId ?? "no turn"}: ${text}`));
  session.on("turnFailed", ({ turnId }) => events.push(`${turnId} failed`));
  session.on("error", () => events.push("error"));
  return { clock, uploads, session, events };
}

test("ignores a click, and delivers utterances in the order spoken until it is closed", async () => {
  const { clock, uploads, session, events } = converse();
  feedFrames(session, steady(2000, 180), steady(20, 1000));
  expect(events).toEqual([]);
  feedFrames(session, ...UTTERANCE, ...UTTERANCE, ...UTTERANCE);
  uploads[1]?.answer("second");
  await clock.advance(0);
  uploads[0]?.answer("first");
  await clock.advance(0);
  session.close();
  uploads[2]?.answer("late");
  await clock.advance(0);
  expect(events).toEqual(["start", "start", "start", "turn-1: first", "turn-2: second"]);
  expect(uploads[0]?.pcm).toEqual(Buffer.concat([steady(20, 300), ...UTTERANCE]));
  // The frame that closed one utterance is the pre-roll of the next, and has not been wiped.
  expect(uploads[1]?.pcm).toEqual(Buffer.concat([steady(20, 20), ...UTTERANCE]));
});

test("a clock that ticks does not interrupt Moxel", () => {
  const { session, events } = converse();
  for (let tick = 0; tick < 8; tick++) feedFrames(session, tone(400, 20), steady(0, 480));
  expect(events).toEqual([]);
});

test("a hum that was taken for a voice ends its turn, so that the next question is answered", async () => {
  const { clock, uploads, session, events } = converse();
  feedFrames(session, tone(200, MAX_TURN_S * 1000), ...UTTERANCE);
  uploads[0]?.answer("What time is it?");
  await clock.advance(0);
  expect(events).toEqual(["start", "no turn: ", "start", "turn-1: What time is it?"]);
});

test("a short sound interrupts Moxel only if it was a word", async () => {
  const { clock, uploads, session, events } = converse();
  for (const heard of ["", "Oui."]) {
    feedFrames(session, steady(2000, 240), steady(20, 1000));
    expect(events).toEqual([]);
    uploads.at(-1)?.answer(heard);
    await clock.advance(0);
  }
  expect(events).toEqual(["start", "turn-1: Oui."]);
});

test("reuses the id of a turn without words for ten minutes, and ends only on a final refusal", async () => {
  const { clock, uploads, session, events } = converse();
  const steps = [
    { waitMs: 120_000, outcome: "" },
    { waitMs: 660_000, outcome: new GatewayError(500, "internal") },
    { waitMs: 0, outcome: "hello there" },
    { waitMs: 0, outcome: new GatewayError(401, "auth_required") },
  ];
  for (const { waitMs, outcome } of steps) {
    feedFrames(session, ...UTTERANCE);
    if (typeof outcome === "string") uploads.at(-1)?.answer(outcome);
    else uploads.at(-1)?.fail(outcome);
    await clock.advance(waitMs);
  }
  const ends = events.filter((event) => event !== "start");
  expect(ends).toEqual(["turn-1: ", "turn-1 failed", "turn-2: hello there", "error"]);
});

test("a noise after a question doesn't lend the question's turn to the next one", async () => {
  const { clock, uploads, session } = converse();
  for (const heard of ["What time is it?", "", "And in Rome?"]) {
    if (!heard) session.once("turnStart", () => session.continueTurn());
    feedFrames(session, ...UTTERANCE);
    uploads.at(-1)?.answer(heard);
    await clock.advance(0);
  }
  expect(uploads.map(({ options }) => options.turnId)).toEqual(["turn-1", "turn-1", "turn-2"]);
});

test("a language that the user sets during the conversation applies from the next utterance on", () => {
  let set: string | null = "hi";
  const { uploads, session } = converse({ language: () => set });
  feedFrames(session, ...UTTERANCE);
  set = "de";
  feedFrames(session, ...UTTERANCE);
  expect(uploads.map(({ options }) => options.language)).toEqual(["hi", "de"]);
});

/** As long as the conversation's frames. */
const FRAME_BYTES = 2 * Math.round(0.04 * VOICE_RATE);

test.runIf(canSpeak()).each([
  { said: "Oui.", language: "fr" },
  { said: "Non.", language: "fr" },
  { said: "No.", language: "es" },
  { said: "Tak.", language: "pl" },
])("the answer $said is heard in a conversation ($language)", ({ said, language }) => {
  const { lanes, uploads } = createTestTranscriber();
  const session = new GatewayTurnsSession({ lanes, sampleRate: VOICE_RATE });
  const voice = execFileSync("espeak-ng", ["-v", language, "--stdout", said]);
  const pause = Buffer.alloc(2 * VOICE_RATE);
  const sound = Buffer.concat([pause, voice.subarray(WAV_HEADER_BYTES), pause]);
  for (let at = 0; at + FRAME_BYTES <= sound.length; at += FRAME_BYTES)
    session.sendAudio(sound.subarray(at, at + FRAME_BYTES));
  expect(uploads.length).toBe(1);
});
