import { readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createResampler, pcmToFloat, toStereo } from "./pcm.ts";
import { aiffHeader, mp3Frames, mp3Gapless, type SoundHeader, wavHeader } from "./sound-files.ts";

const TONE =
  "-f lavfi -i aevalsrc=0.5*sin(2*PI*220*t)|0.25*cos(2*PI*330*t):s=44100:d=0.1 -fflags +bitexact";

const folder = testFolder();
/** Through a file, since a header's sizes are written last. */
function encode(options: string): Buffer {
  ffmpeg(options, folder("sound"));
  return readFileSync(folder("sound"));
}

function samplesOf(file: Uint8Array, header: SoundHeader | null): Float32Array {
  if (!header || header.unsupported) throw new Error("not read");
  const { dataOffset, dataBytes } = header;
  return pcmToFloat(file.subarray(dataOffset, dataOffset + (dataBytes ?? file.length)), header);
}

describe("reads the samples that ffmpeg wrote", () => {
  test.each([
    { kind: "wav", codec: "pcm_u8" },
    { kind: "wav", codec: "pcm_s16le" },
    { kind: "wav", codec: "pcm_s24le" },
    { kind: "wav -rf64 always", codec: "pcm_s32le" },
    { kind: "wav", codec: "pcm_f64le" },
    { kind: "aiff", codec: "pcm_s8" },
    { kind: "aiff", codec: "pcm_s16be" },
    { kind: "aiff", codec: "pcm_s24be" },
    { kind: "aiff", codec: "pcm_f32be" },
    { kind: "aiff", codec: "pcm_s16le" },
  ])("$kind, $codec", ({ kind, codec }) => {
    const coded = encode(`${TONE} -c:a ${codec} -f ${kind}`);
    const header = kind === "aiff" ? aiffHeader(coded) : wavHeader(coded);
    expect(header).toMatchObject({ channels: 2, sampleRate: 44_100 });
    const samples = samplesOf(coded, header);
    const truth = pcmToFloat(ffmpeg(`${TONE} -c:a pcm_f32le -f f32le pipe:1`), {
      bits: 32,
      float: true,
      bigEndian: false,
    });
    expect(samples).toHaveLength(truth.length);
    const furthest = samples.reduce(
      (most, value, at) => Math.max(most, Math.abs(value - (truth[at] ?? 9))),
      0,
    );
    expect(furthest).toBeLessThan(1 / 100);
  });
});

test("compressed sound is unsupported, other files are not read", () => {
  expect(wavHeader(encode(`${TONE} -c:a adpcm_ms -f wav`))).toEqual({ unsupported: true });
  expect(aiffHeader(encode(`${TONE} -c:a pcm_mulaw -f aiff`))).toEqual({
    unsupported: true,
  });
  const cut = encode(`${TONE} -c:a pcm_s16le -f wav`).subarray(0, 30);
  expect([wavHeader(cut), aiffHeader(cut), wavHeader(new Uint8Array())]).toEqual([
    null,
    null,
    null,
  ]);
});

test.each([
  { rate: 44_100, samples: 1152 },
  { rate: 22_050, samples: 576 },
])("an MP3 at $rate Hz tells its frames and what its encoder added", ({ rate, samples }) => {
  const seconds = 1;
  const tone = `-f lavfi -i sine=frequency=330:sample_rate=${rate}:duration=${seconds}`;
  const bytes = encode(`${tone} -ac 1 -c:a libmp3lame -b:a 64k -f mp3`);
  const found = mp3Frames(bytes);
  expect(found).toMatchObject({ sampleRate: rate, channels: 1 });
  const { info, tagged, count, delay, padding } = mp3Gapless(bytes, found.frames);
  expect({ info, tagged, frames: count }).toEqual({
    info: true,
    tagged: true,
    frames: found.frames.length - 1,
  });
  expect(count * samples - delay - padding).toBe(rate * seconds);
});

describe("the resampler", () => {
  test.each([44_100, 96_000, 8000])("keeps a tone's pitch and level from %i Hz", (rate) => {
    const tone = (seconds: number) => Math.sin(2 * Math.PI * 1000 * seconds);
    const resampler = createResampler(rate);
    const input = Float32Array.from({ length: rate / 10 }, (_, at) =>
      at % 2 === 0 ? tone(at / 2 / rate) : 0.5,
    );
    const out = resampler?.run(500, 400, input, 0);
    for (let frame = 0; frame < 400; frame++) {
      expect(out?.[frame * 2]).toBeCloseTo(tone((500 + frame) / 48_000), 2);
      expect(out?.[frame * 2 + 1]).toBeCloseTo(0.5, 6);
    }
  });

  test("is not needed at the engine's own rate", () => {
    expect(createResampler(48_000)).toBeNull();
  });
});

test.each([
  { name: "one channel goes to both sides", samples: [1, 2], channels: 1, stereo: [1, 1, 2, 2] },
  {
    name: "of four microphones, two are heard",
    samples: [1, 2, 3, 4],
    channels: 4,
    stereo: [1, 2],
  },
  {
    name: "surround sound keeps the voice in its centre",
    samples: [0, 0, 1, 0, 0, 0, 0.5, 0.25, 0, 1, 0, 1],
    channels: 6,
    stereo: [Math.SQRT1_2, Math.SQRT1_2, 0.5, 0.25 + Math.SQRT1_2],
  },
])("$name", ({ samples, channels, stereo }) => {
  const heard = toStereo(Float32Array.from(samples), channels);
  expect([...heard]).toEqual([...Float32Array.from(stereo)]);
});

test("of a field recorder's six microphones, the first two are heard", () => {
  const file = encode(`${TONE} -af pan=5.1|FC=c0 -c:a pcm_s16le -f wav`);
  expect(wavHeader(file)).toMatchObject({ channels: 6, isDiscrete: false });
  file.writeUInt32LE(0, 40); // meant for no speakers
  expect(wavHeader(file)).toMatchObject({ isDiscrete: true });
  expect([...toStereo(Float32Array.of(1, 2, 3, 4, 5, 6), 6, true)]).toEqual([1, 2]);
});
