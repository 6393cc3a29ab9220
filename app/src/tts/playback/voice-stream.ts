/**
 * NAME     voice-stream: reads a voice's audio without waiting for ever
 * PURPOSE  A voice that hangs counts as an outage, and one that ignores an abort cannot hold a line.
 * SCOPE    unlessStalled and readChunks for live lines; drainStream for lines rendered ahead
 */
import type { Clock } from "#main/shared/clock.ts";

/** The longest wait for a voice's response, and for each of its chunks. */
export const VOICE_STALL_MS = 12_000;

type Timers = Pick<Clock, "after">;

/** Settles as `work` does. Rejects if `signal` aborts or VOICE_STALL_MS passes first. */
export function unlessStalled<T>(work: Promise<T>, clock: Timers, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = clock.after(VOICE_STALL_MS, () => reject(new Error("The voice stalled.")));
    const abort = () => {
      cancel();
      reject(signal.reason);
    };
    if (signal.aborted) abort();
    signal.addEventListener("abort", abort);
    void work.then(resolve, reject).finally(() => {
      cancel();
      signal.removeEventListener("abort", abort);
    });
  });
}

/** Yields the chunks that hold audio, and cancels the stream however the reading ends. */
export async function* readChunks(
  stream: ReadableStream<Uint8Array>,
  clock: Timers,
  signal: AbortSignal,
): AsyncGenerator<Uint8Array> {
  const reader = stream.getReader();
  try {
    for (;;) {
      signal.throwIfAborted();
      const { done, value } = await unlessStalled(reader.read(), clock, signal);
      if (done) return;
      if (value.length > 0) yield value;
    }
  } finally {
    reader.cancel().catch(() => undefined); // rejects with the stream's own error, already thrown
  }
}

/** Resolves null for a stream that was empty or aborted, so that half a line is never kept. */
export async function drainStream(
  stream: ReadableStream<Uint8Array>,
  clock: Timers,
  signal: AbortSignal,
): Promise<Uint8Array | null> {
  const chunks: Uint8Array[] = [];
  try {
    for await (const chunk of readChunks(stream, clock, signal)) chunks.push(chunk);
  } catch (error) {
    if (!signal.aborted) throw error;
  }
  return signal.aborted || chunks.length === 0 ? null : Buffer.concat(chunks);
}
