/*
 * Checks how the typed context and the thoughts are stored, measured in bytes and tied to an
 * account. Requests go through the channels to real session files in a test folder, while the
 * epoch and the count of warm-ups live in a state object that a test can change or read. A second
 * set of files opened on the same folder shows what was really written, not just held in memory.
 */
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createRecapStore } from "../recap-store.ts";
import {
  createSessionFiles,
  MAX_MEETING_CONTEXT_BYTES,
  MAX_NOTES_BYTES,
} from "../session-files.ts";
import { registerSessionContextIpc } from "./session-context.ts";

const folder = testFolder();

function rig({ canSeal = true } = {}) {
  const channels = createTestChannels();
  const state = { epoch: 3, warmed: 0 };
  const store = createRecapStore({
    ...createTestSecureStore("ada"),
    isEncryptionAvailable: () => canSeal,
  });
  // Each call gives new session files over the same store, so a text found by a second one must
  // have come from the folder.
  const open = () => createSessionFiles({ store, baseDir: () => folder() });
  registerSessionContextIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    files: open(),
    warmProvider: () => (state.warmed += 1),
    getEpoch: () => state.epoch,
  });
  return { page: channels, state, open };
}

test("thoughts survive, unless they were written for another account", async () => {
  const { page, state } = rig();
  expect(await page.ask("notes:set", "mine", 3)).toEqual({ ok: true, bytes: 4 });
  // Only the epoch changes; the store stays the same. The refused write therefore leaves "mine" to
  // be read afterwards.
  state.epoch = 4;
  expect(await page.ask("notes:set", "theirs", 3)).toMatchObject({ code: "account_changed" });
  expect(await page.ask("notes:get")).toBe("mine");
});

test("a context that could not be sealed is in use, and says that it will not last", async () => {
  const { page } = rig({ canSeal: false });
  // Sealing fails, so nothing is persisted, but the text is already set in memory and the status
  // still returns it.
  expect(await page.ask("meeting:set", "Agenda")).toEqual({ bytes: 6, unsaved: true });
  expect(await page.ask("meeting:status")).toMatchObject({ text: "Agenda" });
});

test("a text over its limit in bytes is refused, and the stored one stays", async () => {
  const { page, open, state } = rig();
  const context = "a".repeat(MAX_MEETING_CONTEXT_BYTES);
  expect(await page.ask("meeting:set", context)).toEqual({ bytes: MAX_MEETING_CONTEXT_BYTES });
  // The same number of characters as the accepted context, but "é" takes two bytes in UTF-8, which
  // makes it one byte too long.
  expect(await page.ask("meeting:set", `é${context.slice(1)}`)).toEqual({
    error: expect.stringContaining("too long"),
  });
  // Only the accepted context warmed the provider; the refused one returned before that step.
  expect(state.warmed).toBe(1);
  const reopened = open();
  reopened.loadMeetingContext();
  expect(reopened.getMeetingContext()).toBe(context);

  const notes = "a".repeat(MAX_NOTES_BYTES);
  await page.ask("notes:set", notes);
  expect(await page.ask("notes:set", `${notes}a`)).toMatchObject({ code: "too_large" });
  expect(await page.ask("notes:get")).toBe(notes);
});
