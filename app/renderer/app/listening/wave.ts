/**
 * NAME     wave: the level bars and the elapsed time while notes are taken
 * PURPOSE  The user sees that the microphone hears them.
 * SCOPE    createWave, for `setListening`
 * NOTES    It stops drawing once the Notes page leaves the screen, so that a hidden window stays idle.
 */
import type { Capture } from "#page/capture/index.ts";
import { clockTime } from "#page/lib/common/wording.ts";

const NT_WAVE_STEP_MS = 90;
/** Under reduced motion every bar stays at this height. */
const NT_WAVE_STILL = 0.4;
const QUIETEST = 0.15;

export interface Wave {
  /** Draws until notes end or the page leaves the screen. Call it again when the page comes back. */
  run(): void;
}

interface WaveDeps {
  getLevel: Capture["getLevel"];
  isShown: () => boolean;
  elapsedMs: () => number;
}

export function createWave({ getLevel, isShown, elapsedMs }: WaveDeps): Wave {
  const bars = [...document.querySelectorAll<HTMLElement>("#nt-wave > i")];
  const time = document.querySelector("#nt-rec-time");
  let scales: readonly number[] = bars.map(() => QUIETEST);
  let isRunning = false;
  let peak = 0;
  let steppedAt = 0;

  function waveTick(now: number): void {
    isRunning = isShown();
    if (!isRunning) return;
    requestAnimationFrame(waveTick);
    peak = Math.max(peak, getLevel("you"), getLevel("them"));
    if (now - steppedAt < NT_WAVE_STEP_MS) return;
    const isStill = matchMedia("(prefers-reduced-motion: reduce)").matches;
    scales = isStill ? scales.map(() => NT_WAVE_STILL) : ntWaveStep(scales, peak);
    [peak, steppedAt] = [0, now];
    for (const [at, bar] of bars.entries()) {
      bar.style.setProperty("--level", (scales[at] ?? QUIETEST).toFixed(2));
    }
    const elapsed = clockTime(elapsedMs() / 1000);
    if (time && time.textContent !== elapsed) time.textContent = elapsed;
  }

  return {
    run() {
      if (!isRunning) requestAnimationFrame(waveTick);
      isRunning = true;
    },
  };
}

/** The newest level enters at the right. */
function ntWaveStep(scales: readonly number[], level: number): number[] {
  return [...scales.slice(1), Math.max(QUIETEST, level)];
}
