import { beforeEach, expect, test, vi } from "vitest";
import { MoxelSoundsPlayer, STORAGE_KEY } from "./sounds.ts";

const RATE = 48_000;
let output: OfflineAudioContext;
const open = () => new MoxelSoundsPlayer(() => output as unknown as AudioContext);
beforeEach(() => {
  output = Object.assign(new OfflineAudioContext(1, RATE / 5, RATE), { close: async () => {} });
  return () => localStorage.removeItem(STORAGE_KEY);
});

test("a cue rises to its volume, dies away over its length, and stops", async () => {
  open().play("click", { volume: 0.5 });
  const samples = (await output.startRendering()).getChannelData(0);
  const peak = (fromMs: number, toMs: number) =>
    Math.max(...samples.subarray((fromMs * RATE) / 1000, (toMs * RATE) / 1000).map(Math.abs));
  expect(peak(0, 1)).toBeLessThan(0.1);
  expect(peak(7, 9)).toBeGreaterThan(0.4);
  expect(peak(60, 80)).toBeLessThan(0.0002);
  expect(peak(81, 200)).toBe(0);
});

test("the audio output is closed after each cue", async () => {
  const real = new AudioContext();
  new MoxelSoundsPlayer(() => real).play("click");
  await expect.poll(() => real.state).toBe("closed");
});

test("each cue is throttled on its own", () => {
  const player = open();
  const playAt = (ms: number, name: string) => {
    vi.spyOn(Date, "now").mockReturnValue(1_000 + ms);
    return player.play(name);
  };
  expect([playAt(0, "greet"), playAt(0, "click"), playAt(0, "toString")]).toEqual([
    true,
    true,
    false,
  ]);
  expect([playAt(100, "greet"), playAt(180, "greet")]).toEqual([false, true]);
});

test("the mute flag outlives the player, and does not count toward the throttle", () => {
  open().setMuted(true);
  const player = open();
  expect([player.play("greet"), player.toggleMute(), player.play("greet")]).toEqual([
    false,
    false,
    true,
  ]);
});

test("a page without audio output stays silent", () => {
  const player = new MoxelSoundsPlayer(() => {
    throw new Error("no device");
  });
  expect(player.play("greet")).toBe(false);
});
