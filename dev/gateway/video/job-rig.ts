/**
 * NAME     job-rig: the app's job runner on the stand-in engine, without a gateway between them
 * PURPOSE  Tests see each charge. Every step is sent twice, as after a lost answer.
 */
import { createJobRunner } from "#main/jobs/runner/index.ts";
import type { JobEvent, JobRecord, RunnerDeps } from "#main/jobs/runner/types.ts";
import { encodeWindow } from "#main/services/gateway/video-engine.ts";
import { systemClock } from "#main/shared/clock.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Transcript } from "#main/shared/video-wire.ts";
import { createVideoEngine } from "./engine.ts";
import { measure } from "./hearing/sound.ts";
import { learnStyle } from "./styles.ts";

/**
 * The rig has one user. The engine gets this account with every plan and step, and `charges` keeps
 * only the run, so the account can't be told from there.
 */
export const ACCOUNT = "someone";

export interface JobRigOptions extends Pick<RunnerDeps, "laneNeeds"> {
  /** What any recording says. */
  heard: Transcript;
  decode?: RunnerDeps["decode"];
}

export function jobRig({ heard, decode = null, laneNeeds }: JobRigOptions) {
  // One entry is added each time the engine charges, so a step that is sent twice but charged once
  // shows up as a single run.
  const charges: string[] = [];
  let ids = 0;
  const engine = createVideoEngine({
    newId: () => `job-${(ids += 1)}`,
    charge: (_account, run) => charges.push(run),
  });
  const saved = new Map<string, string>();
  const events: JobEvent[] = [];
  const record = (given: unknown) => (isRecord(given) ? given : {});
  const runner = createJobRunner({
    backendNow: () => ({
      kind: "gateway",
      engine: {
        plan: async (params) => engine.plan(ACCOUNT, { params }),
        async step(body) {
          // This answer is dropped and the next one is returned. Each call gets its own deep copy,
          // so what the engine changes in one body reaches neither the other call nor the runner's
          // object. A body that isn't a record goes in as an empty one.
          engine.step(ACCOUNT, record(structuredClone(body)));
          return engine.step(ACCOUNT, record(structuredClone(body)));
        },
        audio: async (wav, window) => measure(Buffer.from(wav as Uint8Array), encodeWindow(window)),
        style: async (body) => learnStyle(record(body)),
      },
      runs: {
        // The name follows from the charges so far: run-1 before the first, run-2 after it. Opened
        // twice with no charge between, it gives the same name.
        open: async () => `run-${charges.length + 1}`,
        start: async () => {},
        extend: async () => {},
        settle: async () => {},
      },
      transcribe: async () => heard,
    }),
    store: {
      // A job is kept as JSON text, so later changes to the runner's object don't reach the saved
      // one. An unknown id loads as null, because the text "null" is parsed in its place.
      save: async (id, job) => void saved.set(id, JSON.stringify(job)),
      load: async (id): Promise<JobRecord | null> => JSON.parse(saved.get(id) ?? "null"),
      list: async () => [...saved.keys()],
    },
    clock: systemClock,
    isWindows: false,
    renderSpec: 3,
    emit: (event) => events.push(event),
    decode,
    probe: null,
    probeSound: null,
    savedStyle: null,
    resolveAsks: null,
    laneNeeds,
  });
  return { runner, events, charges, arrange: engine.arrange };
}
