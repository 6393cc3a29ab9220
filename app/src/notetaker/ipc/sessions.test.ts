/*
 * Runs the saved-discussion channels against real sessions and records in a test folder. The rig's
 * state holds what a test may change while it runs (epoch, folder, whether sealing works) and what
 * it reads back (dropped index entries, notices about failed saves). A save goes from the channel
 * through the epoch check to the records and then to the folder, so a test can make it fail at
 * either end.
 */
import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createRecords } from "../recording/records.ts";
import { createSessions } from "../sessions.ts";
import { registerSessionsIpc } from "./sessions.ts";

const folder = testFolder();

function rig() {
  const channels = createTestChannels();
  const secureStore = createTestSecureStore("ada");
  const state = {
    epoch: 2,
    dropped: 0,
    unsaved: [] as string[],
    folder: folder(),
    canSeal: true,
  };
  // Answers from the state at each call, so sealing can be switched off and on between two saves
  // of one rig.
  vi.spyOn(secureStore, "isEncryptionAvailable").mockImplementation(() => state.canSeal);
  const sessions = createSessions({ secureStore, baseDir: () => state.folder });
  const records = createRecords({
    clock: createTestClock(),
    sessions,
    discussions: { byId: () => undefined },
    isRecording: () => false,
    provider: () => "test",
    saved: () => {},
    unsaved: (why) => void state.unsaved.push(why),
  });
  registerSessionsIpc({
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    sessions,
    records,
    meetingIndex: { invalidate: () => void (state.dropped += 1) },
    getEpoch: () => state.epoch,
  });
  return { page: channels, state };
}

test("a discussion is saved, listed, opened and deleted, and the search forgets it", async () => {
  const { page, state } = rig();
  const aiNotes = "## Next steps\n- **You** call Ana";
  // Object() lets the id be read from a reply of unknown type, and a null reply would give an
  // undefined id instead of throwing.
  const { id } = Object(await page.ask("session:save", { aiNotes, epoch: 2 }));
  expect(await page.ask("session:list")).toMatchObject([{ id, title: "You call Ana" }]);
  // A limit of 0 is a number and is passed on as it is; it is not taken for a missing limit.
  expect(await page.ask("session:list", 0)).toEqual([]);
  expect(await page.ask("session:load", id)).toMatchObject({ aiNotes });
  expect(await page.ask("session:load", id)).not.toHaveProperty("epoch");
  expect(await page.ask("commitments:open", { mine: true })).toMatchObject([
    { text: "You call Ana" },
  ]);
  // The second delete finds nothing and answers false, which is why the index is told once and not
  // twice below.
  expect([await page.ask("session:delete", id), await page.ask("session:delete", id)]).toEqual([
    true,
    false,
  ]);
  expect(await page.ask("session:list")).toEqual([]);
  expect(state.dropped).toBe(1);
});

test.each(["write-failed", "secure-storage-unavailable"])(
  "tells the user once that nothing can be saved (%s), and again after a save has worked",
  async (why) => {
    const { page, state } = rig();
    // Kept before the loop starts to overwrite state.folder, so that the one working save has a
    // place to go.
    const { folder: good } = state;
    const full = folder("full");
    // Puts a file where a folder is expected, so writing below that path fails.
    writeFileSync(full, "");
    // The first failure is told, the next two are silent, the success resets this, and the last
    // failure is told again: two notices from four failures.
    const attempts = [false, false, false, true, false];
    for (const works of attempts) {
      if (why === "write-failed") state.folder = works ? good : full;
      else state.canSeal = works;
      // A failed save may reject; only the notices are counted here.
      await page.ask("session:save", { notes: "Launch", epoch: 2 }).catch(() => null);
    }
    expect(state.unsaved).toEqual([why, why]);
  },
);

test("a save made for the previous account is written nowhere", async () => {
  const { page } = rig();
  // The rig is at epoch 2, so a save marked 1 is turned down before it reaches the records.
  expect(await page.ask("session:save", { notes: "Launch", epoch: 1 })).toEqual({
    persisted: false,
    reason: "account-changed",
  });
  expect(await page.ask("session:list")).toEqual([]);
});
