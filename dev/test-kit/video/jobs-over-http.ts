/**
 * NAME     jobs-over-http: the app's job runner, signed in to a development gateway
 */
import type { Gateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { transcribePcm } from "#main/jobs/listener/transcribe.ts";
import type { RunnerDeps } from "#main/jobs/runner/types.ts";
import { createAgentRuns } from "#main/services/gateway/agent-runs.ts";
import { createMeteredLanes } from "#main/services/gateway/lanes.ts";
import { createVideoEngine } from "#main/services/gateway/video-engine.ts";
import { sleep } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createTestRunner } from "./job-runner.ts";

/**
 * Engine, runs and lanes share one signed-in client, so all of a job's requests go out under the
 * same account. Only `decode` and `laneNeeds` can be replaced; the rest keeps the test runner's
 * defaults, such as jobs saved in memory.
 */
export async function jobsOverHttp(
  gateway: Gateway,
  deps: Partial<Pick<RunnerDeps, "decode" | "laneNeeds">>,
) {
  const { client, accountId } = await signedIn(gateway);
  const engine = createVideoEngine(client);
  if (!engine) throw new Error("no engine");
  const lanes = createMeteredLanes(client);
  const jobs = createTestRunner(
    {
      kind: "gateway",
      engine,
      runs: createAgentRuns({ gateway: client }),
      transcribe: (pcm, { language, signal, onProgress }) =>
        transcribePcm(pcm, {
          lanes,
          language,
          signal,
          onProgress,
          // Waits on the system clock, so pauses in transcribing take real time in a test, and
          // passes the abort signal on to the sleep.
          wait: (ms, aborted) => sleep(systemClock, ms, aborted),
        }),
    },
    deps,
  );
  // Hands out the engine and account too, so a test can use them beside the runner.
  return { ...jobs, engine, accountId };
}
