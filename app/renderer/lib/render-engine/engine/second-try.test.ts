import { afterEach, expect, test, vi } from "vitest";
import { RenderError } from "../spec/index.ts";
import { withSecondTry } from "./second-try.ts";

afterEach(() => void vi.useRealTimers());

test("an encoder that is missing for a moment is found, and another failure is told at once", async () => {
  vi.useFakeTimers();
  const missing = () => Promise.reject(new RenderError("codec_unsupported", "no encoder"));
  const make = vi.fn(async () => "encoder").mockImplementationOnce(missing);
  const made = withSecondTry(make);
  await vi.runAllTimersAsync();
  expect(await made).toBe("encoder");

  const broken = vi.fn(() => Promise.reject(new Error("broken")));
  await expect(withSecondTry(broken)).rejects.toThrow("broken");
  expect(broken).toHaveBeenCalledOnce();
});
