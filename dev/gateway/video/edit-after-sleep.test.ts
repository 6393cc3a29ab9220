/*
 * Runs a whole video job against a local gateway and makes the computer seem to sleep in the
 * middle of it. One engine step moves the gateway's clock on by half an hour and fails as
 * unreachable, as a lost connection would. The job then has to reach its end without another call
 * from the test.
 */
import { mkdirSync } from "node:fs";
import { afterAll, expect, test, vi } from "vitest";
import { startGateway } from "#dev/gateway/server.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { jobsOverHttp } from "#dev/test-kit/video/jobs-over-http.ts";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";
import { unreachable } from "#main/services/gateway/errors.ts";
import { systemClock } from "#main/shared/clock.ts";

const folder = testFolder();
let slept = 0;
/**
 * Reads `slept` at each call, so setting it later makes the running gateway's clock jump.
 */
const clock = { ...systemClock, now: () => Date.now() + slept };
const gateway = await startGateway({ paceMs: 0, clock });
afterAll(() => gateway.close());

test("an edit goes on by itself after the computer has slept", async () => {
  gateway.speech.hear = async () => "Welcome to the boat";
  const { runner, events, engine } = await jobsOverHttp(gateway, {
    decode: async () => bufferSource(new Uint8Array(4 * 32_000)),
  });
  // Kept before the spy takes its place; afterwards the same lookup would find the mock, which
  // would call itself.
  const step = engine.step.bind(engine);
  vi.spyOn(engine, "step").mockImplementation(async (body, options) => {
    // Fails once, at the first step that has a run to lose. After that `slept` is above 0 and
    // steps go through.
    if (slept > 0 || !(body as { run_id?: string }).run_id) return step(body, options);
    slept = 30 * 60_000; // the lid was closed while the engine worked
    throw unreachable();
  });
  mkdirSync(folder("out"));
  const planned = await runner.planVideo({
    file: folder("Talk.mov"),
    source: {
      duration_s: 4,
      width: 640,
      height: 360,
      fps: "25/1",
      audio_rate: 48_000,
      audio_channels: 1,
      assumed: [],
    },
    outDir: folder("out"),
    editor: "finalcut",
  });
  const { plan, estimate } = planned as { plan: { jobId: string }; estimate: { budget: number } };
  await runner.start({ jobId: plan.jobId, approve: { via: "click", credits: estimate.budget } });
  // Matches a failure or a stop too, so the wait ends early and the check below shows which it
  // was.
  const ended = () => events.find(({ type }) => /^job-(?:done|failed|stopped)$/.test(type));
  await vi.waitUntil(ended);
  expect(ended()).toMatchObject({ type: "job-done" });
});
