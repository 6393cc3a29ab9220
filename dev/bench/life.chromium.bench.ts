/**
 * NAME     life.bench: what one tick of Moxel's life costs on a real drawing
 * PURPOSE  A tick runs in every frame. Its budget is 0.5 ms at the 95th percentile.
 * SCOPE    npx vitest bench --project chromium dev/bench/life
 * NOTES    One run is one tick. The table has no 95th percentile, so each task logs its own.
 */
import { bench, describe } from "vitest";
import { envMsg, startMsg } from "#page/lib/moxel/audio/voice-envelope/messages.ts";
import { markup } from "#page/lib/moxel/character/index.ts";
import { type LifeHandle, MoxelLife } from "#page/lib/moxel/character/life/index.ts";
import "#page/lib/moxel/character/moxel.css";

const TICK_MS = 20;
const BUDGET_MS = 0.5;
const LINE_MS = 60_000;
const RUNS = { iterations: 6_000 };

/** A minute of syllables, five a second, with a pause every two seconds. */
const env = Uint8Array.from({ length: LINE_MS / 10 }, (_, i) =>
  i % 200 > 165 ? 0 : 70 + 12 * Math.sin((Math.PI * i) / 10) + 8 * Math.sin(i / 13),
);

/** Returns a function that runs the script and one tick. */
function ticking(script: (life: LifeHandle, t: number) => void): () => void {
  const host = document.body.appendChild(document.createElement("div"));
  host.innerHTML = markup({ size: 128 });
  let t = 0;
  const driver = MoxelLife.createDriver({ raf: () => 0 });
  const life = MoxelLife.attach(host, host, { now: () => t, wall: () => t, driver });
  life.own({ arms: true, blinks: true });
  return () => {
    script(life, t);
    life.tick((t += TICK_MS));
  };
}

function speak(lane: "blob" | "pcm", batchMs: number) {
  return ticking((life, t) => {
    const [line, ms] = [{ gen: 1 + Math.floor(t / LINE_MS), lane, at: t }, t % LINE_MS];
    if (ms === 0) life.voice(startMsg(line));
    if (ms % batchMs === 0)
      life.voice(envMsg({ ...line, env: env.subarray(ms / 10, (ms + batchMs) / 10) }));
  });
}

function benchTicks(name: string, tick: () => void): void {
  const costs: number[] = [];
  function timed(): void {
    const startedAt = performance.now();
    tick();
    costs.push(performance.now() - startedAt);
  }
  function teardown(_task: unknown, mode: string): void {
    const p95 = costs
      .splice(0)
      .toSorted((a, b) => a - b)
      .find((_, i, all) => i >= 0.95 * all.length);
    if (mode === "run") console.warn(`${name}: p95 ${p95?.toFixed(1)} ms of ${BUDGET_MS} ms`);
  }
  bench(name, timed, { ...RUNS, teardown });
}

describe(`one tick, within ${BUDGET_MS} ms`, () => {
  const listen = ticking((life, t) => {
    life.mode("listen");
    life.user(Math.abs(Math.sin(t / 90)), t % 3_000 < 2_000);
  });
  benchTicks("listening", listen);
  benchTicks(
    "cheering",
    ticking((life, t) => t % 1_000 === 0 && life.gesture("cheer")),
  );
  benchTicks("speaking a whole line", speak("blob", LINE_MS));
  benchTicks("speaking a line streamed in real time", speak("pcm", 120));
});
