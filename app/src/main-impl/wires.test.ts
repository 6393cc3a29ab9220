import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Root } from "./root.ts";
import { loadWires, type WireList } from "./wires.ts";

test("a domain that is broken, fails or hangs costs its own feature only", async () => {
  const list: WireList = {
    broken: () => Promise.reject(new Error("cannot load")),
    failing: async () => ({
      onReady() {
        throw new Error("cannot start");
      },
    }),
    hanging: async () => ({ onReady: () => new Promise(() => {}) }),
    notes: async () => ({ onReady: async (root) => Object.assign(root.services, { notes: "up" }) }),
  };
  vi.spyOn(console, "error").mockImplementation(() => {});

  const clock = createTestClock();
  const root = { services: {} } as Root;
  const wires = await loadWires(clock, list);
  const done = wires.run("onReady", root);
  await clock.advance(5_000);
  await done;
  expect(root.services).toEqual({ notes: "up" });
  expect(vi.mocked(console.error).mock.calls.map(([line]) => line)).toEqual([
    "[broken] could not be loaded:",
    "[failing] onReady failed:",
  ]);
});
