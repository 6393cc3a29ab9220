/**
 * NAME     engine.bench: what the engine itself costs on a reply that never ends
 * PURPOSE  Ten times the text must cost at most twelve times the time.
 * SCOPE    npm run bench -- talk-mode
 * NOTES    Both sizes stay under 128 KB. V8 gives a larger string pages of its own, so merely joining
 *          the chunks of 200 KB takes a hundred times as long as those of 20 KB.
 */
import { bench, describe } from "vitest";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { systemClock } from "#main/shared/clock.ts";
import { TalkMode } from "./index.ts";

const RUNAWAYS: Record<string, [opening: string, piece: string]> = {
  prose: ["", "It goes on and on. "],
  abbreviations: ["", "e.g. "],
  beats: ["```moxel\n", "[SHAPE:line:10,10;90,90:side]\n"],
};

async function answer(chunks: readonly string[]): Promise<void> {
  const engine = new TalkMode({
    clock: systemClock,
    secrets: { hide: String },
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    readFrontmost: async () => ({ targets: [] }),
    listDisplays: () => [],
    captureScreen: async () => null,
    provider: {
      async stream({ onToken }) {
        for (const chunk of chunks) onToken?.(chunk);
        return chunks.join("");
      },
    },
  });
  await engine.commit(createQuestions(systemClock).open({ by: "keys" }), { intent: "general" });
}

for (const [name, [opening, piece]] of Object.entries(RUNAWAYS)) {
  describe(`a turn of ${name}, within 12 ×`, () => {
    for (const size of [10_000, 100_000]) {
      const chunks = (opening + piece.repeat(size / piece.length)).match(/[^]{1,8}/g) ?? [];
      bench(`${size === 10_000 ? "peer: " : ""}${size / 1000} KB`, () => answer(chunks));
    }
  });
}
