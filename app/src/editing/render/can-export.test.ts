/*
 * Checks which picture codecs canExport accepts on each system, with a fake decoder in place of
 * real media. The fake answers a "probe" with the codec, and any other request with the stills or
 * a timeout.
 */
import { expect, test } from "vitest";
import type { Decoded, Platform } from "#main/platform/types.ts";
import { canExport } from "./can-export.ts";

/**
 * With every still in error, hvc1 is refused on Windows, but a decoder that merely times out
 * leaves the answer at true.
 */
const undecoded = [{ error: "the picture would not decode" }, { error: "no picture" }];
const failed: Decoded = { ok: false, reason: "timeout" };

test.each([
  { codec: "avc1", id: "windows", expected: true },
  { codec: "av01", id: "windows", expected: false },
  { codec: "vp09", id: "windows", expected: false },
  { codec: "apch", id: "windows", expected: false },
  { codec: "apch", id: "mac", expected: true },
  { codec: null, id: "windows", expected: true },
  { codec: "hvc1", id: "windows", stills: undecoded, expected: false },
  { codec: "hvc1", id: "windows", stills: null, expected: true },
])("a $codec picture on $id: $expected", async ({ codec, id, stills, expected }) => {
  const print = (answer: unknown): Decoded => ({ ok: true, stdout: JSON.stringify(answer) });
  const decode = async (kind: string) =>
    kind === "probe" ? print({ codec }) : stills ? print(stills) : failed;
  const platform = { id, video: { decode } } as unknown as Platform;
  expect(await canExport("/talk.mov", { platform })).toBe(expected);
});
