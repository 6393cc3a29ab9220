import { mkdirSync, readdirSync } from "node:fs";
import { afterAll, expect, test, vi } from "vitest";
import { startGateway } from "#dev/gateway/server.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { jobsOverHttp } from "#dev/test-kit/video/jobs-over-http.ts";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";

const folder = testFolder();
const gateway = await startGateway({ paceMs: 0 });
afterAll(() => gateway.close());

test("a job is heard, paid for and written over the real routes", async () => {
  gateway.speech.hear = async () => "Welcome to the boat";
  const { runner, events, accountId } = await jobsOverHttp(gateway, {
    decode: async () => bufferSource(new Uint8Array(4 * 32_000 + 2002)),
  });
  mkdirSync(folder("out"));
  const source = {
    duration_s: 4,
    width: 640,
    height: 360,
    fps: "25/1",
    audio_channels: 1,
    audio_rate: 48_000,
    assumed: [],
  };
  const planned = await runner.planVideo({
    file: folder("Talk.mov"),
    source,
    outDir: folder("out"),
    editor: "finalcut",
  });
  const { plan, estimate } = planned as { plan: { jobId: string }; estimate: { budget: number } };
  await runner.start({ jobId: plan.jobId, approve: { via: "click", credits: estimate.budget } });
  const ended = () => events.find(({ type }) => /^job-(?:done|failed|stopped)$/.test(type));
  await vi.waitUntil(ended);
  expect(ended()).toMatchObject({ type: "job-done" });
  expect(readdirSync(folder("out"))).toHaveLength(2);
  const usage = () => gateway.ledger.usage(accountId).credits;
  await vi.waitUntil(() => usage()?.held === 0);
  expect(usage()?.by).toMatchObject({ agent: 0, video: expect.toSatisfy((used) => used > 0) });
});
