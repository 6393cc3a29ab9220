import { expect, test, vi } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import markup from "../index.html?raw";
import { consumeDropSessionId, startDocumentDrop } from "./document-drop.ts";

test("a question that is stopped gives its document back to the next one", async () => {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  const listeners = new Map<string, (payload: object) => void>();
  const ov = {
    on: (channel: string, listener: () => void) => void listeners.set(channel, listener),
    pathForFile: () => "/docs/lease.pdf",
    sessionEpoch: async () => 1,
  };
  const moxel = { ingestDrop: async () => ({ ok: true, sessionId: "lease" }) };
  Object.assign(window, { ov, moxel } as unknown as MainSurfaces);
  startDocumentDrop();
  const dropped = new Event("drop", { bubbles: true, cancelable: true });
  const dataTransfer = { files: [{ name: "lease.pdf" }], types: ["Files"], getData: () => "" };
  document.querySelector("#ask")?.dispatchEvent(Object.assign(dropped, { dataTransfer }));
  const chips = () =>
    [...document.querySelectorAll(".drop-chip-label")].map((it) => it.textContent);
  await vi.waitFor(() => expect(chips()).toEqual(["lease.pdf"]));

  consumeDropSessionId(); // "When does the leese end?"
  listeners.get("answer:done")?.({ aborted: true });
  expect([chips(), consumeDropSessionId()]).toEqual([["lease.pdf"], "lease"]);
});
