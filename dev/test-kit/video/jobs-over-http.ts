/**
 * NAME     jobs-over-http: the app's job runner, signed in to a development gateway
 */
import type { Gateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { transcribePcm } from "#main/jobs/listener/transcribe.ts";
import { createJobRunner } from "#main/jobs/runner/index.ts";
import type { JobEvent, JobRecord, RunnerDeps } from "#main/jobs/runner/types.ts";
import { createAgentRuns } from "#main/services/gateway/agent-runs.ts";
import { createMeteredLanes } from "#main/services/gateway/lanes.ts";
import { createVideoEngine } from "#main/services/gateway/video-engine.ts";
import { sleep } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";

export async function jobsOverHttp(
  gateway: Gateway,
  deps: Partial<Pick<RunnerDeps, "decode" | "laneNeeds">>,
) {
  const { client, accountId } = await signedIn(gateway);
  const engine = createVideoEngine(client);
  if (!engine) throw new Error("no engine");
  const lanes = createMeteredLanes(client);
  const saved = new Map<string, JobRecord>();
  const events: JobEvent[] = [];
  const runner = createJobRunner({
    backendNow: () => ({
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
    decode: null,
    probe: null,
    probeSound: null,
    savedStyle: null,
    resolveAsks: null,
    laneNeeds: {},
    ...deps,
  });
  return { runner, events, engine, saved, accountId };
}
