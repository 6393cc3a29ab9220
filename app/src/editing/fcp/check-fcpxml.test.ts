/*
 * Tests the path from an FCPXML file's text to a verdict: reading the declared version, finding
 * the DTD for it, running xmllint and comparing hashes. `check` writes the text to a file and runs
 * the real check on it, with a made-up Final Cut and, where a test needs a certain failure, its
 * own runner. The last group tests how the app itself is found.
 */
import { appendFileSync, mkdirSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { growth } from "#dev/test-kit/growth.ts";
import { pickAdapter } from "#main/platform/index.ts";
import { systemIo } from "#main/platform/io.ts";
import type { Runner } from "#main/platform/types.ts";
import { sha256 } from "#main/shared/values.ts";
import { checkFcpxml } from "./check-fcpxml.ts";
import { fcpxmlVersion } from "./fcpxml-version.ts";
import { findFinalCut } from "./find-final-cut.ts";

describe("the declared version", () => {
  // The version must come from the root element's own attribute. The "]>" within the entity's
  // quotes must not end the document type, and a version inside a comment, another attribute's
  // value or a nested element doesn't count.
  test.each([
    { text: '\ufeff<?xml version="1.0"?>\n<!DOCTYPE fcpxml>\n<fcpxml version="1.10">', is: "1.10" },
    {
      text: `<!-- v --><!DOCTYPE fcpxml [<!ENTITY a "]>">]><fcpxml a="" version = '1.9'/>`,
      is: "1.9",
    },
    { text: '<xmeml version="5.0"><fcpxml version="1.9"/></xmeml>', is: null },
    { text: '<!-- <fcpxml version="1.9"> --><fcpxml>', is: null },
    { text: `<fcpxml note=" version='1.9'">`, is: null },
    { text: '<!DOCTYPE fcpxml><!DOCTYPE fcpxml><fcpxml version="1.9">', is: null },
    { text: '<fcpxml version="../1.9">', is: null },
  ])("$text", ({ text, is }) => {
    expect(fcpxmlVersion(text)).toBe(is);
  });

  test("a hostile document type costs no time", () => {
    // The bracket is never closed and each comment holds a lone quote, so no root is ever reached.
    // The time to find that out must not climb steeply with the length.
    const read = (length: number) =>
      expect(fcpxmlVersion(`<!DOCTYPE fcpxml [${"<!-- ' -->".repeat(length)}`)).toBeNull();
    expect(growth(100_000, read)).toBeLessThan(40);
  });
});

describe("the check", () => {
  const folder = testFolder();
  const GOOD = '<!DOCTYPE fcpxml><fcpxml version="1.11"><library/></fcpxml>';

  const check = (text: string, run?: Runner) => {
    // The space and the percent sign are written differently in a file URL, so a complaint may
    // name the folder in either form, and both must be cut out.
    mkdirSync(folder("100% new cuts"), { recursive: true });
    const file = folder("100% new cuts", "Talk.fcpxml");
    writeFileSync(file, text);
    const finalCut = createFinalCut(folder());
    // A test's own runner replaces only the tools. The app's path stays, so the DTD is found and
    // the runner is reached.
    const apps = run ? pickAdapter("darwin", { run }).apps : finalCut.apps;
    return checkFcpxml(file, { apps, appPath: finalCut.appPath });
  };

  test("passes the bytes that the DTD allows", async () => {
    expect(await check(GOOD)).toMatchObject({ ok: true, version: "1.11", sha256: sha256(GOOD) });
  });

  test("tells what is wrong without the file's folder", async () => {
    const verdict = await check('<fcpxml version="1.11"><clip/></fcpxml>');
    expect(verdict).toMatchObject({ ok: false, why: "invalid" });
    const line = verdict.ok ? "" : verdict.line;
    // Anchored at the start, so any remainder of the folder before the name fails the test.
    expect(line).toMatch(/^Talk\.fcpxml:1: .*clip/);
  });

  test("refuses a file that changed while it was read", async () => {
    const rewriting: Runner = async (program, args, options) => {
      const done = await systemIo().run(program, args, options);
      // The file is the last argument. The space is added after xmllint has passed the file but
      // before the second read, so only the hashes can tell.
      appendFileSync(args.at(-1) ?? "", " ");
      return done;
    };
    expect(await check(GOOD, rewriting)).toMatchObject({ ok: false, why: "changed" });
  });

  test.each([
    { error: { code: "ENOENT" }, why: "no-xmllint" },
    { error: { killed: true, message: "Command failed: xmllint\nstopped" }, why: "timeout" },
  ])("$why", async ({ error, why }) => {
    // Sets the fields on a real Error, as Node does for a program that is missing or was stopped
    // at its time limit.
    const run = () => Promise.reject(Object.assign(new Error(error.message), error));
    expect(await check(GOOD, run)).toMatchObject({ ok: false, why });
  });

  test("a version that this Final Cut doesn't know has no DTD", async () => {
    // A path is formed for 1.13, but no file is there, so xmllint isn't run. `toEqual` also shows
    // that the verdict names no `dtd`.
    expect(await check('<fcpxml version="1.13"/>')).toEqual({
      ok: false,
      why: "no-dtd",
      version: "1.13",
    });
  });
});

describe("the Final Cut that is used", () => {
  const folder = testFolder();

  test("is found whether it runs or not, among known ids only", async () => {
    const { apps, state, bundleId, appPath } = createFinalCut(folder());
    expect(await findFinalCut({ apps })).toEqual({ bundleId, appPath });
    state.running = true;
    expect(await findFinalCut({ apps })).toEqual({ bundleId, appPath });
    // Final Cut is installed and running at this point, so null can only come from the ids given.
    expect(await findFinalCut({ apps, ids: ["com.apple.iMovieApp"] })).toBeNull();
    state.installed = false;
    expect(await findFinalCut({ apps })).toBeNull();
  });
});
