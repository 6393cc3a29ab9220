/*
 * Drives watchLastApp through fakes for the system's activation notice and for the front-app
 * reader. One test pushes process ids in by hand; the other lets the first looks run by
 * themselves.
 */
import { expect, test, vi } from "vitest";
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
  // Our own pid sets the covered flag but is not stored, so 41 stays.
  cameForward(process.pid);
  expect(now()).toEqual([41, true]);
  cameForward(42);
  expect(now()).toEqual([42, false]);
});

test("names the app that was in front before watching began, since the system tells only of later ones", async () => {
  const onFirst = vi.fn();
  const front = { available: true, granted: true, app: "com.apple.Pages", appName: "Pages" };
  const readFront = vi.fn(async () => ({ ...front, pid: 41 }));
  readFront.mockResolvedValueOnce({ ...front, pid: process.pid }); // our own setup may be in front
  const lastApp = watchLastApp({
    reader: { readFront },
    area: { onWorkspace: () => 1 },
    onFirst,
  });
  // The first looks run unawaited, hence the poll. Our own pid leaves the last one null, so the
  // loop looks again and gets 41.
  await expect.poll(() => lastApp.pid()).toBe(41);
  expect(onFirst.mock.calls).toEqual([["com.apple.Pages"]]);
});
