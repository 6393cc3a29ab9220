import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createDiscussions } from "../recording/discussion.ts";
import { createSessions } from "../sessions.ts";
import { registerTranscriptRecordIpc } from "./transcript-record.ts";

const folder = testFolder();

function rig() {
  const channels = createTestChannels();
  const pushed: unknown[] = [];
  const send = (_channel: string, ...payload: unknown[]) => void pushed.push(...payload);
  const discussions = createDiscussions({
    clock: createTestClock(),
    send,
    newId: () => "call",
    micKeys: () => [],
    ntInvitedNames: () => [],
  });
  discussions.ntOpenDiscussion();
  const discussion = discussions.current();
  const { transcript } = discussion;
  transcript.add({ channel: "you", speaker: "Speaker 2", ts: 5, text: "Hello." });
  transcript.add({ channel: "them", speaker: "Speaker 2", ts: 5, text: "Hi there." });
  const sessions = createSessions({
    secureStore: createTestSecureStore("ada"),
    baseDir: () => folder(),
  });
  const state = { capturing: false };
  registerTranscriptRecordIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    send,
    discussion: discussions.current,
    discussions,
    sessions,
    records: { changed: () => {} },
    capturing: () => state.capturing,
  });
  return { page: channels, discussion, pushed, sessions, state };
}

test("a corrected line is told apart by its side, and shown at once", async () => {
  const { page, pushed } = rig();
  expect(await page.ask("speech:edit-turn", 5, "them", " Hi Ada. ")).toEqual({ ok: true });
  expect(pushed).toEqual([{ channel: "them", speaker: "Speaker 2", ts: 5, text: "Hi Ada." }]);
  expect(await page.ask("speech:edit-turn", 5, "them", " ")).toEqual({ ok: false });
  expect(await page.ask("speech:edit-turn", 6, "them", "x")).toEqual({ ok: false });
  expect(await page.ask("speech:history")).toMatchObject([{ text: "Hello." }, { text: "Hi Ada." }]);
});

test("a discussion that was brought back takes the place of the last recording, but never of a running one", async () => {
  const { page, discussion, sessions, state } = rig();
  const older = { speaker: "Ana", text: "From an older build." };
  const { id } = sessions.saveSession({ transcript: [{ ...older, channel: "them" }, {}, null] });
  state.capturing = true;
  expect(await page.ask("speech:restore", id)).toEqual({ ok: false });
  state.capturing = false;
  expect(await page.ask("speech:restore", id)).toEqual({ ok: true });
  expect(await page.ask("speech:history")).toMatchObject([older]);
  expect(discussion.transcript).toHaveLength(2); // its summary can still be on its way
  await page.ask("speech:clear");
  expect(await page.ask("speech:history")).toEqual([]);
});
