/*
 * Cuts off a measurement and a read with stopAll and checks that neither promise resolves or
 * rejects, since unlessQuit leaves both pending after the quit.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createBackgroundWork } from "./background-work.ts";

const folder = testFolder();

test("a measurement and a read that a quit cuts off have neither failed nor ended", async () => {
  const thread = folder("thread.mjs");
  // A read hands over a control buffer, so its thread sleeps while the number is 0 (RUN). The kill
  // in stopAll stores STOP and wakes it, and the program then runs out.
  writeFileSync(
    thread,
    `import { parentPort, workerData } from "node:worker_threads";
    if (workerData.control) Atomics.wait(new Int32Array(workerData.control), 0, 0);
    else parentPort.once("message", () => parentPort.postMessage({ error: "stopped" }));`,
  );
  mkdirSync(folder("story"));
  const settled: unknown[] = [];
  const note = (end: unknown) => void settled.push(end);
  const work = createBackgroundWork();
  void work.measure("cube", { path: folder("a.cube") }, { thread }).then(note, note);
  void work.read({ storyDir: folder("story"), clips: [], thread }).done.then(note);
  await work.stopAll();
  await new Promise(setImmediate);
  expect(settled).toEqual([]);
});
