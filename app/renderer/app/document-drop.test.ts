import { beforeEach, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { createAttachedFiles } from "#main/knowledge/ingest/attached-files.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { ComposeDrop } from "#page/lib/dom/compose-drop.ts";
import { startDocumentDrop } from "./document-drop.ts";

interface Drag {
  path?: string;
  /** The path of a second file. */
  and?: string;
  "text/uri-list"?: string;
  "text/plain"?: string;
}
/** `path`: "" for a file that is not on disk. */
const transfer = ({ path, and, ...texts }: Drag) => ({
  files: [path, and].flatMap((it) => (it === undefined ? [] : { name: "a.pdf", path: it })),
  types: path === undefined ? Object.keys(texts) : ["Files"],
  getData: (type: string) => Reflect.get(texts, type) ?? "",
});
const pathForFile = (file: File): string => Reflect.get(file, "path");

test.each<[Drag, string[]]>([
  [{ path: "/home/ann/Old\\papers/lease.pdf", and: "/map.pdf" }, ["lease.pdf", "map.pdf"]],
  [{ path: "C:\\Users\\Ann\\lease.pdf" }, ["lease.pdf"]],
  [
    { path: "", "text/uri-list": "# a link\r\nhttps://otter.example:8080/ \r\n" },
    ["otter.example"],
  ],
  [{ path: "" }, []],
  [
    { "text/uri-list": "file:///tmp/x", "text/plain": "HTTP://otter.example/a/b?q=1#c" },
    ["otter.example/a/b"],
  ],
  [{ "text/plain": "see https://otter.example" }, []],
  [{ "text/plain": "https://otter.example and more" }, []],
])("a drop of %j is shown as %j", (drag, labels) => {
  const event = { dataTransfer: transfer(drag) as unknown as DataTransfer };
  expect(ComposeDrop.parseDropEvent(event, pathForFile).map(ComposeDrop.labelFor)).toEqual(labels);
});

let answer: object;
let attached: string[];
let removed: string[];
beforeEach(() => {
  attached = [];
  removed = [];
  const ov = {
    pathForFile,
    attachedList: async () => [{ id: "1", kind: "file", payload: "/docs/lease.pdf" }],
    attachedRemove: (id: string) => void removed.push(id),
  };
  const moxel = {
    async ingestDrop({ payload }: { payload: string }) {
      attached.push(payload);
      return answer;
    },
  };
  openMainWindow({ ov, moxel });
  startDocumentDrop();
});

function drop(drag: Drag, on = "#ask"): Event {
  const event = new Event("drop", { bubbles: true, cancelable: true });
  Object.assign(event, { dataTransfer: transfer(drag) });
  document.querySelector(on)?.dispatchEvent(event);
  return event;
}
const chips = () => [...document.querySelectorAll(".drop-chip-label")].map((it) => it.textContent);

test("shows the documents that wait for the next question, and removes one", async () => {
  await vi.waitFor(() => expect(chips()).toEqual(["lease.pdf"]));
  const page = { id: "2", kind: "url", payload: "https://otter.example/a" };
  push("attached:changed", { files: [{ id: "1", kind: "file", payload: "/map.pdf" }, page] });
  expect(chips()).toEqual(["map.pdf", "otter.example/a"]);
  document.querySelector<HTMLElement>(".drop-chip:last-child button")?.click();
  expect(removed).toEqual(["2"]);
  push("attached:changed", { files: [] });
  expect([chips(), document.querySelector<HTMLElement>("#drop-chips")?.hidden]).toEqual([[], true]);
});

test("a question that is stopped gives its document back to the next one", async () => {
  const clock = createTestClock();
  const questions = createQuestions(clock);
  const files = createAttachedFiles({
    clock,
    questions,
    read: async () => "The harbour is in the north.",
    changed: () => push("attached:changed", { files: files.waiting() }),
  });
  Object.assign(window.moxel, { ingestDrop: files.attach });
  drop({ path: "/docs/map.pdf" });
  await vi.waitFor(() => expect(chips()).toEqual(["map.pdf"]));

  const question = questions.open({ by: "typing", words: "Where is the harbor?" });
  questions.answering(question);
  await files.forQuestion(question);
  expect(chips()).toEqual([]);
  questions.stop(question);
  files.ended(question);
  expect(chips()).toEqual(["map.pdf"]);
  expect(await files.forQuestion({ id: "next" })).toMatchObject([{ name: "map.pdf" }]);
});

test("files may land anywhere on the page, and a link dragged within an answer is left alone", () => {
  const link = { "text/uri-list": "https://otter.example" };
  expect(drop(link, ".talk-log").defaultPrevented).toBe(false);
  drop({ path: "/docs/notes.txt", and: "/docs/map.pdf" }, ".talk-log");
  expect(attached).toEqual(["/docs/notes.txt", "/docs/map.pdf"]);
});

test("a document that takes a while is shown as being read", async () => {
  let finish: (result: object) => void = () => {};
  answer = new Promise<object>((done) => (finish = done));
  drop({ path: "/docs/long.pdf" });
  const status = () => document.querySelector("#set-status")?.textContent;
  await vi.waitFor(() => expect(status()).toBe("Reading long.pdf…"));
  finish({ ok: true });
  await vi.waitFor(() => expect(status()).toBe(""));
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
  expect(attached).toEqual(["/etc/passwd"]);
});
