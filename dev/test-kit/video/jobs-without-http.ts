/**
 * NAME     jobs-without-http: the app's job runner on the development engine, without a gateway between them
 * PURPOSE  Tests see each charge. Every step is sent twice, as after a lost answer.
 */
import { createVideoEngine } from "#dev/gateway/video/engine.ts";
import { measure } from "#dev/gateway/video/hearing/sound.ts";
import { learnStyle } from "#dev/gateway/video/styles.ts";
import type { RunnerDeps } from "#main/jobs/runner/types.ts";
import { encodeWindow } from "#main/services/gateway/video-engine.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Transcript } from "#main/shared/video-wire.ts";
import { createTestRunner, UNPAID_RUNS } from "./job-runner.ts";

export const ACCOUNT = "someone";

interface Options extends Partial<Pick<RunnerDeps, "decode" | "laneNeeds">> {
  /** What any recording says. */
  heard: Transcript;
}

export function jobsWithoutHttp({ heard, ...deps }: Options) {
  const charges: string[] = [];
  let ids = 0;
  const engine = createVideoEngine({
    newId: () => `job-${(ids += 1)}`,
    charge: (_account, run) => charges.push(run),
  });
  const record = (given: unknown) => (isRecord(given) ? given : {});
  const jobs = createTestRunner(
    {
      kind: "gateway",
      engine: {
        plan: async (params) => engine.plan(ACCOUNT, { params }),
        async step(body) {
          engine.step(ACCOUNT, record(structuredClone(body)));
          return engine.step(ACCOUNT, record(structuredClone(body)));
        },
        audio: async (wav, window) => measure(Buffer.from(wav as Uint8Array), encodeWindow(window)),
        style: async (body) => learnStyle(record(body)),
      },
      runs: { ...UNPAID_RUNS, open: async () => `run-${charges.length + 1}` },
      transcribe: async () => heard,
    },
    deps,
  );
  return { ...jobs, charges, arrange: engine.arrange };
}
