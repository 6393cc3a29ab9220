/*
 * Checks how the machine's id is read on Linux, macOS and Windows, and that `scrubBuffer` wipes a
 * buffer. Most tests pass in their own clock, reader or runner, so they need neither the real
 * system nor a real wait. The Windows reader returns only an id or null, and the reason for a null
 * is fetched afterwards with `lastWindowsIdFailure`, which therefore has to be read before the
 * next call. One test starts a shell script in the helper's place, so it needs a system that can
 * run `/bin/sh`.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import {
  cachedMacOSMachineId,
  findWindowsHelper,
  lastWindowsIdFailure,
  MACHINE_GUID_VERB,
  readLinuxMachineId,
  readWindowsMachineId,
  readWindowsMachineIdAhead,
  type WindowsIdDeps,
} from "./machine-id.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";

const folder = testFolder();

test("Linux: skips a malformed file", () => {
  const id = "0123456789abcdef0123456789abcdef";
  // Upper-case hex counts as malformed here. A path that does not exist is passed over in the same
  // way, and the newline in the second file is not part of the id.
  writeFileSync(folder("a"), id.toUpperCase());
  writeFileSync(folder("b"), `${id}\n`);
  expect(readLinuxMachineId([folder("gone"), folder("a"), folder("b")])).toBe(id);
  expect(readLinuxMachineId([folder("a")])).toBeNull();
});

test("Mac: delays the next read after a miss and caches a success", async () => {
  const clock = createTestClock();
  const read = vi.fn<() => string | null>(() => null);
  const id = cachedMacOSMachineId({ read, now: () => clock.monotonic() });
  // The clock has not moved between the two calls, so the second null must come without another
  // read.
  expect([id(), id()]).toEqual([null, null]);
  expect(read).toHaveBeenCalledTimes(1);
  read.mockReturnValue("UUID");
  // After 1000 ms a new read is allowed. It succeeds, and the second call is answered from the
  // cache, which makes two reads in total.
  await clock.advance(1000);
  expect([id(), id()]).toEqual(["UUID", "UUID"]);
  expect(read).toHaveBeenCalledTimes(2);
  const readAhead = cachedMacOSMachineId({ read, now: () => clock.monotonic() });
  // A value handed to `keep` is served as if it had been read: the count stays at 2.
  readAhead.keep("AHEAD");
  expect(readAhead()).toBe("AHEAD");
  expect(read).toHaveBeenCalledTimes(2);
});

const guid = "6F9619FF-8B86-D011-B42D-00C04FC964FF";
const hello = { t: "hello", proto: 1, helper: "uia-reader", caps: [MACHINE_GUID_VERB], pid: 5 };
/**
 * The spaces around the GUID are deliberate: the result must come back trimmed, and in lower case.
 */
const res = { t: "res", id: 1, ok: true, data: { guid: ` ${guid} ` } };
/**
 * Joins the messages with a blank line between them, so each row with several messages also checks
 * that empty lines are skipped.
 */
const lines = (...said: unknown[]) => said.map((line) => JSON.stringify(line)).join("\n\n");
test.each([
  { said: "the GUID", output: lines(hello, { t: "evt", name: "x" }, res), why: undefined },
  { said: "the GUID, then hanging", output: lines(hello, res), end: "timeout", why: undefined },
  { said: "nothing in time", output: "", end: "timeout", why: "timeout" },
  { said: "nothing at all", output: "", end: "failed", why: "spawn" },
  {
    said: "a hello of another protocol",
    output: lines({ ...hello, proto: 2 }, res),
    why: "bad-hello",
  },
  { said: "no verb for it", output: lines({ ...hello, caps: [] }, res), why: "bad-hello" },
  { said: "noise", output: `${lines(hello)}\nready!`, why: "bad-reply" },
  { said: "yes without a GUID", output: lines(hello, { ...res, data: {} }), why: "bad-guid" },
  { said: "no", output: lines(hello, { t: "res", id: 1, ok: false }), why: "refused" },
  { said: "only a hello", output: lines(hello), why: "no-answer" },
] as const)("Windows: the helper says $said", ({ output, why, ...o }) => {
  // A row without `end` stands for a helper that finished normally.
  const run = vi.fn<WindowsIdDeps["run"]>(() => ({ output, end: "end" in o ? o.end : "ok" }));
  const id = readWindowsMachineId({ isFile: () => true, verify: () => true, run });
  // A GUID that arrived before a timeout still counts, as the second row shows.
  expect(id).toBe(why ? null : guid.toLowerCase());
  expect(lastWindowsIdFailure()?.why).toBe(why);
  // The second argument of `run` is the request text. Its id of 1 is the one that `res` answers.
  expect(JSON.parse(run.mock.lastCall?.[1] ?? "")).toMatchObject({ t: "req", id: 1, args: {} });
});

test("Windows: a helper that is missing, refused or inside the archive never runs", () => {
  const run = vi.fn<WindowsIdDeps["run"]>();
  readWindowsMachineId({ isFile: () => false, run });
  expect(lastWindowsIdFailure()?.why).toBe("no-helper");
  readWindowsMachineId({ isFile: () => true, verify: () => false, run });
  expect(lastWindowsIdFailure()?.why).toBe("integrity");
  expect(run).not.toHaveBeenCalled();
  // A program cannot be started from inside the archive, so the path leads to the unpacked folder
  // beside it. The backslashes are expected on whichever system runs the test.
  expect(
    findWindowsHelper({ appRoot: "/r/app.asar", resourcesPath: "C:\\r", isFile: () => true }),
  ).toBe("C:\\r\\app.asar.unpacked\\native\\bin\\win32-x64\\ottervale-uia.exe");
});

test("a real helper is asked over its standard input", async () => {
  const bin = folder("native", "bin", "win32-x64");
  mkdirSync(bin, { recursive: true });
  // The script greets, then waits at `read` for a line on standard input before it answers, so a
  // reader that sent no request would not get its reply in the normal way.
  const script = `#!/bin/sh\necho '${lines(hello)}'\nread request\necho '${lines(res)}'\n`;
  writeFileSync(`${bin}/ottervale-uia.exe`, script, { mode: 0o755 });
  expect(readWindowsMachineId({ appRoot: folder() })).toBe(guid.toLowerCase());
  expect(await readWindowsMachineIdAhead({ appRoot: folder() })).toBe(guid.toLowerCase());
});

test("scrubBuffer zeroes bytes and ignores other values", () => {
  const frame = Buffer.alloc(960, 7);
  scrubBuffer(frame);
  expect(frame.every((byte) => byte === 0)).toBe(true);
  // These calls have no `expect`: the test fails if one of them throws.
  for (const nothing of [null, undefined, "text", Buffer.alloc(0)]) scrubBuffer(nothing);
});
