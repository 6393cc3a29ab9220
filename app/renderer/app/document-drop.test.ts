import { beforeEach, expect, test, vi } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import { ComposeDrop } from "#page/lib/dom/compose-drop.ts";
import markup from "../index.html?raw";
import { consumeDropSessionId, giveBackDocument, startDocumentDrop } from "./document-drop.ts";

interface Drag {
  path?: string;
  "text/uri-list"?: string;
  "text/plain"?: string;
}
/** `path`: "" for a file that is not on disk. */
const transfer = ({ path, ...texts }: Drag) => ({
  files: path === undefined ? [] : [{ name: "a.pdf", path }],
  types: path === undefined ? Object.keys(texts) : ["Files"],
  getData: (type: string) => Reflect.get(texts, type) ?? "",
});
const pathForFile = (file: File): string => Reflect.get(file, "path");

test.each<[Drag, string | null]>([
  [{ path: "/home/ann/Old\\papers/lease.pdf" }, "lease.pdf"],
  [{ path: "C:\\Users\\Ann\\lease.pdf" }, "lease.pdf"],
  [{ path: "", "text/uri-list": "# a link\r\nhttps://otter.example:8080/ \r\n" }, "otter.example"],
  [{ path: "" }, null],
  [
    { "text/uri-list": "file:///tmp/x", "text/plain": "HTTP://otter.example/a/b?q=1#c" },
    "otter.example/a/b",
  ],
  [{ "text/plain": "see https://otter.example" }, null],
  [{ "text/plain": "https://otter.example and more" }, null],
])("a drop of %j is shown as %j", (drag, label) => {
  const event = { dataTransfer: transfer(drag) as unknown as DataTransfer };
  const dropped = ComposeDrop.parseDropEvent(event, pathForFile);
  expect(dropped && ComposeDrop.labelFor(dropped)).toBe(label);
});

let answer: object;
const listeners = new Map<string, (payload: object) => void>();
const push = (channel: string, payload: object) => listeners.get(channel)?.(payload);
beforeEach(() => {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  const ov = {
    on: (channel: string, listener: () => void) => void listeners.set(channel, listener),
    pathForFile,
    sessionEpoch: async () => 1,
  };
  const moxel = { ingestDrop: async () => answer };
  Object.assign(window, { ov, moxel } as unknown as MainSurfaces);
  startDocumentDrop();
});

function drop(drag: Drag, on = "#ask"): Event {
  const event = new Event("drop", { bubbles: true, cancelable: true });
  Object.assign(event, { dataTransfer: transfer(drag) });
  document.querySelector(on)?.dispatchEvent(event);
  return event;
}
const chips = () => [...document.querySelectorAll(".drop-chip-label")].map((it) => it.textContent);

test("each question takes the latest document, and a removed one is not used", async () => {
  for (const name of ["a", "b", "c"]) {
    answer = { ok: true, sessionId: name };
    drop({ path: `/docs/${name}.txt` });
    await vi.waitFor(() => expect(chips()).toContain(`${name}.txt`));
  }
  document.querySelector<HTMLElement>(".drop-chip:last-child button")?.click();
  expect([consumeDropSessionId(), chips()]).toEqual(["b", ["a.txt"]]);
  expect([consumeDropSessionId(), consumeDropSessionId()]).toEqual(["a", undefined]);
  expect(document.querySelector<HTMLElement>("#drop-chips")?.hidden).toBe(true);
});

test("a document that a sign-out removed comes back with its question", async () => {
  answer = { ok: true, sessionId: "lease" };
  drop({ path: "/docs/lease.pdf" });
  await vi.waitFor(() => expect(chips()).toEqual(["lease.pdf"]));
  consumeDropSessionId();
  push("auth:changed", { epoch: 2 });
  push("answer:done", { aborted: true });
  giveBackDocument("another");
  expect(chips()).toEqual([]);
  giveBackDocument("lease");
  expect(chips()).toEqual(["lease.pdf"]);
  expect(consumeDropSessionId()).toBe("lease");
});

test("a file may land anywhere on the page, and a link dragged within an answer is left alone", async () => {
  answer = { ok: true, sessionId: "notes" };
  const link = { "text/uri-list": "https://otter.example" };
  expect(drop(link, ".talk-log").defaultPrevented).toBe(false);
  drop({ path: "/docs/notes.txt" }, ".talk-log");
  await vi.waitFor(() => expect(chips()).toEqual(["notes.txt"]));
  expect(consumeDropSessionId()).toBe("notes");
});

test("a question that fails gives its document back to the next one", async () => {
  answer = { ok: true, sessionId: "lease" };
  drop({ path: "/docs/lease.pdf" });
  await vi.waitFor(() => expect(chips()).toEqual(["lease.pdf"]));
  consumeDropSessionId();
  push("answer:error", {});
  expect([chips(), consumeDropSessionId()]).toEqual([["lease.pdf"], "lease"]);
  push("answer:done", {});
  push("answer:error", {}); // of a later question, without a document
  expect(chips()).toEqual([]);
});

test("a document that takes a while is shown as being read", async () => {
  let finish: (result: object) => void = () => {};
  answer = new Promise<object>((done) => (finish = done));
  drop({ path: "/docs/long.pdf" });
  const status = () => document.querySelector("#set-status")?.textContent;
  await vi.waitFor(() => expect(status()).toBe("Reading long.pdf…"));
  finish({ ok: true, sessionId: "long" });
  await vi.waitFor(() => expect([status(), chips()]).toEqual(["", ["long.pdf"]]));
  expect(consumeDropSessionId()).toBe("long");
});

test.each([
  [{ reason: "not-handed-over" }, "Drop rejected: not-handed-over"],
  [
    { reason: "threw", detail: "pdf-extract-failed:locked" },
    "Drop rejected: it is protected by a password",
  ],
  [
    { reason: "threw", detail: "pdf-extract-failed:no-tool" },
    "Drop rejected: this version can’t read PDFs. Save it as a Word or text file first",
  ],
  [{ reason: "threw", detail: "ENOENT: no such file" }, "Drop rejected: it could not be read"],
  [
    { reason: "threw", detail: "http-403" },
    "Drop rejected: the website doesn’t let me read that page",
  ],
])("a document refused with %j is reported, and selected words are not", async (refusal, told) => {
  answer = { ok: false, ...refusal };
  expect(drop({ "text/plain": "some words" }).defaultPrevented).toBe(true);
  drop({ path: "/etc/passwd" });
  const shown = (where: string) => document.querySelector(where)?.textContent ?? "";
  const notices = () => shown("#set-status") + shown("#notice p"); // a long message goes to the notice
  await vi.waitFor(() => expect(notices()).toBe(told));
  expect(chips()).toEqual([]);
});

test("an account sees no document of the one before, not even one that was still being read", async () => {
  const dropped = (name: string) => {
    answer = { ok: true, sessionId: name };
    drop({ path: `/docs/${name}` });
  };
  dropped("read.txt");
  await vi.waitFor(() => expect(chips()).toEqual(["read.txt"]));
  push("auth:changed", { epoch: 1 });
  expect(chips()).toEqual(["read.txt"]);
  dropped("late.txt");
  push("auth:changed", { epoch: 2 });
  dropped("own.txt");
  await vi.waitFor(() => expect(chips()).toContain("own.txt"));
  expect(chips()).toEqual(["own.txt"]);
});
