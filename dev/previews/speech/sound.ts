/**
 * NAME     sound: prints what the speech modules find in a recording
 * PURPOSE  Speech spans, levels, speakers and cut points can be compared with what you hear.
 * SCOPE    node dist/dev/previews/speech/sound.js FILE.wav. Takes 16-bit PCM at any rate.
 */
import { readFileSync } from "node:fs";
import { refineCuts } from "#main/audio/cut-refine.ts";
import { speakerEmbedding } from "#main/audio/embedding.ts";
import { cosine } from "#main/audio/features.ts";
import { durationMs, samplesOf } from "#main/audio/pcm.ts";
import { estimateF0 } from "#main/audio/pitch.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { VAD } from "#main/audio/vad.ts";
import { createVoiceMeter } from "#main/audio/voice-meter.ts";

const FRAME_BYTES = 960;
const FRAME_MS = 30;
const FRAMES_A_SECOND = 30;

interface Segment {
  start: number;
  end: number;
  voicedMs: number;
}

const [file] = process.argv.slice(2);
if (!file) throw new Error("Name a WAV file.");
const pcm = readSound(readFileSync(file));
console.log(`${file}: ${seconds(durationMs(pcm))}`);

const { segments, readings } = listen(pcm);
console.log("\nLoudness, a dot for each tenth; * while somebody talks");
for (const { at, level, speaking } of readings)
  console.log(`${seconds(at)} ${speaking ? "*" : " "} ${"·".repeat(Math.round(level * 10))}`);

console.log("\nSpeech");
const voices: (number[] | null)[] = [];
for (const { start, end, voicedMs } of segments) {
  const part = pcm.subarray(start * 32, end * 32);
  const voice = await speakerEmbedding(part);
  const alike = voices.map((other) => cosine(voice, other).toFixed(2)).join(" ");
  voices.push(voice);
  const vector = voice?.slice(0, 4).map((value) => value.toFixed(2)) ?? ["none"];
  console.log(
    `${voices.length}  ${seconds(start)} to ${seconds(end)}, ${voicedMs} ms voiced, ` +
      `${Math.round(estimateF0(part, 16_000))} Hz, voice ${vector.join(" ")} …` +
      (alike && `, like the ones before: ${alike}`),
  );
}

if (segments.length > 0) {
  console.log(`\nCuts at ${FRAMES_A_SECOND} frames a second`);
  const length = durationMs(pcm) / 1000;
  const points = segments.flatMap(({ start, end }) =>
    [start / 1000, end / 1000].map((t) => ({
      t,
      lo: Math.max(0, t - 0.2),
      hi: Math.min(length, t + 0.2),
    })),
  );
  const rate = { num: FRAMES_A_SECOND, den: 1 };
  const facts = refineCuts({ pcm }, { id: "0".repeat(16), rate, points });
  for (const [i, { frame, db, quiet, zc_s, why }] of facts.points.entries())
    console.log(
      `${seconds((points[i]?.t ?? 0) * 1000)} → ` +
        (why ?? `frame ${frame} at ${db} dB; quiet at ${quiet?.s} s, crossing at ${zc_s} s`),
    );
}

function listen(sound: Uint8Array) {
  const found: Segment[] = [];
  const levels: { at: number; level: number; speaking: boolean }[] = [];
  let at = 0;
  let start = 0;
  const vad = new VAD({
    hangoverMs: 400,
    maxSpeechMs: 15_000,
    onOpen: () => (start = at),
    onClose: (voicedMs) => found.push({ start, end: at, voicedMs }),
  });
  const meter = createVoiceMeter({ now: () => at });
  for (let from = 0; from < sound.length; from += FRAME_BYTES, at += FRAME_MS) {
    const frame = sound.subarray(from, from + FRAME_BYTES);
    vad.process(frame);
    const reading = meter.push(frame);
    if (reading) levels.push({ at, ...reading });
  }
  const length = durationMs(sound);
  if (vad.speaking) found.push({ start, end: length, voicedMs: vad.voicedMs });
  return { segments: found, readings: levels };
}

/** Converts to what the app records: mono at 16 kHz. */
function readSound(wav: Buffer): Uint8Array {
  const format = wav.indexOf("fmt ");
  const data = wav.indexOf("data");
  const channels = wav.readUInt16LE(format + 10);
  if (format < 0 || data < 0 || wav.readUInt16LE(format + 22) !== 16)
    throw new Error("Not a plain 16-bit WAV file.");
  const all = samplesOf(wav.subarray(data + 8));
  const mono = all.filter((_, i) => i % channels === 0);
  return resamplePcm16(new Uint8Array(mono.buffer), wav.readUInt32LE(format + 12), 16_000);
}

function seconds(ms: number): string {
  return `${(ms / 1000).toFixed(2)} s`;
}
