import { afterEach, expect, test, vi } from "vitest";
import { createMicrophone } from "./microphone.ts";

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
