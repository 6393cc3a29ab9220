import { beforeEach, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Core } from "./contract.ts";
import { loadFeatures, type WireList } from "./features.ts";
import { createStartup } from "./startup.ts";

beforeEach(() => void vi.spyOn(console, "error").mockReturnValue());

async function start(list: WireList) {
  const clock = createTestClock();
  const startup = createStartup(clock);
  const core = { onStartup: startup.onStartup } as Core;
  const features = (await loadFeatures(list, startup.fail)).start(core);
  const stage = startup.run("wired");
  await clock.advance(5_000);
  await stage;
  return { features, failures: startup.failures };
}

const throws = () => {
  throw new Error("cannot start");
};

test("a wire that cannot load, throws or hangs costs only its own feature", async () => {
  const { features, failures } = await start({
    broken: () => Promise.reject(new Error("cannot load")),
    failing: async () => ({ wire: throws }),
    hanging: async () => ({ wire: (core) => core.onStartup("wired", () => new Promise(() => {})) }),
    late: async () => ({ wire: (core) => core.onStartup("wired", throws) }),
    notes: async () => ({ wire: () => "up" }),
  });
  expect(features).toEqual({ notes: "up" });
  expect(failures).toEqual([
    "loading broken failed: cannot load",
    "starting failing failed: cannot start",
    'a task of the stage "wired" failed: cannot start',
  ]);
});

test.each([
  { needs: ["video"], error: "notes needs video, which is off" },
  { needs: ["speech"], error: "notes needs speech, which did not start" },
  { needs: ["agent"], error: "notes needs agent, which is not listed before it" },
  { optional: ["agent"], error: "notes needs agent, which is not listed before it" },
])("reports: $error", async ({ error, ...declared }) => {
  const { features, failures } = await start({
    video: () => null,
    speech: async () => ({ wire: throws }),
    notes: async () => ({ ...declared, wire: () => "up" }),
    agent: async () => ({ wire: () => "up" }),
  });
  expect(features).toEqual({ agent: "up" });
  expect(failures.at(-1)).toBe(`starting notes failed: ${error}`);
});

test("a wire receives only the features that it declares, and starts without an optional one", async () => {
  const { features, failures } = await start({
    video: () => null,
    input: async () => ({ wire: () => "keys" }),
    speech: async () => ({ wire: () => "ears" }),
    notes: async () => ({ needs: ["speech"], optional: ["video"], wire: (_core, given) => given }),
  });
  expect(features).toHaveProperty("notes", { speech: "ears", video: undefined });
  expect(failures).toEqual([]);
});
