import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { cleanFeed, readFeed } from "./feed.ts";

const folder = testFolder();

test.each([
  [" https://updates.example/app ", "https://updates.example/app/"],
  ["https://updates.example/", "https://updates.example/"],
  ["http://updates.example/", null],
  ["https://ann:secret@updates.example/", null],
  ["https://updates.INVALID./", null],
  ["https://invalid/", null],
  ["", null],
  [undefined, null],
])("%s is the feed %s", (address, feed) => {
  expect(cleanFeed(address)).toBe(feed);
});

test("reads the feed from the packaged configuration only", () => {
  const write = (text: string) => writeFileSync(folder("app-update.yml"), text);
  write("provider: generic\nurl: https://updates.example/mac\nupdaterCacheDirName: ottervale\n");
  expect(readFeed(folder())).toBe("https://updates.example/mac/");
  write("provider: github\nurl: https://updates.example/mac\n");
  expect(readFeed(folder())).toBeNull();
  write("url: [");
  expect(readFeed(folder())).toBeNull();
  expect(readFeed(null)).toBeNull();
});
