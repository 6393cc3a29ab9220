import { mkdirSync, readdirSync } from "node:fs";
import { afterAll, expect, test, vi } from "vitest";
import { startGateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";
import { transcribePcm } from "#main/jobs/listener/transcribe.ts";
import { createJobRunner } from "#main/jobs/runner/index.ts";
import type { JobEvent, JobRecord } from "#main/jobs/runner/types.ts";
import { createAgentRuns } from "#main/services/gateway/agent-runs.ts";
import { createMeteredLanes } from "#main/services/gateway/lanes.ts";
import { createVideoEngine } from "#main/services/gateway/video-engine.ts";
import { sleep } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";

const folder = testFolder();
const gateway = await startGateway({ paceMs: 0 });
afterAll(() => gateway.close());

test("a job is heard, paid for and written over the real routes", async () => {
  gateway.speech.hear = async () => "Welcome to the boat";
  const { client } = await signedIn(gateway);
  const engine = createVideoEngine(client) ?? expect.fail("no engine");
  const lanes = createMeteredLanes(client);
  const saved = new Map<string, JobRecord>();
  const events: JobEvent[] = [];
  const runner = createJobRunner({
    backend: () => ({
      kind: "gateway",
      engine,
      runs: createAgentRuns({ gateway: client }),
      transcribe: (pcm, { language, signal, onProgress }) =>
        transcribePcm(pcm, {
          lanes,
          language,
          signal,
          onProgress,
          wait: (ms, aborted) => sleep(systemClock, ms, aborted),
        }),
    }),
    store: {
      save: async (id, record) => void saved.set(id, structuredClone(record)),
      load: async (id) => structuredClone(saved.get(id) ?? null),
      list: async () => [...saved.keys()],
    },
    clock: systemClock,
    isWindows: false,
    renderSpec: 3,
    emit: (event) => events.push(event),
    decode: async () => bufferSource(new Uint8Array(4 * 32_000 + 2002)),
    probe: null,
    probeSound: null,
    savedStyle: null,
    resolveAsks: null,
    laneNeeds: {},
  });
  mkdirSync(folder("out"));
  const source = { duration_s: 4, width: 640, height: 360, fps: "25/1", audio_channels: 1 };
  const planned = await runner.planVideo({
    file: folder("Talk.mov"),
    source,
    outDir: folder("out"),
    editor: "finalcut",
  });
  const { plan, estimate } = planned as { plan: { jobId: string }; estimate: { budget: number } };
  await runner.start({ jobId: plan.jobId, approve: { via: "click", credits: estimate.budget } });
  const ended = () => events.find(({ type }) => /^job-(?:done|failed|stopped)$/.test(type));
  await vi.waitUntil(ended, { timeout: 30_000 });
  expect(ended()).toMatchObject({ type: "job-done" });
  expect(readdirSync(folder("out"))).toHaveLength(2);
});
