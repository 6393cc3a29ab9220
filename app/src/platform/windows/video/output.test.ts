import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createOutput, partFiles } from "./output.ts";

const folder = testFolder();
const bytes = (text: string) => new TextEncoder().encode(text);
const placed = () => readdirSync(folder());

test("the head goes before the body, and nothing is left beside the movie", async () => {
  writeFileSync(partFiles(folder("Trip.mp4")).payload, "of a killed export");
  const output = createOutput(folder("Trip.mp4"));
  expect(output.check(10)).toEqual({ ok: true });
  output.append(bytes("body, "));
  output.append(new DataView(bytes("__more").buffer, 2));
  expect(placed()).toEqual([".Trip.partial-payload"]);
  expect(await output.finish(bytes("head, "))).toEqual({ ok: true, bytes: 16 });
  output.close();
  expect(readFileSync(folder("Trip.mp4"), "utf8")).toBe("head, body, more");
  expect(placed()).toEqual(["Trip.mp4"]);
});

const noLinks = () => {
  throw Object.assign(new Error("not permitted"), { code: "EPERM" });
};

test.each([
  { volume: "any volume", options: {} },
  { volume: "a memory card, which has no links", options: { link: noLinks } },
])("on $volume a movie never overwrites another", async ({ options }) => {
  const output = createOutput(folder("Trip.mp4"), options);
  output.check(0);
  output.append(bytes("body"));
  writeFileSync(folder("Trip.mp4"), "the user's own");
  expect(await output.finish(bytes("head"))).toMatchObject({ ok: false, code: "out_exists" });
  expect(readFileSync(folder("Trip.mp4"), "utf8")).toBe("the user's own");
  expect(createOutput(folder("Trip.mp4")).check(0)).toMatchObject({ code: "out_exists" });

  const other = createOutput(folder("Other.mp4"), options);
  other.check(0);
  other.append(bytes("body"));
  expect(await other.finish(bytes("head"))).toEqual({ ok: true, bytes: 8 });
  expect(placed()).toEqual(["Other.mp4", "Trip.mp4"]);
});

test("a job that ends while its movie is joined leaves nothing", async () => {
  const output = createOutput(folder("Trip.mp4"), { link: noLinks });
  output.check(0);
  output.append(new Uint8Array(9 * 1024 * 1024));
  const joined = output.finish(bytes("head"));
  expect(output.check(0)).toMatchObject({ code: "out_unwritable" }); // the parts are in use
  output.close();
  expect(await joined).toMatchObject({ ok: false });
  expect(placed()).toEqual([]);
});

test.each([
  { error: "ENOSPC", code: "disk_full" },
  { error: "EIO", code: "out_unwritable" },
])("a disk that fails with $error while the movie is made gives $code", ({ error, code }) => {
  const write = () => {
    throw Object.assign(new Error("write"), { code: error });
  };
  const output = createOutput(folder("Trip.mp4"), { write });
  output.check(0);
  expect(output.append(bytes("body"))).toMatchObject({ ok: false, code });
  output.close();
  expect(placed()).toEqual([]);
});

test("reports an unwritable destination before writing anything", () => {
  const needed = Number.MAX_SAFE_INTEGER;
  const full = { ok: false, code: "disk_full", message: "not enough space", needed };
  expect(createOutput(folder("Trip.mp4")).check(needed)).toEqual(full);
  expect(createOutput(folder("gone", "Trip.mp4")).check(0)).toMatchObject({
    code: "out_unwritable",
  });
  expect(() => createOutput(folder("Trip.mp4")).append(bytes("x"))).toThrow("no payload");
  expect(existsSync(folder("gone"))).toBe(false);
  expect(placed()).toEqual([]);
});
