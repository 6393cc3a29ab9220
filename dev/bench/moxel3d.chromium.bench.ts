/**
 * NAME     moxel3d.bench: what one frame of the 3D character costs the page's thread
 * PURPOSE  The budget is 2 ms at the 95th percentile. The picture itself is drawn elsewhere.
 * SCOPE    npx vitest bench --project chromium dev/bench/moxel3d
 * NOTES    The table shows whole frames in wall time; each task logs the script's share in processor time, which
 *          holds on a busy machine too. The last one logs what the GPU holds after every clip has played, once
 *          and twice.
 */
import type { WebGLRenderer } from "three";
import { bench, describe } from "vitest";
import { cdp } from "vitest/browser";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { Moxel3DBody } from "#page/lib/moxel3d/body/index.ts";
import { Moxel3DClips } from "#page/lib/moxel3d/clips/index.ts";
import { type Mind, Moxel3DMind } from "#page/lib/moxel3d/mind/index.ts";
import { personalityFor } from "#page/lib/moxel3d/personalities.ts";
import * as three from "#page/lib/moxel3d/three.module.ts";

const FRAME_MS = 1000 / 60;
const BUDGET_MS = 2;
const clips = Object.values(Moxel3DClips).flat();

acceptSoftwareGpu();
await cdp().send("Performance.enable", { timeDomain: "threadTicks" });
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

/** The processor time that the page's scripts have used. */
async function scriptMs(): Promise<number> {
  const { metrics } = await cdp().send("Performance.getMetrics");
  return 1000 * (metrics.find(({ name }) => name === "ScriptDuration")?.value ?? Number.NaN);
}

/** As on a real page. Without a pause the script would wait for the software GPU. */
function inNextFrame(run: () => void): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      run(); // not in a promise's callback, which `ScriptDuration` leaves out
      resolve();
    });
  });
}

/** What reading the clock adds to each frame's figure. */
async function readingMs(): Promise<number> {
  const costs: number[] = [];
  for (let i = 0; i < 60; i++) {
    const before = await scriptMs();
    await inNextFrame(() => undefined);
    costs.push((await scriptMs()) - before);
  }
  return costs.toSorted((a, b) => a - b)[30] ?? 0;
}

const reading = await readingMs();

function benchFrames(name: string, prepare: (mind: Mind) => void): void {
  const { mind, frame } = createMind();
  const costs: number[] = [];
  prepare(mind);
  frame();
  async function timed(): Promise<void> {
    const before = await scriptMs();
    await inNextFrame(frame);
    costs.push((await scriptMs()) - before);
  }
  function teardown(_task: unknown, mode: string): void {
    const sorted = costs.splice(0).toSorted((a, b) => a - b);
    if (mode !== "run") return;
    const at = (share: number) =>
      ((sorted[Math.floor(share * sorted.length)] ?? Number.NaN) - reading).toFixed(2);
    console.warn(`${name}: median ${at(0.5)} ms, p95 ${at(0.95)} ms of ${BUDGET_MS} ms`);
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
  const held = () =>
    JSON.stringify({ ...renderer?.info.memory, programs: renderer?.info.programs?.length });
  const playAll = () => {
    for (const { id } of clips) {
      mind.world.play(id);
      for (let i = 0; i < 3; i++) frame();
    }
    mind.world.pause();
    for (let i = 0; i < 60; i++) frame();
    return held();
  };
  frame();
  const once = () => {
    const before = held();
    console.warn(`before ${before}, after every clip ${playAll()}, and again ${playAll()}`);
  };
  bench("every clip, twice, within 60 s", once, {
    iterations: 1,
    time: 0,
    warmupIterations: 0,
    warmupTime: 0,
  });
});
