import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { makeTalk } from "#dev/test-kit/video/footage.ts";
import { mediaFramework as platform } from "#dev/test-kit/video/media-framework.ts";
import { decodeSource } from "#main/jobs/listener/index.ts";
import { createDevVideoEngine } from "./host.ts";

const folder = testFolder();

test("hears the recordings that it has the words of", async () => {
  const talk = makeTalk(folder("Talk.mov"), ["Welcome to the boat.", 1, "Mind the step."]);
  writeFileSync(folder("Talk.mov.words.json"), JSON.stringify([talk]));
  vi.stubEnv("OTTERVALE_FOOTAGE", folder());
  const { signal } = new AbortController();
  const pcm = await decodeSource(talk.file, { platform, tmpDir: folder(), signal });
  const options = { language: null, signal, resume: undefined, onProgress: async () => {} };
  const heard = await createDevVideoEngine().transcribe?.(pcm, options);
  expect(heard?.chunks.flatMap(({ segments }) => segments.map(({ text }) => text))).toEqual([
    "Welcome to the boat.",
    "Mind the step.",
  ]);
});
