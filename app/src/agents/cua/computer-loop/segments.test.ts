import { expect, test } from "vitest";
import { does, says, scripted } from "#dev/test-kit/agent/model-replies.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlMessage, ScreenControlPart } from "#main/services/gateway/wire.ts";
import { CU_LIMITS } from "./limits.ts";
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

test("a full conversation is followed by a fresh one that knows what was done", async () => {
  const lengths: number[] = [];
  let opening = "";
  const model = async ({ messages = [] }: { messages?: readonly ScreenControlMessage[] } = {}) => {
    const pictures = JSON.stringify(messages).split('"image/jpeg"').length - 1;
    lengths.push(pictures);
    opening = JSON.stringify(messages[0]);
    if (lengths.length === CU_LIMITS.segmentImages) return says("DONE: seen");
    const look = does(["screenshot"]);
    look.content.unshift({ type: "text", text: `This is look ${lengths.length}` });
    return look;
  };
  const result = await prepareScreenRun({ app: "Mail", task: "look", model }).end();
  expect(result.ok).toBe(true);
  expect(Math.max(...lengths)).toBeLessThanOrEqual(CU_LIMITS.pruneAtImages);
  expect(lengths.at(-1)).toBe(1);
  expect(opening).toContain("Continue the task from the screenshot below.");
  expect(opening).toContain(`This is look ${CU_LIMITS.segmentImages - 1}`);
});

test("what the user has answered outlasts a full conversation", async () => {
  const looks = Array.from({ length: CU_LIMITS.segmentImages - 1 }, () => does(["screenshot"]));
  const { model, heard } = scripted(says("QUESTION: Which folder should I use?"), ...looks);
  const run = prepareScreenRun({ app: "Mail", task: "sort my mails into a folder", model });
  run.options.cards.askQuestion = async () => ({ yes: false, words: "the one named Harbour" });
  await run.end();
  expect(heard.at(-1)).toContain("Continue the task from the screenshot below.");
  expect(heard.at(-1)).toContain("the one named Harbour");
});
