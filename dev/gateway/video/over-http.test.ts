/*
 * Runs whole jobs against one gateway started in this process, from the priced plan to the
 * finished edit. The tests share the gateway, its clock and the folder. Their order matters: the
 * first counts the files in `out` before another job writes there, and the second moves the clock
 * ahead for good.
 */
import { readdirSync } from "node:fs";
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
 * `slept` is read at each call, so raising it moves the gateway's time at once.
 */
const clock = { ...systemClock, now: () => Date.now() + slept };
const gateway = await startGateway({ paceMs: 0, clock });
afterAll(() => gateway.close());

/** A priced edit of a talk. */
async function planned() {
  gateway.speech.hear = async () => "Welcome to the boat";
  const jobs = await jobsOverHttp(gateway, {
    decode: async () => bufferSource(new Uint8Array(4 * 32_000 + 2002)),
  });
  const source = { duration_s: 4, width: 640, height: 360, fps: "25/1" };
  const { jobId, price } = await jobs.planned({
    file: folder("Talk.mov"),
    source: { ...source, audio_channels: 1, audio_rate: 48_000, assumed: [] },
    outDir: folder("out"),
    editor: "finalcut",
  });
  return { ...jobs, jobId, price };
}

test("a job is heard, paid for and written over the real routes", async () => {
  const { agreed, jobId, price, accountId } = await planned();
  expect(await agreed(jobId, price)).toMatchObject({ type: "job-done" });
  expect(readdirSync(folder("out"))).toHaveLength(2);
  const usage = () => gateway.ledger.usage(accountId).credits;
  // The job can report that it is done before its hold is settled, so the ledger is polled until
  // nothing is held.
  await vi.waitUntil(() => usage()?.held === 0);
  expect(usage()?.by).toMatchObject({ agent: 0, video: expect.toSatisfy((used) => used > 0) });
});

test("an edit goes on by itself after the computer has slept", async () => {
  const { agreed, jobId, price, engine } = await planned();
  const step = engine.step.bind(engine);
  vi.spyOn(engine, "step").mockImplementation(async (body, options) => {
    // Calls pass through until the first with a run id. That one sets the clock half an hour ahead
    // and fails without reaching the engine; later calls pass again.
    if (slept > 0 || !(body as { run_id?: string }).run_id) return step(body, options);
    slept = 30 * 60_000; // the lid was closed while the engine worked
    throw unreachable();
  });
  expect(await agreed(jobId, price)).toMatchObject({ type: "job-done" });
});
