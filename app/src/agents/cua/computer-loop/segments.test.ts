import { expect, test } from "vitest";
import type { ScreenControlMessage, ScreenControlPart } from "#main/services/gateway/wire.ts";
import { PRUNED_TEXT, pruneImages, segmentTextBytes } from "./segments.ts";

const image = (data: string): ScreenControlPart => ({
  type: "image",
  source: { type: "base64", media_type: "image/jpeg", data },
});
const result = (id: string): ScreenControlPart => ({
  type: "tool_result",
  tool_use_id: id,
  content: [{ type: "text", text: "é" }, image(id)],
});
const segment = (): ScreenControlMessage[] => [
  { role: "user", content: [image("1")] },
  {
    role: "assistant",
    content: [{ type: "tool_use", id: "a", name: "key", input: { text: "b" } }],
  },
  { role: "user", content: [result("2"), result("3")] },
  { role: "user", content: [image("4"), { type: "text", text: "ok" }] },
];

test.each([
  { keep: 2, kept: ["3", "4"] },
  { keep: -1, kept: [] },
  { keep: 9, kept: ["1", "2", "3", "4"] },
])("keeps the last $keep pictures of a conversation", ({ keep, kept }) => {
  const [pruned, before] = [segment(), segment()];
  const shared = [...pruned];
  expect(pruneImages(pruned, keep)).toBe(4 - kept.length);
  const written = JSON.stringify(pruned);
  expect([...written.matchAll(/"data":"(\d)"/g)].map(([, data]) => data)).toEqual(kept);
  expect(written.split(PRUNED_TEXT)).toHaveLength(5 - kept.length);
  expect(shared).toEqual(before);
});

test("a conversation's size is that of its text in UTF-8, without pictures", () => {
  const messages = [...segment(), { role: "system", content: "é" } as const];
  const call = "a" + "key" + '{"text":"b"}';
  expect(segmentTextBytes("é", messages)).toBe(2 + call.length + 2 * (1 + 2) + 2 + 2);
});
