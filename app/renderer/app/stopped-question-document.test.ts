/*
 * Follows one dropped document through two questions. The drop on the ask box shows a chip, the
 * first question takes the document and the chip goes, and stopping that question brings the chip
 * back, so the next question gets the same file. The page repaints because `changed` passes the
 * waiting files to the listeners that it registered.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { createAttachedFiles } from "#main/knowledge/ingest/attached-files.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { startDocumentDrop } from "./document-drop.ts";

test("a question that is stopped gives its document back to the next one", async () => {
  const clock = createTestClock();
  const questions = createQuestions(clock);
  const listeners: ((payload: object) => void)[] = [];
  const files = createAttachedFiles({
    clock,
    questions,
    read: async () => "The lease ends in May.",
    changed: () => listeners.forEach((listener) => listener({ files: files.waiting() })),
  });
  const ov = {
    // The channel is ignored, so a listener gets the file list whatever it subscribed to.
    on: (_channel: string, listener: () => void) => void listeners.push(listener),
    pathForFile: () => "/docs/lease.pdf",
    attachedList: async () => files.waiting(),
  };
  const moxel = { ingestDrop: files.attach };
  openMainWindow({ ov, moxel });
  startDocumentDrop();
  const dropped = new Event("drop", { bubbles: true, cancelable: true });
  const dataTransfer = { files: [{ name: "lease.pdf" }], types: ["Files"], getData: () => "" };
  document.querySelector("#ask")?.dispatchEvent(Object.assign(dropped, { dataTransfer }));
  const chips = () =>
    [...document.querySelectorAll(".drop-chip-label")].map((it) => it.textContent);
  // Reading the file is asynchronous, so the chip isn't there yet when `dispatchEvent` returns.
  await vi.waitFor(() => expect(chips()).toEqual(["lease.pdf"]));

  const question = questions.open({ by: "typing", words: "When does the leese end?" });
  questions.answering(question);
  await files.forQuestion(question);
  expect(chips()).toEqual([]);
  questions.stop(question);
  files.ended(question);
  expect(chips()).toEqual(["lease.pdf"]);
  expect(await files.forQuestion({ id: "next" })).toMatchObject([{ name: "lease.pdf" }]);
});
