/**
 * NAME     wav: finds the samples in a 16-bit WAV file
 * SCOPE    readWavPcm16 for a file in memory, wavDataOf for an open one
 */
import { fstatSync, readSync } from "node:fs";

const HEAD_BYTES = 64 * 1024;
const PCM = 1;
const EXTENSIBLE = 0xfffe;

export interface WavFormat {
  sampleRate: number;
  channels: number;
}

interface Found extends WavFormat {
  offset: number;
  length: number;
}

export function readWavPcm16(file: Uint8Array): WavFormat & { pcm: Uint8Array } {
  const { offset, length, ...format } = dataIn(
    Buffer.from(file.buffer, file.byteOffset, file.length),
    file.length,
  );
  return { ...format, pcm: file.subarray(offset, offset + length) };
}

/** Reads the file's first 64 KiB only. */
export function wavDataOf(fd: number): Found {
  const { size } = fstatSync(fd);
  const head = Buffer.alloc(Math.min(size, HEAD_BYTES));
  return dataIn(head.subarray(0, readSync(fd, head, 0, head.length, 0)), size);
}

function dataIn(head: Buffer, size: number): Found {
  if (
    head.length < 12 ||
    head.toString("latin1", 0, 4) !== "RIFF" ||
    head.toString("latin1", 8, 12) !== "WAVE"
  ) {
    throw new Error("not a WAV file");
  }
  let format: (WavFormat & { isPcm16: boolean }) | null = null;
  for (let at = 12; at + 8 <= head.length;) {
    const id = head.toString("latin1", at, at + 4);
    const length = head.readUInt32LE(at + 4);
    const body = at + 8;
    if (id === "data") {
      if (!format?.isPcm16) throw new Error("the WAV is not 16-bit PCM");
      const { sampleRate, channels } = format;
      return { sampleRate, channels, offset: body, length: Math.min(length, size - body) };
    }
    if (id === "fmt " && body + 16 <= head.length) format = formatAt(head, body, length);
    at = body + length + (length % 2);
  }
  throw new Error("the WAV has no audio data");
}

function formatAt(head: Buffer, body: number, length: number): WavFormat & { isPcm16: boolean } {
  const tag = head.readUInt16LE(body);
  const isLong = tag === EXTENSIBLE && length >= 40 && body + 26 <= head.length;
  const kind = isLong ? head.readUInt16LE(body + 24) : tag;
  return {
    channels: head.readUInt16LE(body + 2),
    sampleRate: head.readUInt32LE(body + 4),
    isPcm16: kind === PCM && head.readUInt16LE(body + 14) === 16,
  };
}
