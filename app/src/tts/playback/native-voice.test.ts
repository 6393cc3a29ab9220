/*
 * Runs the fallback voice against a fake child process and ends that process in four ways. In each
 * case the promise must resolve rather than reject, and the envelope must get one start and one
 * end, or the face would keep moving after the sound.
 */
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import { expect, test, vi } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { createNativeVoice } from "./native-voice.ts";

type Ending = (voice: EventEmitter, run: AbortController, clock: TestClock) => unknown;

test.each<{ name: string; end: Ending; spoken: boolean; kills: number }>([
  { name: "ends normally", end: (voice) => voice.emit("close", 0), spoken: true, kills: 0 },
  { name: "exits with an error", end: (voice) => voice.emit("close", 1), spoken: false, kills: 0 },
  { name: "is aborted", end: (_voice, run) => run.abort(), spoken: false, kills: 1 },
  { name: "hangs", end: (_voice, _run, clock) => clock.advance(60_000), spoken: false, kills: 1 },
])("a system voice that $name resolves $spoken and stills the face", async (one) => {
  const pipes = { stdin: new PassThrough(), stdout: null, stderr: null };
  const child = Object.assign(new EventEmitter(), pipes, { kill: vi.fn(() => true) });
  const [overlaySpeech, envelope] = [vi.fn(), vi.fn()];
  const sound = { hasSystemVoice: () => true, spawnSystemVoice: () => ({ child, why: null }) };
  const run = new AbortController();

  const clock = createTestClock();
  const speak = createNativeVoice({
    clock,
    sound,
    overlaySpeech,
    envelope,
    voiceNamed: async () => "",
  });
  const spoken = speak("-v is a flag", 7, { language: "en", signal: run.signal });
  // The voice name is awaited before the child is started, so the text is not in stdin until
  // pending promises settle.
  await clock.advance(0);
  // The text goes through stdin, so a line that begins with "-v" is spoken and not read as an
  // option.
  expect(String(child.stdin.read())).toBe("-v is a flag");
  await one.end(child, run, clock);

  expect(await spoken).toBe(one.spoken);
  expect(child.kill).toHaveBeenCalledTimes(one.kills);
  expect(overlaySpeech.mock.calls).toEqual([["overlay:speech-start", 7, true]]);
  expect(envelope.mock.calls).toEqual([
    ["start", 7],
    ["end", 7],
  ]);
});
