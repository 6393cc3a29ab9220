/*
 * Tests the decision whether a native helper may run, with a real file in a test folder but a
 * stubbed codesign. Each case builds a gate through `setUp`, overriding only the dependencies that
 * matter to it, and then calls `verify` or `appTeamId`. The stub's answers steer the gate: a team
 * in the details leads to a signature check by team, no team leads to the pin and the processor's
 * slice. Later cases count reads of the helper and rewrite it, to show when a cached pass holds.
 */
import { createHash } from "node:crypto";
import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createNativeIntegrity, type IntegrityDeps, type ToolRun } from "./native-integrity.ts";

const folder = testFolder();
const sha = (text: string) => createHash("sha256").update(text).digest("hex");
/**
 * Succeeds but names no team, so in a packaged Mac build it leads to the pin check, as `adhoc`
 * does.
 */
const good = { status: 0, stderr: "" };
const adhoc = { status: 0, stderr: "Signature=adhoc\nTeamIdentifier=not set\n" };
const ofTeam = { status: 0, stderr: "Authority=x\nTeamIdentifier=AB12CD34EF\n" };

/**
 * A string in `pins` is written as it is, so "{" gives a manifest that cannot be parsed; an object
 * is written as JSON.
 */
function setUp(over: Partial<IntegrityDeps>, pins: Record<string, unknown> | string = {}) {
  const helper = folder("bin", "ax-reader");
  mkdirSync(folder("bin"), { recursive: true });
  writeFileSync(helper, "helper");
  const manifest = typeof pins === "string" ? pins : JSON.stringify(pins);
  // Development, Mac and Windows rules each read a different manifest, so all three get the same
  // pins.
  for (const name of [".native-hashes.json", ".native-hashes.win32.json", "bin/.hashes.json"]) {
    writeFileSync(folder(name), manifest);
  }
  const readFile = vi.fn<(path: string) => Buffer>((path) => readFileSync(path));
  const gate = createNativeIntegrity({
    platform: "darwin",
    arch: "arm64",
    execPath: "/Applications/Ottervale.app/Contents/MacOS/Ottervale",
    pinsFolder: folder(),
    packaged: () => true,
    run: () => good,
    // Includes the content, so a rewrite of equal length, such as "helper" to "HELPER", changes
    // the identity without depending on the clock.
    identity: (path) => `${statSync(path).ino}:${readFileSync(path, "utf8")}`,
    readFile,
    ...over,
  });
  return { gate, helper, readFile };
}

/** A stub codesign that responds according to its first argument. */
function codesign(answers: { details: ToolRun; verify?: ToolRun }) {
  // The gate calls codesign with "-dv" to learn the team and with "--verify" to check the helper;
  // without a `verify` answer the check succeeds.
  return vi.fn<IntegrityDeps["run"]>((_tool, [what]) =>
    what === "-dv" ? answers.details : (answers.verify ?? good),
  );
}

const pinned = { "ax-reader": sha("helper") };
const other = { "ax-reader": sha("other") };
const bad = { status: 1, stderr: "" };
// An unlisted helper runs in development but not on Windows, and an unreadable manifest counts as
// unlisted. A listed hash must match in every build that reads pins, and the comparison is
// case-sensitive. A build signed by a team does not consult the pins, so its result depends on
// `verify` alone.
test.each([
  { build: "development, unlisted", packaged: false, pins: {}, runs: true },
  { build: "development, no readable list", packaged: false, pins: "{", runs: true },
  { build: "development, listed with other bytes", packaged: false, pins: other, runs: false },
  { build: "Windows, listed", platform: "win32", pins: pinned, runs: true },
  { build: "Windows, unlisted", platform: "win32", pins: {}, runs: false },
  { build: "Windows, no readable list", platform: "win32", pins: "{", runs: false },
  {
    build: "Windows, upper case",
    platform: "win32",
    pins: { "ax-reader": sha("helper").toUpperCase() },
    runs: false,
  },
  { build: "ad-hoc, pinned and its slice signed", pins: pinned, details: adhoc, runs: true },
  { build: "ad-hoc, signed but not pinned", pins: {}, details: adhoc, runs: false },
  {
    build: "ad-hoc, pinned but not signed",
    pins: pinned,
    details: adhoc,
    verify: bad,
    runs: false,
  },
  {
    build: "ad-hoc on a strange processor",
    pins: pinned,
    details: adhoc,
    arch: "ppc",
    runs: false,
  },
  { build: "signed, same team", pins: {}, details: ofTeam, runs: true },
  {
    build: "signed, pinned but of another team",
    pins: pinned,
    details: ofTeam,
    verify: bad,
    runs: false,
  },
])(
  "$build: $runs",
  ({ packaged = true, pins, runs, platform = "darwin", arch = "arm64", ...o }) => {
    const run = codesign({ details: o.details ?? good, ...(o.verify && { verify: o.verify }) });
    const { gate, helper } = setUp({ packaged: () => packaged, platform, arch, run }, pins);
    expect(gate.verify(helper)).toBe(runs);
  },
);

test("verifies the signature by team or by the slice that will run", () => {
  for (const { details, asked } of [
    {
      details: ofTeam,
      asked: '-R=anchor apple generic and certificate leaf[subject.OU] = "AB12CD34EF"',
    },
    { details: adhoc, asked: "--arch,arm64" },
  ]) {
    const run = codesign({ details });
    const { gate, helper } = setUp({ run }, pinned);
    gate.verify(helper);
    // The team is asked for first, so the last call is the check of the helper. Joining with
    // commas makes the two arguments "--arch" and "arm64" read as "--arch,arm64".
    expect(run.mock.lastCall?.[1].join()).toBe(`--verify,--strict,${asked},${helper}`);
  }
});

test("retries a codesign that timed out, but not one that refused", () => {
  // A null status means that the run did not finish. That answer is not cached, so the next call
  // asks codesign again.
  const run = vi.fn<IntegrityDeps["run"]>(() => ({ status: null, stderr: "" }));
  const { gate } = setUp({ run });
  expect(gate.appTeamId()).toBeNull();
  run.mockReturnValue(ofTeam);
  expect(gate.appTeamId()).toBe("AB12CD34EF");
  run.mockReturnValue(bad);
  // The team is cached by now, so the failing answer is never requested.
  expect(gate.appTeamId()).toBe("AB12CD34EF");
});

test("an unchanged helper is tested once on a Mac, at every start on Windows, and again once rewritten", () => {
  const mac = setUp({ run: codesign({ details: adhoc }) }, pinned);
  expect([mac.gate.verify(mac.helper), mac.gate.verify(mac.helper)]).toEqual([true, true]);
  // The manifest is read through the same spy, so only reads of the helper count. The second call
  // finds the same identity and returns before hashing.
  expect(mac.readFile.mock.calls.filter(([path]) => path === mac.helper)).toHaveLength(1);
  writeFileSync(mac.helper, "HELPER");
  expect(mac.gate.verify(mac.helper)).toBe(false);

  const windows = setUp({ platform: "win32" }, pinned);
  expect([windows.gate.verify(windows.helper), windows.gate.verify(windows.helper)]).toEqual([
    true,
    true,
  ]);
  // Passes are not stored on Windows, so each call hashes the helper again.
  expect(windows.readFile.mock.calls.filter(([path]) => path === windows.helper)).toHaveLength(2);
});

test("a helper that is missing, or swapped while it is tested, does not run", () => {
  const { gate, helper } = setUp({ run: codesign({ details: ofTeam }) });
  // Reading the identity of a missing file throws, which `verify` turns into false.
  expect(gate.verify(folder("bin", "gone"))).toBe(false);
  const swapping = setUp({
    run: (_tool, [what]) => {
      // Writes after the first identity was taken, while codesign still reports success. Only the
      // second identity comparison can refuse this helper.
      if (what === "--verify") writeFileSync(helper, "swapped");
      return ofTeam;
    },
  });
  expect(swapping.gate.verify(helper)).toBe(false);
});
