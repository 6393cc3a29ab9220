import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { Discussion } from "../recording/discussion.ts";
import { registerTranscriptRecordIpc } from "./transcript-record.ts";

function rig() {
  const channels = createTestChannels();
  const discussion = new Discussion(1);
  const { transcript } = discussion;
  transcript.add({ channel: "you", speaker: "Speaker 2", ts: 5, text: "Hello." });
  transcript.add({ channel: "them", speaker: "Speaker 2", ts: 5, text: "Hi there." });
  const pushed: unknown[] = [];
  registerTranscriptRecordIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    send: (_channel, ...payload) => void pushed.push(...payload),
    discussion: () => discussion,
  });
  return { page: channels, discussion, pushed };
}

test("a corrected line is told apart by its side, and shown at once", async () => {
  const { page, pushed } = rig();
  expect(await page.ask("speech:edit-turn", 5, "them", " Hi Ada. ")).toEqual({ ok: true });
  expect(pushed).toEqual([{ channel: "them", speaker: "Speaker 2", ts: 5, text: "Hi Ada." }]);
  expect(await page.ask("speech:edit-turn", 5, "them", " ")).toEqual({ ok: false });
  expect(await page.ask("speech:edit-turn", 6, "them", "x")).toEqual({ ok: false });
  expect(await page.ask("speech:history")).toMatchObject([{ text: "Hello." }, { text: "Hi Ada." }]);
});

test("a new name reaches the far side's past and future turns, never the user's", async () => {
  const { page, discussion } = rig();
  expect(await page.ask("speech:rename-speaker", "Speaker 2", "  Ana   Ruiz ")).toEqual({
    ok: true,
    count: 1,
  });
  expect(await page.ask("speech:history")).toMatchObject([
    { speaker: "Speaker 2" },
    { speaker: "Ana Ruiz" },
  ]);
  const { speaker } = discussion.renames.apply({ channel: "them", speaker: "Speaker 2" });
  expect(speaker).toBe("Ana Ruiz");
  for (const [from, to] of [
    ["Ana Ruiz", " YOU "],
    ["You", "Ana"],
    ["Nobody", "Ana"],
    [7, "Ana"],
  ])
    expect(await page.ask("speech:rename-speaker", from, to)).toEqual({ ok: false, count: 0 });
});
