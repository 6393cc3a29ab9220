// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { NotesCopy } from "./notes-copy.ts";

test("the Copy button shows each press's outcome for its full time", async ({ onTestFinished }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const button = NotesCopy.button(document);
  const bridge = { clipboardWrite: async () => ({ ok: true }) };
  const labelAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return button.getAttribute("aria-label");
  };
  await NotesCopy.run(button, bridge, () => "text");
  expect(await labelAfter(1000)).toBe("Copied");
  await NotesCopy.run(button, bridge, () => Promise.reject(new Error("gone")));
  expect([await labelAfter(1199), await labelAfter(1)]).toEqual(["Couldn’t copy", "Copy"]);
});
