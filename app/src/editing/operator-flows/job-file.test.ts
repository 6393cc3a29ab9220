/*
 * Checks jobFile against one job folder, with the stem "Trip" standing in for the tag that
 * subtitles lack.
 */
import { expect, test } from "vitest";
import { jobFile } from "./job-file.ts";

const DIR = "/Users/ada/Movies/Edits/Trip";

test("only the job's own files are named", () => {
  const types = new Map([[".srt", true]]);
  const check = (file: string) => jobFile(file, DIR, types, "Trip");
  expect(check(`${DIR}/Trip.en.srt`)).toMatchObject({ ok: true, ext: ".srt" });
  // The stem must be followed by a dot; here a space follows it.
  expect(check(`${DIR}/Trip en.srt`)).toEqual({ ok: false, why: "not a file Ottervale wrote" });
  expect(check(`${DIR}/../Trip.en.srt`)).toEqual({ ok: false, why: "not a plain absolute path" });
  expect(check("/other/Trip.en.srt")).toEqual({ ok: false, why: "not in the job's folder" });
});
