/*
 * Checks at which moments a colour signature reads pictures, and which requests it refuses.
 * momentsOf builds the signature on a fake probe and a fake measurement that notes the times it is
 * asked for, so no media file is needed. A refusal passes through momentsOf as a rejection.
 */
import { expect, test } from "vitest";
import { createColourSignature, type ColourDeps } from "./colour-services.ts";

/** Resolves to the moments at which pictures are read. */
async function momentsOf(request: { file?: string; at_s: number; duration_s?: number | null }) {
  const { file = "/a.mov", at_s, duration_s = null } = request;
  const moments: unknown[] = [];
  const signature = createColourSignature({
    async measure(_name: string, { times }: { times: readonly number[] }) {
      moments.push(...times);
      return { ok: true, sig: {} };
    },
    // A duration of 0 also takes the height away, which brings about the missing picture size.
    probe: async () => ({ width: 1920, height: duration_s === 0 ? null : 1080, duration_s }),
  } as unknown as ColourDeps);
  await signature({ file, at_s });
  return moments;
}

test.each([
  { at_s: 1, duration_s: 60, moments: [0.6, 1, 1.4] },
  { at_s: 0.2, duration_s: 60, moments: [0.2, 0.6] },
  { at_s: 0.1, duration_s: 0.3, moments: [0.1] },
  { at_s: 9, duration_s: null, moments: [8.6, 9, 9.4] },
])("at $at_s of $duration_s s, pictures are read at $moments", async ({ moments, ...request }) => {
  expect(await momentsOf(request)).toEqual(moments);
});

// The end itself is outside the clip, so 3 of 3 seconds is refused.
test.each([
  { file: "a.mov", at_s: 1, why: "the clip must be an absolute path" },
  { at_s: -1, why: "a time of at least 0 seconds" },
  { at_s: 3, duration_s: 3, why: "that time is past the clip's end" },
  { at_s: 1, duration_s: 0, why: "the clip has no picture size" },
])("is refused: $why", async ({ why, ...request }) => {
  await expect(momentsOf(request)).rejects.toThrow(why);
});
