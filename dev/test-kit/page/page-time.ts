/**
 * NAME     page-time: fake timers, frames and clock for a test that runs in Chromium
 * PURPOSE  An animation is played to an exact moment, however busy the machine is.
 * SCOPE    useFakePageTime, startFakePageTime, elapse, setReducedMotion
 */
import { afterEach, beforeEach, vi } from "vitest";
import { cdp } from "vitest/browser";

/** Call at the top of a test file. Frames come every 16 ms. */
export function useFakePageTime(): void {
  beforeEach(startFakePageTime);
  afterEach(() => void vi.useRealTimers());
}

/** For a page whose tests share one running animation. The caller restores the real timers. */
export function startFakePageTime(): void {
  vi.useFakeTimers({
    toFake: [
      "setTimeout",
      "clearTimeout",
      "setInterval",
      "clearInterval",
      "requestAnimationFrame",
      "cancelAnimationFrame",
      "performance",
    ],
  });
}

export async function elapse(ms: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(ms);
}

export async function setReducedMotion(isOn: boolean): Promise<void> {
  const features = [{ name: "prefers-reduced-motion", value: isOn ? "reduce" : "" }];
  await cdp().send("Emulation.setEmulatedMedia", { features });
}
