/**
 * NAME     jpeg: reads and writes JPEG files synchronously, with a native codec
 * PURPOSE  nativeImage's methods are synchronous, and a codec in JavaScript takes several times as long.
 * SCOPE    readJpeg and writeJpeg
 * NOTES    sharp has no synchronous calls, so it runs on a thread, and this thread waits for it.
 */
import { createRequire } from "node:module";
import { join } from "node:path";
import { MessageChannel, receiveMessageOnPort, Worker } from "node:worker_threads";
import type { Picture } from "./desktop-port.ts";
import { projectRoot } from "./project-root.ts";

type Task = { file: Uint8Array } | { picture: Picture; quality: number };

/** Throws if the file is no JPEG. sharp would also read formats that nativeImage doesn't. */
export function readJpeg(file: Uint8Array): Picture {
  if (file[0] !== 0xff || file[1] !== 0xd8) throw new Error("The picture is no JPEG.");
  return run<Picture>({ file });
}

export function writeJpeg(picture: Picture, quality: number): Buffer {
  const { buffer, byteOffset, byteLength } = run<Uint8Array>({ picture, quality });
  return Buffer.from(buffer, byteOffset, byteLength);
}

let started: ReturnType<typeof startThread> | null = null;

function startThread() {
  createRequire(import.meta.url)("sharp"); // stays loaded for the thread
  const { port1, port2 } = new MessageChannel();
  const answered = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  const worker = new Worker(join(projectRoot(), "dev/shell/jpeg-thread.mjs"), {
    workerData: { port: port2, answered },
    transferList: [port2],
  });
  worker.unref();
  port1.unref();
  return { port: port1, answered };
}

function run<Answer>(task: Task): Answer {
  const { port, answered } = (started ??= startThread());
  Atomics.store(answered, 0, 0);
  port.postMessage(task);
  Atomics.wait(answered, 0, 0);
  const answer: Answer | null | undefined = receiveMessageOnPort(port)?.message;
  if (!answer) throw new Error("The picture cannot be read or written.");
  return answer;
}
