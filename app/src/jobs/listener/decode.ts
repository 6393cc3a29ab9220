/**
 * NAME     decode: turns a recording's sound into PCM, with the system's own converters where it has any
 * PURPOSE  The speech lane hears it, and the video engine measures it.
 * SCOPE    decodeSource for long recordings, decodeChannels for short files
 * NOTES    On a Mac, some cameras' bare PCM in an MP4 opens only in the media framework, so its AAC
 *          extract is what the sound converter reads. A quit can leave the temporary file behind;
 *          the sweep at launch removes it.
 */
import { randomBytes } from "node:crypto";
import { chmodSync, closeSync, openSync, readFileSync, readSync, rmSync } from "node:fs";
import { join } from "node:path";
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from "#main/audio/pcm.ts";
import type { Platform, Runner } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { PcmSource } from "./pcm-source.ts";
import { readWavPcm16, wavDataOf, type WavFormat } from "./wav.ts";

export interface DecodeDeps {
  platform: Pick<Platform, "id"> & {
    apps: Pick<Platform["apps"], "tool">;
    video: Pick<Platform["video"], "decode">;
  };
  tmpDir: string;
  signal?: AbortSignal;
  run?: Runner;
}

/** The caller closes the source, which also removes its file. */
export async function decodeSource(file: string, deps: DecodeDeps): Promise<PcmSource> {
  return converted(file, deps, (wav) => openWav(wav));
}

/** Returns whole frames, interleaved when stereo. */
export async function decodeChannels(
  file: string,
  deps: DecodeDeps,
): Promise<{ pcm: Uint8Array; channels: 1 | 2 }> {
  return converted(file, deps, (wav) => {
    const { pcm, ...format } = readWavPcm16(readFileSync(wav));
    const channels = channelsOf(format);
    if (!channels) return format.channels;
    rmSync(wav, { force: true });
    const frame = BYTES_PER_SAMPLE * channels;
    return { pcm: pcm.slice(0, pcm.length - (pcm.length % frame)), channels };
  });
}

/** `read` returns the number of channels of a file that has too many. */
async function converted<Result extends object>(
  file: string,
  { platform, tmpDir, ...options }: DecodeDeps,
  read: (wav: string) => Result | number,
): Promise<Result> {
  const wav = join(tmpDir, `ot-listen-${randomBytes(6).toString("hex")}.wav`);
  const convert = platform.id === "windows" ? convertInPage : convertWithTools;
  try {
    const result = await convert(file, wav, { platform, ...options }, read);
    if (typeof result === "number")
      throw new Error("the audio did not convert to 16 kHz mono or stereo");
    return result;
  } catch (error) {
    rmSync(wav, { force: true });
    throw error;
  }
}

type Convert = <Result>(
  file: string,
  wav: string,
  deps: Omit<DecodeDeps, "tmpDir">,
  read: (wav: string) => Result | number,
) => Promise<Result | number>;

const convertInPage: Convert = async (file, wav, { platform, ...options }, read) => {
  const input = { file, outFile: wav, req: { rate: SAMPLE_RATE, channels: null } };
  const decoded = await platform.video.decode("sound", input, options);
  if (!decoded.ok) throw new Error(decoded.error?.message || decoded.detail || decoded.reason);
  return read(wav);
};

const convertWithTools: Convert = async (file, wav, { platform, ...options }, read) => {
  const { apps } = platform;
  const m4a = wav.replace(/wav$/, "m4a");
  const format = ["-f", "WAVE", "-d", `LEI16@${SAMPLE_RATE}`];
  try {
    const preset = ["--preset", "PresetAppleM4A"];
    await apps.tool(
      "avconvert",
      ["--source", file, ...preset, "--output", m4a, "--replace"],
      options,
    );
    await apps.tool("afconvert", [...format, m4a, wav], options);
    const result = read(wav);
    if (typeof result !== "number" || result <= 2) return result;
    await apps.tool("afconvert", [...format, "-c", "2", "--mix", m4a, wav], options);
    return read(wav);
  } finally {
    rmSync(m4a, { force: true });
  }
};

function channelsOf({ sampleRate, channels }: WavFormat): 1 | 2 | null {
  if (sampleRate !== SAMPLE_RATE) return null;
  return channels === 1 || channels === 2 ? channels : null;
}

function openWav(wav: string): PcmSource | number {
  const fd = openSync(wav, "r");
  let isOpen = true;
  const close = () => {
    if (!isOpen) return;
    isOpen = false;
    closeSync(fd);
    rmSync(wav, { force: true });
  };
  try {
    attempt(() => chmodSync(wav, 0o600));
    const { offset, length, ...format } = wavDataOf(fd);
    const channels = channelsOf(format);
    if (!channels) {
      close();
      return format.channels;
    }
    const bytes = length - (length % (BYTES_PER_SAMPLE * channels));
    return { channels, bytes, read, close };

    function read(from: number, wanted: number): Uint8Array {
      if (!isOpen) throw new Error("the decoded audio was closed");
      const at = Math.min(Math.max(0, from), bytes);
      const slice = Buffer.alloc(Math.max(0, Math.min(wanted, bytes - at)));
      let got = 0;
      while (got < slice.length) {
        const more = readSync(fd, slice, got, slice.length - got, offset + at + got);
        if (more === 0) break;
        got += more;
      }
      return slice.subarray(0, got);
    }
  } catch (error) {
    close();
    throw error;
  }
}
