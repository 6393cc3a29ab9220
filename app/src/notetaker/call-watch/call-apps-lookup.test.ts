import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { parseMicUse } from "../gates/mic-apps.ts";
import { createCallAppsLookup } from "./call-apps-lookup.ts";

function setUp(table: string) {
  const clock = createTestClock();
  const processTable = vi.fn(() => Promise.resolve({ ok: true as const, text: table }));
  const tool = vi.fn(() => Promise.reject(new Error("no such tool")));
  const fileIcon = () => Promise.reject(new Error("no icon"));
  return {
    clock,
    processTable,
    tool,
    lookup: createCallAppsLookup({ clock, processTable, tool, fileIcon }),
  };
}

test("on Windows, a browser's audio process belongs to the browser in front", async () => {
  const { lookup, processTable } = setUp("10 1 chrome\n11 10 chrome\n20 1 msedge");
  const users = ["chrome.exe", "msedge.exe", "zoom.exe"].map((bundle, at) => ({
    bundle,
    pid: [11, 20, 30][at],
  }));
  const apps = parseMicUse(JSON.stringify(users));
  const marked = await lookup.withFrontTree(apps, { app: "Chrome", pid: 10 });
  expect(marked.map(({ frontTree }) => frontTree)).toEqual([true, false, undefined]);
  expect(processTable).toHaveBeenCalledTimes(1);
});

test("an app is looked up once, also if that fails", async () => {
  const { lookup, tool } = setUp("");
  const asked = ["us.zoom.xos", "us.zoom.xos"].map(lookup.callAppIdentity);
  expect(await Promise.all(asked)).toEqual([
    { name: "", appIcon: "" },
    { name: "", appIcon: "" },
  ]);
  await lookup.callAppIdentity("us.zoom.xos");
  expect(tool).toHaveBeenCalledTimes(1);
});

test("the owner of a process is asked for again after a minute", async () => {
  const { clock, lookup, processTable } = setUp(
    "7 1 /Applications/Teams.app/Contents/MacOS/Teams\n8 7 /Applications/Teams.app/Contents/Helpers/Audio",
  );
  expect([await lookup.ownerPidOf(8), await lookup.ownerPidOf(8)]).toEqual([7, 7]);
  expect(processTable).toHaveBeenCalledTimes(1);
  await clock.advance(60_000);
  await lookup.ownerPidOf(8);
  expect(processTable).toHaveBeenCalledTimes(2);
});
