/*
 * Tests the pickers and their option builder without a real panel or real time. A rig hands
 * `createFilePanels` a fake dialog whose answers stay pending until a test settles them, and a
 * clock that moves when a test advances it. Each test can therefore hold a panel open, look at the
 * state in between, then end it by an answer, a failure, a yield or a timeout.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import type { Shell } from "#main/shell/contract.ts";
import { createFilePanels, PICK_WAIT_MS, pickerOptions } from "./file-panels.ts";

function rig() {
  const clock = createTestClock();
  // One entry per opened panel, in the order of the `showPicker` calls, so `answers[0]` belongs to
  // the first.
  const answers: ReturnType<typeof deferred<{ canceled: boolean; filePaths: string[] }>>[] = [];
  const showOpenDialog = vi.fn((_options: object) => {
    const answer = deferred<{ canceled: boolean; filePaths: string[] }>();
    answers.push(answer);
    return answer.promise;
  });
  // Throws so that each picker test also shows that a failed focus doesn't keep the panel from
  // opening.
  const focus = vi.fn(() => {
    throw new Error("not now");
  });
  const shell = { app: { focus }, dialog: { showOpenDialog } };
  const returnFront = vi.fn();
  return {
    clock,
    answers,
    showOpenDialog,
    focus,
    returnFront,
    ...createFilePanels({ shell: shell as unknown as Shell, clock, returnFront }),
  };
}

test("comes to the front first and leaves it again, and opens even if it can't", async () => {
  const { showPicker, focus, returnFront, showOpenDialog, answers } = rig();
  const picked = showPicker({ title: "Choose the song for your film" });
  expect(focus).toHaveBeenCalledWith({ steal: true });
  // An open panel shows no title on macOS.
  const title = "Choose the song for your film";
  expect(showOpenDialog).toHaveBeenCalledWith({ title, message: title });
  answers[0]?.resolve({ canceled: false, filePaths: ["/song.mp3"] });
  // Must come before the `await`: the answer is in, but the picker's `finally` hasn't run yet.
  expect(returnFront).not.toHaveBeenCalled();
  expect(await picked).toEqual({ canceled: false, filePaths: ["/song.mp3"] });
  expect(returnFront).toHaveBeenCalledOnce();
});

test("only the panels of requests give way when the user moves on", async () => {
  const { showPicker, pickerOpen, yieldPickers, answers } = rig();
  const clicked = showPicker(pickerOptions("recording"));
  const spoken = showPicker(pickerOptions("recording"), { yields: true });
  // Both panels are open, but the first was opened without `yields`, so one gives way and not two.
  expect(yieldPickers()).toBe(1);
  expect(await spoken).toEqual({ canceled: true, filePaths: [], yielded: true });
  expect([yieldPickers(), pickerOpen()]).toEqual([0, true]);
  // The clicked panel is still in its race, so its failure reaches the caller. The count of open
  // panels must drop then too.
  answers[0]?.reject(new Error("no window server"));
  await expect(clicked).rejects.toThrow("no window server");
  expect(pickerOpen()).toBe(false);
});

// Neither value is a finite wait above zero, so `PICK_WAIT_MS` applies. Taking 0 as it stands
// would cancel the panel at once.
test.each([0, Number.NaN])(
  "a panel that never answers is cancelled after its wait (%s)",
  async (waitMs) => {
    const { showPicker, pickerOpen, clock } = rig();
    const picked = showPicker(pickerOptions("music"), { waitMs });
    // At 599,999 ms the panel is still open; one more millisecond cancels it.
    await clock.advance(PICK_WAIT_MS - 1);
    expect(pickerOpen()).toBe(true);
    await clock.advance(1);
    expect(await picked).toEqual({ canceled: true, filePaths: [], unanswered: true });
  },
);

test("offers what this system can decode", () => {
  const offered = (isWindows: boolean) => pickerOptions("music", "", isWindows).filters;
  expect(offered(false)).toMatchObject([{ extensions: expect.arrayContaining(["caf", "aac"]) }]);
  const everywhere = ["m4a", "mp3", "wav", "aif", "aiff"];
  // Compared in full, so `caf` and `aac` must be gone and the order of the other five kept.
  expect(offered(true)).toEqual([{ name: "Audio", extensions: everywhere }]);
});
