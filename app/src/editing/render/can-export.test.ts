import { expect, test } from "vitest";
import type { Platform } from "#main/platform/types.ts";
import { canExport } from "./can-export.ts";

test.each([
  { codec: "avc1", id: "windows", expected: true },
  { codec: "hvc1", id: "windows", expected: true },
  { codec: "av01", id: "windows", expected: false },
  { codec: "vp09", id: "windows", expected: false },
  { codec: "apch", id: "windows", expected: false },
  { codec: "apch", id: "mac", expected: true },
  { codec: null, id: "windows", expected: true },
])("a $codec picture on $id: $expected", async ({ codec, id, expected }) => {
  const decode = async () => ({ ok: true, stdout: JSON.stringify({ codec }) });
  const platform = { id, video: { decode } } as unknown as Platform;
  expect(await canExport("/talk.mov", { platform })).toBe(expected);
});
