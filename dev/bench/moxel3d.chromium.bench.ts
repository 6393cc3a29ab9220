/**
 * NAME     moxel3d.bench: what one frame of the 3D character costs the page's thread
 * PURPOSE  The budget is 2 ms at the 95th percentile. The picture itself is drawn elsewhere.
 * SCOPE    npx vitest bench --project chromium dev/bench/moxel3d
 * NOTES    The table shows whole frames; each task logs the script's share. The last one logs what the GPU
 *          holds after every clip has played, once and twice.
 */
import type { WebGLRenderer } from "three";
import { bench, describe } from "vitest";
import { acceptSoftwareGpu } from "#dev/test-kit/software-gpu.ts";
import { Moxel3DBody } from "#page/lib/moxel3d/body/index.ts";
import { Moxel3DClips } from "#page/lib/moxel3d/clips/index.ts";
import { type Mind, Moxel3DMind } from "#page/lib/moxel3d/mind/index.ts";
import { personalityFor } from "#page/lib/moxel3d/personalities.ts";
import * as three from "#page/lib/moxel3d/three.module.ts";

const FRAME_MS = 1000 / 60;
const BUDGET_MS = 2;
const clips = Object.values(Moxel3DClips).flat();

acceptSoftwareGpu();
let renderer: WebGLRenderer | undefined;
const T = {
  ...three,
  WebGLRenderer: new Proxy(three.WebGLRenderer, {
    construct(Renderer, args: ConstructorParameters<typeof three.WebGLRenderer>) {
      renderer = new Renderer(...args);
      return renderer;
    },
  }),
};
const body = Moxel3DBody.create(T, document.createElement("canvas"), { ppu: 64 });

function createMind(): { mind: Mind; frame: () => void } {
  let now = 0;
  const personality = personalityFor("turquoise");
  const mind = Moxel3DMind.create({ clips, personality, now: () => now });
  const frame = () => {
    mind.step((now += FRAME_MS));
    body.draw(mind.rig.pose, mind.rig.symbols, mind.rig.fx, 0, mind.rig);
    body.render();
    body.bounds();
  };
  return { mind, frame };
}

function benchFrames(name: string, prepare: (mind: Mind) => void): void {
  const { mind, frame } = createMind();
  const costs: number[] = [];
  prepare(mind);
  frame();
  async function timed(): Promise<void> {
    // As on a real page. Without a pause the script would wait for the software GPU.
    await new Promise(requestAnimationFrame);
    const startedAt = performance.now();
    frame();
    costs.push(performance.now() - startedAt);
  }
  function teardown(_task: unknown, mode: string): void {
    const sorted = costs.splice(0).toSorted((a, b) => a - b);
    const p95 = sorted[Math.floor(0.95 * sorted.length)];
    if (mode === "run") console.warn(`${name}: p95 ${p95?.toFixed(2)} ms of ${BUDGET_MS} ms`);
  }
  bench(name, timed, { iterations: 300, time: 0, warmupIterations: 20, warmupTime: 0, teardown });
}

describe("one frame, with the wait for it", () => {
  benchFrames("listening", (mind) => mind.life.mode("listen"));
  benchFrames("juggling", (mind) => mind.world.play("juggle"));
  benchFrames("pushing a crate", (mind) => mind.world.play("push-crate"));
});

describe("GPU memory", () => {
  const { mind, frame } = createMind();
  const playAll = () => {
    for (const { id } of clips) {
      mind.world.play(id);
      for (let i = 0; i < 3; i++) frame();
    }
    mind.world.pause();
    for (let i = 0; i < 60; i++) frame();
    return JSON.stringify({ ...renderer?.info.memory, programs: renderer?.info.programs?.length });
  };
  const once = () => console.warn(`all clips played: ${playAll()}, and again: ${playAll()}`);
  bench("every clip, twice, within 60 s", once, {
    iterations: 1,
    time: 0,
    warmupIterations: 0,
    warmupTime: 0,
  });
});
