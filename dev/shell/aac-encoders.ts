/**
 * NAME     aac-encoders: encodes a page's sound with ffmpeg, one process for each encoder
 * SCOPE    Exports AacEncoders, the other end of `bridge/aac-encoder.ts`.
 */
import { type ChildProcessByStdio, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { FFMPEG } from "#dev/stand-ins/media-programs.ts";
import type { AacAnswer, AacRequest } from "./bridge/aac-encoder.ts";
import { pack, unpack } from "./bridge/values.ts";

/**
 * The third stream is null because `#open` ignores stderr.
 */
type Encoder = ChildProcessByStdio<Writable, Readable, null>;

const HEADER_BYTES = 7;
/**
 * Messages are text, so bytes cross as base64.
 */
const kinds = {
  toBase64: (bytes: Uint8Array) => Buffer.from(bytes).toString("base64"),
  fromBase64: (text: string) => new Uint8Array(Buffer.from(text, "base64")),
};

/**
 * Each id stands for one ffmpeg process, from "open" until the process ends or is stopped. An id
 * leaves `#running` at that moment, and no answer for frames or an ending is sent after it.
 */
export class AacEncoders {
  readonly #answer: (answer: string) => void;
  readonly #running = new Map<number, Encoder>();

  constructor(answer: (answer: string) => void) {
    this.#answer = answer;
  }

  ask(message: string): void {
    const request = unpack(message, kinds);
    if (!isRequest(request)) return;
    const { id } = request;
    const encoder = this.#running.get(id);
    // "end" closes stdin, so ffmpeg writes its last frames and exits, which is reported from
    // `#open`. A message for an id that isn't running falls through the `?.` and does nothing.
    if (request.kind === "open") this.#open(request);
    else if (request.kind === "end") encoder?.stdin.end();
    else if (request.kind === "close") this.#stop(id);
    else
      encoder?.stdin.write(request.samples, (error) => !error && this.#say({ id, kind: "taken" }));
  }

  close(): void {
    for (const id of this.#running.keys()) this.#stop(id);
  }

  #say(answer: AacAnswer): void {
    this.#answer(pack(answer, kinds));
  }

  #stop(id: number): void {
    const encoder = this.#running.get(id);
    // Removed before the kill, so the close event that follows finds no entry and reports no
    // failure.
    this.#running.delete(id);
    encoder?.kill("SIGKILL");
  }

  #open({ id, rate, channels, bitrate }: Extract<AacRequest, { kind: "open" }>): void {
    const input = ["-f", "f32le", "-ar", `${rate}`, "-ac", `${channels}`, "-i", "pipe:0"];
    const output = ["-c:a", "aac", "-b:a", `${bitrate}`, "-f", "adts", "pipe:1"];
    const encoder = spawn(FFMPEG, ["-v", "quiet", ...input, ...output], {
      stdio: ["pipe", "pipe", "ignore"],
    });
    this.#running.set(id, encoder);
    encoder.stdin.on("error", () => undefined); // it ended, which `close` reports
    let rest: Uint8Array = new Uint8Array();
    // A chunk from the pipe can end in the middle of a frame, so the unfinished tail waits for the
    // next chunk.
    encoder.stdout.on("data", (bytes: Uint8Array) => {
      const { frames, left } = splitFrames(Buffer.concat([rest, bytes]));
      rest = left;
      if (frames.length > 0 && this.#running.has(id)) this.#say({ id, kind: "frames", frames });
    });
    const ended = (code: number | null) => {
      // `delete` is true just once, so a process that raises both "error" and "close" gives one
      // answer. A null code, from a failed start or a signal, counts as failed.
      if (this.#running.delete(id)) this.#say({ id, kind: code === 0 ? "ended" : "failed" });
    };
    encoder.on("error", () => ended(null));
    encoder.on("close", ended);
  }
}

/** Strips the header that stands before each frame of an AAC stream. */
function splitFrames(bytes: Uint8Array): { frames: Uint8Array[]; left: Uint8Array } {
  const frames: Uint8Array[] = [];
  let at = 0;
  // A header that hasn't fully arrived can't be measured, so the loop stops and leaves it in
  // `left`.
  while (at + HEADER_BYTES <= bytes.length) {
    const [third = 0, fourth = 0, fifth = 0] = bytes.subarray(at + 3);
    // The length has 13 bits, spread over bytes 3 to 5 counted from 0, and includes the header.
    // Bytes 0x80, 0x2E, 0x7F give 0 + 368 + 3 = 371, so 364 bytes of sound follow the 7 of the
    // header.
    const length = ((third & 3) << 11) | (fourth << 3) | (fifth >> 5);
    if (at + length > bytes.length) break;
    frames.push(bytes.slice(at + HEADER_BYTES, at + length));
    at += length;
  }
  return { frames, left: bytes.slice(at) };
}

/**
 * Looks for the two keys alone; their values are taken on faith.
 */
function isRequest(value: unknown): value is AacRequest {
  return typeof value === "object" && value !== null && "kind" in value && "id" in value;
}
