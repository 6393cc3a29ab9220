import { expect, test, vi } from "vitest";
import { openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { api } from "./bridge.ts";
import { startModules } from "./start-modules.ts";

test("a module that fails to start or to handle a push costs only its own feature", async () => {
  const main = openOverlayBridge();
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const greeted = vi.fn();
  const fail = () => {
    throw new Error("broken");
  };
  startModules([
    ["thrower", fail],
    ["rejecter", async () => fail()],
    ["bad listener", () => api()?.on("overlay:greet", fail)],
    ["sound", () => api()?.on("overlay:greet", greeted)],
  ]);
  main.push("overlay:greet", undefined);
  await new Promise((done) => setTimeout(done)); // the rejection arrives
  expect(greeted).toHaveBeenCalledOnce();
  expect(logged.mock.calls.flat()).toEqual([
    expect.stringContaining("overlay:greet failed"),
    expect.stringContaining("thrower did not start"),
    expect.stringContaining("rejecter did not start"),
  ]);
});
