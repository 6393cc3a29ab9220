import { expect, test } from "vitest";
import { nextUpdateStep } from "./next-update-step.ts";

test.each([
  [{ status: "ready" }, "install"],
  [{ status: "available" }, "download"],
  [{ status: "idle" }, "check"],
  [{ status: "downloading" }, "wait"],
  [{ status: "ready", poisoned: 1 }, "open-page"],
  [{ status: "current" }, "open-page"],
  [{ status: "constructor" }, "open-page"],
  [null, "open-page"],
])("%j: %s", (state, step) => {
  expect(nextUpdateStep(state)).toBe(step);
});
