/*
 * Checks that buildStills turns down a picture over the pixel or the byte limit and still returns
 * the good one beside it, with a fake decoder writing the files.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { jpeg } from "#dev/test-kit/video/jpeg-header.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { Platform } from "#main/platform/types.ts";
import { buildStills } from "./index.ts";

const folder = testFolder();

test("takes no still that is larger than asked", async () => {
  const decode: Platform["video"]["decode"] = async (_kind, { outFile = "" }) => {
    // With no limits asked, 640 pixels and 60,000 bytes are the most allowed: 700 is too wide,
    // 60,001 is one byte over, and still-2 just fits.
    writeFileSync(`${outFile}/still-0.jpg`, jpeg([700, 400], 1000));
    writeFileSync(`${outFile}/still-1.jpg`, jpeg([640, 400], 60_001));
    writeFileSync(`${outFile}/still-2.jpg`, jpeg([640, 400], 60_000));
    return { ok: true, stdout: JSON.stringify([0, 1, 2].map((i) => ({ at: [i, 25] }))) };
  };
  const deps = { platform: { video: { decode } }, tmpdir: folder() };
  const error = "the still is not a whole picture";
  expect(await buildStills("/a.mov", [0, 1, 2], deps, { fps: 25 })).toMatchObject({
    stills: [{ error }, { error }, { frame: 2, at: 2, bytes: 60_000 }],
  });
});
