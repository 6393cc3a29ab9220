import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { type NarratedLine, registerNarrateIpc } from "./narrate.ts";

test("a long line of a lesson is spoken to its end, and is done only then", async () => {
  const spoken: NarratedLine[] = [];
  const ahead: string[] = [];
  const channels = createTestChannels();
  registerNarrateIpc({
    ...channels,
    channels: channels.registry,
    windowOf: () => ({}) as ShellWindow,
    narrator: () => ({
      speakLine: async (line) => void spoken.push(line),
      prefetch: (text) => void ahead.push(text),
      narrateGen: () => 1,
      keepOpen: () => {},
    }),
    done: () => {},
  });
  const text = "The square on the longest side is as large as the other two. ".repeat(10).trim();
  channels.as("overlay").tell("overlay:narrate", { text, prefetch: true });
  channels.as("overlay").tell("overlay:narrate", { id: 7, text });
  await expect.poll(() => spoken.map((part) => part.text).join(" ")).toBe(text);
  expect([ahead, spoken.map(({ id }) => id)]).toEqual([[spoken[0]?.text], [null, 7]]);
});
