import { expect, test } from "vitest";
import { watchLastApp } from "./last-app.ts";

test("remembers the app behind ours, and tells while ours is in front of it", () => {
  let cameForward = (_pid: number) => {};
  const lastApp = watchLastApp({
    reader: undefined,
    area: {
      onWorkspace(_name, cb) {
        cameForward = (pid) => cb({}, { NSWorkspaceApplicationKey: { processIdentifier: pid } });
        return 1;
      },
    },
  });
  const now = () => [lastApp.pid(), lastApp.isCovered()];
  expect(now()).toEqual([null, false]);
  cameForward(41);
  expect(now()).toEqual([41, false]);
  cameForward(process.pid);
  expect(now()).toEqual([41, true]);
  cameForward(42);
  expect(now()).toEqual([42, false]);
});
