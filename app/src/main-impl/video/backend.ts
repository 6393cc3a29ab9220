/**
 * NAME     backend: the gateway's video engine, as the signed-in account may use it
 */
import { tmpdir } from "node:os";
import { createGradeNeed } from "#main/editing/analysis/colour/grade-need.ts";
import { buildContactSheet, packSheet } from "#main/editing/frames/index.ts";
import { createWaveThreeNeeds, type WaveThreeDeps } from "#main/editing/wave3-needs.ts";
import {
  decodeSource,
  probeMedia,
  probeRecording,
  probeSound,
  transcribePcm,
} from "#main/jobs/listener/index.ts";
import { createJobRunner, type JobRunner } from "#main/jobs/runner/index.ts";
import type { JobEvent, JobRecord } from "#main/jobs/runner/types.ts";
import type { JobStores } from "#main/jobs/store/index.ts";
import { platform } from "#main/platform/index.ts";
import { createVideoEngine } from "#main/services/gateway/video-engine.ts";
import { sleep } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";

/** A cut's pictures, on one sheet for the engine. */
const drawSheet: WaveThreeDeps["drawSheet"] = async (file, tiles, { rate, signal }) => {
  const { width, height } = await probeMedia(file, { platform: platform() });
  if (!width || !height) throw new Error("the recording has no picture");
  const options = { rate, width, height, signal };
  const sheet = await buildContactSheet(file, tiles, { platform: platform() }, options);
  if (!sheet.ok) throw new Error(sheet.why);
  return { ...packSheet(sheet) };
};

const SIGNED_OUT = "Sign in to Ottervale to edit videos.";

export function createRunner(
  core: Core,
  stores: JobStores,
  emit: (event: JobEvent) => void,
  readback: WaveThreeDeps["readback"],
): JobRunner {
  const { account, clock } = core;
  const { apps, id } = platform();
  const { records } = stores;
  const decode = (file: string, signal: AbortSignal) =>
    decodeSource(file, { apps, tmpDir: tmpdir(), signal });
  const cuts = createWaveThreeNeeds({ clock, decode, drawSheet, readback });
  return createJobRunner({
    backend() {
      const engine = createVideoEngine(account.auth.gateway());
      const lanes = account.lanes();
      if (!engine || !lanes) return { reason: SIGNED_OUT };
      return {
        kind: "gateway",
        engine,
        runs: account.agentRuns,
        transcribe: (pcm, { language, signal, resume, onProgress }) =>
          transcribePcm(pcm, {
            lanes,
            language,
            signal,
            onProgress,
            ...(resume && { resume }),
            wait: (ms, aborted) => sleep(clock, ms, aborted),
          }),
      };
    },
    store: {
      save: (jobId, record) => records.save(jobId, record),
      // Only the runner writes these records.
      load: async (jobId) => (await records.load(jobId)) as JobRecord | null,
      list: () => records.list(),
    },
    clock,
    isWindows: id === "windows",
    renderSpec: 3,
    emit,
    decode,
    probe: (file) => probeRecording(file, { platform: platform() }),
    probeSound: (file) => probeSound(file, { platform: platform() }),
    savedStyle: (styleId) => stores.styles.load(styleId),
    resolveAsks: null,
    laneNeeds: {
      refine: cuts.refine,
      frames: cuts.frames,
      timeline: cuts.timeline,
      grade: createGradeNeed({ platform: platform(), isWindows: id === "windows" }),
    },
  });
}
