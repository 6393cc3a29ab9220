import { expect, test, vi } from "vitest";
import {
  button,
  editing,
  hashOf,
  pushEvent,
  status,
  useVideoEdits,
} from "#dev/test-kit/page/video-edits.chromium.ts";

useVideoEdits();

test("no cutaway is placed that was not turned on", async () => {
  const rows = ["B1", "B2", "B3"].map((id) => ({
    id,
    word: "the old boat",
    clip: "Harbour.mov",
    at: "0:12",
    length: "2.5 s",
    seen: "A boat leaves the harbour",
    sound: "picture only",
  }));
  editing.brollView.mockResolvedValue({ ok: true, runId: "run-1", hash: hashOf("c"), rows });
  editing.brollAnswer.mockResolvedValue({ ok: true });
  pushEvent({ type: "broll-open", runId: "run-1" });
  await expect.element(button("Use selected")).toBeDisabled();
  const reads = editing.brollView.mock.calls.length;
  for (const id of ["B3", "B1"]) await button(`Use ${id}, “the old boat”`).click();
  pushEvent({ type: "broll-open", runId: "run-1" }); // “Choose…” was tapped again
  await vi.waitUntil(() => editing.brollView.mock.calls.length > reads);
  await new Promise((resolve) => setTimeout(resolve));
  await button("Use these 2").click();
  expect(editing.brollAnswer.mock.calls).toEqual([
    [{ runId: "run-1", hash: hashOf("c"), accept: ["B1", "B3"] }],
  ]);
  await vi.waitUntil(() => status() === "Placing your cutaways. The edit goes on.");
});
