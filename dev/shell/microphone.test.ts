import { afterEach, expect, test, vi } from "vitest";
import { createAddon } from "#dev/stand-ins/audio-capture.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { toWav } from "#main/audio/pcm.ts";
import { createMicrophone } from "./microphone.ts";
import { ensureWavFile } from "./silence.ts";

const folder = testFolder();

afterEach(() => void vi.useRealTimers());

test("a sound is over when the page that opened the microphone last has played it or given up", async () => {
  vi.useFakeTimers();
  const microphone = createMicrophone(import.meta.filename);
  const open = async () => (await microphone.open())?.opening ?? expect.fail("No sound");
  const before = await open();
  const over = vi.fn();
  const play = () =>
    microphone.play({ wav: new Uint8Array(), durationMs: 5000, patienceMs: 10_000 }).then(over);

  const played = play();
  microphone.ended(before, true);
  const slow = await open();
  microphone.ended(slow, false);
  const reopened = await open();
  microphone.ended(slow, true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(over).not.toHaveBeenCalled();
  microphone.ended(reopened, true);
  await played;
  expect(over).toHaveBeenLastCalledWith(true);

  void play();
  microphone.ended(await open(), false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(over).toHaveBeenLastCalledWith(false);
});

test("a Mac's native capture hears what is spoken to the app, then silence", async () => {
  vi.useFakeTimers();
  const device = createMicrophone();
  const silence = ensureWavFile(folder("silence.wav"));
  const addon = createAddon({ microphone: silence, systemSound: silence, device });
  const words = Buffer.alloc(9600, 7);
  const isPlayed = device.play({ wav: toWav(words, 16_000), durationMs: 300, patienceMs: 1000 });
  const heard: Buffer[] = [];
  addon.startMicCapture("you", (frame) => heard.push(frame));
  await vi.advanceTimersByTimeAsync(360);
  addon.stopMicCapture();
  expect(await isPlayed).toBe(true);
  expect(Buffer.concat(heard)).toEqual(Buffer.concat([words], 11_520));
});
