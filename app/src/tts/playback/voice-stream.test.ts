import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { drainStream } from "./voice-stream.ts";

test.each([
  { name: "joins the chunks", chunks: ["a", "", "b"], aborts: false, expected: "ab" },
  { name: "yields nothing for empty chunks", chunks: [""], aborts: false, expected: undefined },
  {
    name: "yields nothing if an abort ended the stream",
    chunks: ["a"],
    aborts: true,
    expected: undefined,
  },
])("draining a stream $name", async ({ chunks, aborts, expected }) => {
  const run = new AbortController();
  const stream = new ReadableStream<Uint8Array>(
    {
      pull(sound) {
        const chunk = chunks.shift();
        if (chunk !== undefined) return sound.enqueue(Buffer.from(chunk));
        sound.close();
        if (aborts) run.abort();
      },
    },
    { highWaterMark: 0 },
  );
  expect((await drainStream(stream, createTestClock(), run.signal))?.toString()).toBe(expected);
});
