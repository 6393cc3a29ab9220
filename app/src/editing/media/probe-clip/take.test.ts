/*
 * Checks that takeOf groups chapters, orders them and finds the proxy from names alone, whatever
 * their case, and that shortened ids stay distinct.
 */
import { expect, test } from "vitest";
import { takeOf } from "./take.ts";

// GH010123 stays out because its prefix gives another take id. GP01 is chapter 2, since GOPR is
// the first.
test.each([
  {
    file: "/card/GX020123.MP4",
    siblings: ["gx030123.mp4", "GX020123.MP4", "GH010123.MP4", "GX010123.MP4", "GL020123.LRV"],
    take: {
      id: "gx-0123",
      chapters: ["GX010123.MP4", "GX020123.MP4", "gx030123.mp4"],
      proxy: "GL020123.LRV",
    },
  },
  {
    file: "/card/GP010042.MP4",
    siblings: ["GP020042.MP4", "GP010042.LRV", "GP010042.MP4", "GOPR0042.MP4"],
    take: {
      id: "gopr-0042",
      chapters: ["GOPR0042.MP4", "GP010042.MP4", "GP020042.MP4"],
      proxy: "GP010042.LRV",
    },
  },
  {
    file: "/card/GX010123.MP4",
    siblings: null,
    take: { id: "gx-0123", chapters: ["GX010123.MP4"], proxy: null },
  },
  {
    file: "/trip/Beach Day.MOV",
    siblings: ["Beach Day.MOV", "Beach Day.lrv"],
    take: { id: "beach day", chapters: ["Beach Day.MOV"], proxy: "Beach Day.lrv" },
  },
])("the take of $file", ({ file, siblings, take }) => {
  expect(takeOf(file, siblings)).toEqual({ ...take, from: "filename" });
});

test("two long names that begin alike stay two takes", () => {
  // Each name has 150 characters, over the limit of 128. The id keeps 111, a hyphen and 16 digits
  // of a digest of the whole name, which tells them apart.
  const [a, b] = ["a", "b"].map((end) => takeOf(`${"x".repeat(149)}${end}.mov`, null).id);
  expect(a).toHaveLength(128);
  expect(a).not.toBe(b);
});
