/*
 * Checks the macOS system voice without running it: an event emitter plays the child process and
 * writes its input to the requested file, so the rendered "sound" is the text that was spoken.
 * Each test gets its own temporary folder, whose listing shows whether a render cleaned up after
 * itself. The last two tables cover the speed conversion and the reading of the volume settings.
 */
import { EventEmitter } from "node:events";
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PassThrough } from "node:stream";
import { expect, onTestFinished, test, vi } from "vitest";
import type { SoundArea, SystemVoiceOptions } from "#main/platform/types.ts";
import { isOutputSilent, parseVolumeSettings } from "./output-volume.ts";
import { createSystemVoice, wpmFor } from "./system.ts";

/**
 * The names and regions test the parser: a name may hold spaces and brackets, and a region may be
 * digits, as in es_419. Eddy is the first "es" voice, so Spanish lines get him and not Paulina.
 */
const VOICES = [
  "Albert              en_US    # Hello! My name is Albert.",
  "Eddy (Spanish (Spain))  es_ES    # Hola",
  "Paulina             es_419   # Hola",
].join("\n");

/** A `say` that writes its input to the file and exits with `code`; with null it keeps running. */
function mac({ code = 0 as number | null, id = "mac" } = {}) {
  const folder = mkdtempSync(join(tmpdir(), "system-voice-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const starts: SystemVoiceOptions[] = [];
  const kill = vi.fn(() => true);
  const systemVoicesRaw = vi.fn<SoundArea["systemVoicesRaw"]>(async () => ({
    ok: true,
    text: VOICES,
  }));
  const spawnSystemVoice: SoundArea["spawnSystemVoice"] = (options = {}) => {
    starts.push(options);
    const stdin = new PassThrough();
    const child = Object.assign(new EventEmitter(), { stdin, stdout: null, stderr: null, kill });
    stdin.on("data", (text) => {
      // The file is written before "close" is emitted, because the render reads it as soon as the
      // exit code arrives.
      writeFileSync(options.toFile ?? "", text);
      if (code !== null) child.emit("close", code);
    });
    return { child, why: null };
  };
  const sound = { spawnSystemVoice, systemVoicesRaw };
  const voice = createSystemVoice(
    () => ({ id, sound }),
    () => folder,
  );
  return { voice, starts, kill, systemVoicesRaw, files: () => readdirSync(folder) };
}

// Both lines ask for the voice list before it has arrived and share one pending promise, hence a
// single read. No French voice is listed, so "cinq" gets the empty default name.
test("renders concurrent lines to separate files, with one read of the voice list", async () => {
  const { voice, starts, systemVoicesRaw, files } = mac();
  const lines = [
    { text: "-5 grados", language: "es" },
    { text: "cinq", language: "fr" },
  ];
  const sounds = await Promise.all(lines.map((line) => voice.speak(line)));
  const texts = await Promise.all(sounds.map((sound) => new Response(sound).text()));
  expect(texts).toEqual(["-5 grados", "cinq"]);
  expect(starts.map((start) => start.voice)).toEqual(["Eddy (Spanish (Spain))", ""]);
  expect([systemVoicesRaw.mock.calls.length, files()]).toEqual([1, []]);
});

test("reads the voice list again after a failed read", async () => {
  const { voice, systemVoicesRaw } = mac();
  // Only the first read fails; the second falls back to the mock's normal answer, which shows that
  // a failure is not cached.
  systemVoicesRaw.mockResolvedValueOnce({ ok: false, reason: "failed" });
  expect(await voice.listVoices()).toEqual([]);
  expect(await voice.listVoices()).toContainEqual({
    name: "Paulina",
    lang: "es",
    locale: "es_419",
  });
});

// With code 1 the file is written and then removed; on Windows the render returns before a voice
// is started.
test.each([{ code: 1 }, { id: "windows" }])(
  "yields nothing and leaves no file with %j",
  async (options) => {
    const { voice, files } = mac(options);
    expect([await voice.speak({ text: "Hi" }), files()]).toEqual([null, []]);
  },
);

test("an abort kills the voice and removes the partial file", async () => {
  const { voice, kill, files } = mac({ code: null });
  const run = new AbortController();
  const sound = voice.speak({ text: "Hi", signal: run.signal });
  // The file appears only once the child has its input. An abort before the start would also yield
  // null, but without a kill to count.
  await vi.waitUntil(() => files().length > 0, 30_000);
  run.abort();
  expect([await sound, kill.mock.calls.length, files()]).toEqual([null, 1, []]);
});

// 190 × 1.25 is 237.5, rounded to 238. 570 and 19 are held to the limits 380 and 95, while zero
// and NaN fall back to the base speed.
test.each([
  [1.25, 238],
  [3, 380],
  [0.1, 95],
  [0, 190],
  [NaN, 190],
])("speed %d is %d words a minute", (rate, words) => {
  expect(wpmFor(rate)).toBe(words);
});

// Volume 0 or a mute counts as silent, in any letter case; missing values and an empty line do
// not. The first case has an input volume of 0, which must not be mistaken for the output's.
test.each([
  ["output volume:44, input volume:0, alert volume:100, output muted:false", false],
  ["output volume:missing value, output muted:missing value", false],
  ["output volume:0, output muted:false", true],
  ["OUTPUT VOLUME:12, OUTPUT MUTED:TRUE", true],
  ["", false],
])("the volume line %j is silent: %s", (line, isSilent) => {
  expect(isOutputSilent(parseVolumeSettings(line))).toBe(isSilent);
});
