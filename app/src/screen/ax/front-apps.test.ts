/*
 * Checks how the app in front and the one behind ours are worked out, from notifications and from
 * asking the system. `comesForward` plays the notification, while `front` and `behind` supply what
 * a look at the system finds. Our own app is recognised by process id or by bundle id, and it
 * changes what is in front without entering the list of recent apps.
 */
import { expect, test, vi } from "vitest";
import { createTestFrontApps } from "#dev/test-kit/front-apps.ts";

// The app comes as a description or as a record. In "((null) - 1234)" the id pattern finds no
// match but the pid pattern does; an empty id also becomes null.
test.each([
  {
    info: "<NSRunningApplication: 0x6 (com.apple.Safari - 1234)>",
    app: { id: "com.apple.Safari", pid: 1234 },
  },
  { info: "<NSRunningApplication: 0x6 ((null) - 1234)>", app: { id: null, pid: 1234 } },
  { info: "<NSRunningApplication: 0x6>", app: { id: null, pid: null } },
  {
    info: { bundleIdentifier: "notepad.exe", processIdentifier: 7 },
    app: { id: "notepad.exe", pid: 7 },
  },
  { info: { bundleIdentifier: "", processIdentifier: 7 }, app: { id: null, pid: 7 } },
])("reads $info", ({ info, app }) => {
  const { frontApps, comesForward } = createTestFrontApps();
  comesForward(info);
  expect(frontApps.now()).toEqual(app);
});

test("remembers the app behind ours, and tells while ours is in front of it", () => {
  const { frontApps, comesForward } = createTestFrontApps();
  const known = () => [frontApps.last().pid, frontApps.isOursInFront()];
  expect(known()).toEqual([null, false]);
  comesForward({ bundleIdentifier: "com.apple.mail", processIdentifier: 41 });
  expect(known()).toEqual([41, false]);
  comesForward({ processIdentifier: process.pid });
  expect(known()).toEqual([41, true]);
  comesForward({ processIdentifier: 42 }); // a program without an id
  expect(frontApps.last()).toEqual({ id: null, pid: 42 });
  // No pid is given, so the id alone marks it as ours, whatever its case.
  comesForward({ bundleIdentifier: "COM.Ottervale" });
  expect(known()).toEqual([42, true]);
});

test("passes over the given apps", () => {
  const { frontApps, comesForward } = createTestFrontApps();
  for (const bundleIdentifier of ["com.apple.mail", "com.apple.SystemPreferences"])
    comesForward({ bundleIdentifier });
  expect(frontApps.last().id).toBe("com.apple.SystemPreferences");
  expect(frontApps.lastAppExcept("com.apple.systempreferences")).toBe("com.apple.mail");
  // With every remembered app passed over, the unknown app is returned, whose id is null.
  expect(frontApps.lastAppExcept(["com.apple.Mail", "com.apple.SystemPreferences"])).toBe(null);
});

test("finds the app that was in front before ours had started, of which the system doesn't tell", async () => {
  const front = vi.fn(async () => ({ app: "com.apple.Pages", pid: 41 }));
  front.mockResolvedValueOnce(null as never); // the reader is still starting
  const { frontApps } = createTestFrontApps({ front });
  // `last` only returns what was already noted and asks nobody, so the check is repeated until a
  // look has succeeded.
  await expect.poll(() => frontApps.last()).toEqual({ id: "com.apple.Pages", pid: 41 });
});

test("finds the app behind ours, if ours has been in front from the start", async () => {
  const behind = { id: "com.apple.mail", pid: 41 };
  const front = async () => ({ app: "com.ottervale", pid: process.pid });
  const { frontApps, comesForward } = createTestFrontApps({ front, behind });
  // Finding ours in front ends the first looks with no recent app, so the app behind is asked for;
  // it is remembered without replacing ours as the one in front.
  expect(await frontApps.findLast()).toEqual(behind);
  expect(frontApps.isOursInFront()).toBe(true);
  comesForward({ bundleIdentifier: "com.apple.Notes" });
  expect((await frontApps.findLast()).id).toBe("com.apple.Notes");
});
