/*
 * Tests the store of issued paths by its answers, and once through the channel that feeds it. A
 * hand-set clock drives the expiry case, and the eviction case relies on the order of issuing.
 */
import { resolve } from "node:path";
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { registerFilesIpc } from "./ipc/files.ts";
import { createIssuedPaths } from "./issued-paths.ts";

test("a path expires ten minutes after it was last issued", () => {
  let time = 0;
  const set = createIssuedPaths({ now: () => time });
  set.issue(["/a", "/b"]);
  time = 300_000;
  // Issuing again renews the expiry: /b now ends at 300,000 + 600,000 = 900,000, while /a still
  // ends at 600,000.
  set.issue("/b");
  time = 599_999;
  expect([set.has("/a"), set.has("/b")]).toEqual([true, true]);
  time = 600_000;
  expect([set.has("/a"), set.has("/b"), set.size()]).toEqual([false, true, 1]);
});

test("evicts the oldest paths when full", () => {
  const set = createIssuedPaths();
  const paths = Array.from({ length: 1500 }, (_, i) => `/clip-${i}`);
  expect(set.issue(paths)).toBe(1500);
  expect([set.size(), set.has("/clip-499"), set.has("/clip-500")]).toEqual([1000, false, true]);
  // Moves this path from oldest to newest, so the next one over the limit of 1000 pushes out
  // /clip-501 instead.
  set.issue("/clip-500");
  set.issue("/one-more");
  expect([set.has("/clip-500"), set.has("/clip-501")]).toEqual([true, false]);
});

test("splits a list into issued and other paths", () => {
  const set = createIssuedPaths();
  // Only the first entry is absolute, a string and free of NUL, so the count is 1.
  expect(set.issue(["/films/old/../a.mov", "b.mov", "", "/c\0.mov", 7])).toBe(1);
  expect(set.split(["/films/a.mov", "/films/./a.mov", "/etc/passwd", null])).toEqual({
    ok: [resolve("/films/a.mov"), resolve("/films/a.mov")],
    refused: 2,
  });
  // A bare string is not a list, so it is not even counted as refused.
  expect(set.split("/films/a.mov")).toEqual({ ok: [], refused: 0 });
});

test("only the main window can report a drop", () => {
  const channels = createTestChannels();
  const issuedPaths = createIssuedPaths();
  const { registry, fromTrustedFrame } = channels;
  registerFilesIpc({ channels: registry, fromTrustedFrame, issuedPaths });
  channels.as("overlay").tell("files:issue", "/secret");
  channels.tell("files:issue", "/dropped");
  expect([issuedPaths.has("/secret"), issuedPaths.has("/dropped")]).toEqual([false, true]);
});
