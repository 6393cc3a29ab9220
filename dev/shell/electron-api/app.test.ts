/*
 * Exercises DevApp's quit sequence, its single-instance lock and its relaunch flag. The lock tests
 * use real files and a real folder watcher, while ending the process and closing windows are
 * replaced by callbacks. Apps built by start within a test share one temporary data folder and one
 * exit mock, and are remembered so that their locks can be released before the folder is deleted.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DevApp } from "./app.ts";

let data: string;
const exit = vi.fn();
const running: DevApp[] = [];

beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), "shell-app-"));
  exit.mockClear();
});
afterEach(() => {
  // Releasing also closes the folder watcher, so it has to come before the folder is removed.
  // splice(0) empties the list for the next test.
  for (const app of running.splice(0)) app.releaseSingleInstanceLock();
  rmSync(data, { recursive: true, force: true });
});

function start(argv: string[] = [], closeWindows = () => true): DevApp {
  const app = new DevApp({
    data,
    root: data,
    version: "1.2.3",
    platform: "win32",
    argv,
    exit,
    closeWindows,
    comeForward: () => undefined,
    loseFocus: () => undefined,
    destroyWindows: () => undefined,
  });
  running.push(app);
  return app;
}

test("quit emits its events in order and exits once", () => {
  const app = start();
  const steps: string[] = [];
  for (const event of ["before-quit", "will-quit"] as const) app.on(event, () => steps.push(event));
  app.on("window-all-closed", () => steps.push("windows"));
  app.quit();
  // By now exit has run, so neither this call nor the second quit may emit or exit again. That is
  // why "windows" is not among the steps.
  app.windowsGone();
  app.quit();
  expect(steps).toEqual(["before-quit", "will-quit"]);
  expect(exit.mock.calls).toEqual([[0, false]]);
});

test.each([
  { said: "before-quit is prevented", stays: "before-quit" as const, closes: true },
  { said: "a window stays open", stays: null, closes: false },
  { said: "will-quit is prevented", stays: "will-quit" as const, closes: true },
])("quit is cancelled when $said, and can be retried", ({ stays, closes }) => {
  // Only the first quit gets the case's answer; the retry finds the windows willing to close.
  const close = vi.fn().mockReturnValueOnce(closes).mockReturnValue(true);
  const app = start([], close);
  let asked = 0;
  // Prevents the event the first time only, so the second quit can go through.
  if (stays) app.on(stays, (event) => (asked++ === 0 ? event.preventDefault() : undefined));
  app.quit();
  expect(exit).not.toHaveBeenCalled();
  app.quit();
  expect(exit).toHaveBeenCalledOnce();
});

test("later launches on the same data folder fail to lock and notify the first", async () => {
  const first = start();
  const told: string[] = [];
  first.on("second-instance", (_event, argv) => told.push(...argv));
  expect(first.requestSingleInstanceLock()).toBe(true);
  const others = Array.from({ length: 20 }, (_, i) => `--launch-${i}`);
  // These apps share one process, which is alive, so the lock's owner counts as living and they
  // are refused. Each leaves a note with its own argument.
  for (const arg of others) expect(start([arg]).requestSingleInstanceLock()).toBe(false);
  // The watcher reports files asynchronously and in no fixed order, hence the polling and sorting.
  // A note read twice would show up as an extra entry.
  await expect.poll(() => told.toSorted()).toEqual(others.toSorted());
  first.exit(0);
  expect(start().requestSingleInstanceLock()).toBe(true);
});

// An owner counts only if the lock's text equals what identify returns for that id, including the
// start time on Linux. The parent process is alive, yet neither of its texts matches.
test.each([
  { case: "is free", lock: "999999999" },
  { case: "belongs to another process now", lock: String(process.ppid) },
  { case: "belongs to a process that started later", lock: `${process.ppid} 1` },
])("a lock whose owner died is taken over: its process id $case", ({ lock }) => {
  const app = start();
  // Puts the lock directly in the data folder. By default userData is a subfolder named after the
  // app.
  app.setPath("userData", data);
  writeFileSync(join(data, "running"), lock);
  expect(app.requestSingleInstanceLock()).toBe(true);
});

test("a relaunch request is reported on exit", () => {
  const app = start();
  app.relaunch();
  app.exit(3);
  expect(exit).toHaveBeenCalledWith(3, true);
});
