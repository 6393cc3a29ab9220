/**
 * NAME     backend: the gateway's video engine, as the signed-in account may use it
 */
import { tmpdir } from "node:os";
import { createGradeNeed } from "#main/editing/analysis/colour/grade-need.ts";
import { retouchNeeds } from "#main/editing/analysis/skin/retouch-needs.ts";
import { buildContactSheet, packSheet } from "#main/editing/frames/index.ts";
import { measure } from "#main/editing/story/measuring/index.ts";
import { checkLut, listLuts } from "#main/editing/story/user-luts/index.ts";
import { createCutNeeds, type CutNeedsDeps } from "#main/editing/cut-needs.ts";
import { envHatch } from "#main/app/env-hatch.ts";
import type { DevEngine } from "#main/jobs/dev-engine.ts";
import { chooseEngine, ENGINE_OVERRIDE_ENV, SIGN_IN } from "#main/jobs/gates/engine-choice.ts";
import {
  decodeSource,
  probeMedia,
  probeRecording,
  probeSound,
  transcribePcm,
} from "#main/jobs/listener/index.ts";
import { createJobRunner, type JobRunner } from "#main/jobs/runner/index.ts";
import type { JobRecord, RunnerDeps } from "#main/jobs/runner/types.ts";
import type { JobStores } from "#main/jobs/store/index.ts";
import { platform } from "#main/platform/index.ts";
import { createVideoEngine } from "#main/services/gateway/video-engine.ts";
import { sleep } from "#main/shared/async.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Core } from "../core/contract.ts";
import { lutRegistry } from "./story.ts";

/** A cut's pictures, on one sheet for the engine. */
const drawSheet: CutNeedsDeps["drawSheet"] = async (file, tiles, { rate, signal }) => {
  // The sheet is laid out from the picture's size, so a file without one, such as a sound
  // recording, has to stop here. A width or height of 0 is refused like a missing one.
  const { width, height } = await probeMedia(file, { platform: platform() });
  if (!width || !height) throw new Error("the recording has no picture");
  const options = { rate, width, height, signal };
  const sheet = await buildContactSheet(file, tiles, { platform: platform() }, options);
  // A failed sheet comes back as a value with its reason in `why`. Throwing turns it into a
  // rejection, so callers of `drawSheet` have a single way to learn of failure.
  if (!sheet.ok) throw new Error(sheet.why);
  return { ...packSheet(sheet) };
};

/**
 * Shared by the runner and by the cut needs in createRunner, so both read a source with the same
 * platform and temporary folder. The caller's signal is handed on to the decoder.
 */
export const decode = (file: string, signal: AbortSignal) =>
  decodeSource(file, { platform: platform(), tmpDir: tmpdir(), signal });

/** Read afresh for each job, so that a sign-in counts at once. */
export function createBackend(
  { account, clock }: Core,
  development: DevEngine,
): RunnerDeps["backendNow"] {
  // Nothing from the account or the development host is kept between calls. What one call reads
  // does stay fixed for the backend it returns: `transcribe` below keeps using the `lanes` read
  // here, even if the account changes later.
  return () => {
    const engine = createVideoEngine(account.auth.gateway());
    const lanes = account.lanes();
    const host = development.host();
    // Signed in means both an engine and lanes. With an engine but null lanes, `signedIn` is
    // false, which agrees with the check before the gateway backend is returned.
    const choice = chooseEngine({
      packaged: isRealPackaged(),
      override: envHatch(ENGINE_OVERRIDE_ENV),
      signedIn: engine !== null && lanes !== null,
      devHost: host !== null,
    });
    // `host` is tested along with the choice because it may be null, and spreading null would give
    // a dev backend without any of the host's fields.
    if (choice.engine === "dev" && host) return { kind: "dev", ...host };
    // Whatever can't run ends here, including a "dev" choice without a host. The answer then has a
    // `reason` and no `kind`; SIGN_IN fills in when the choice gave no reason.
    if (!engine || !lanes || choice.engine !== "gateway")
      return { reason: choice.reason ?? SIGN_IN };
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
          // Waits run on the core's clock, the same one the runner is given, so a replaced clock
          // governs both.
          wait: (ms, aborted) => sleep(clock, ms, aborted),
        }),
    };
  };
}

/**
 * Builds the one object through which the runner reaches disk, decoder, probes and analysis.
 * `backendNow`, `emit` and `resolveAsks` pass through in `deps`, which is spread first, so a field
 * named here wins over one of the same name. In `laneNeeds` likewise, later entries win over
 * `footageNeeds`.
 */
export function createRunner(
  core: Core,
  {
    jobStores,
    readback,
    footageNeeds,
    ...deps
  }: Pick<RunnerDeps, "backendNow" | "emit" | "resolveAsks"> &
    Pick<CutNeedsDeps, "readback"> & {
      jobStores: JobStores;
      /** Those about the clips of films and cutaways. */
      footageNeeds: RunnerDeps["laneNeeds"];
    },
): JobRunner {
  const { clock } = core;
  const { id } = platform();
  const { records } = jobStores;
  // Made once per runner; its `refine`, `frames` and `timeline` are handed out below as lane
  // needs.
  const cuts = createCutNeeds({ clock, decode, drawSheet, readback });
  return createJobRunner({
    ...deps,
    store: {
      save: (jobId, record) => records.save(jobId, record),
      // Only the runner writes these records.
      load: async (jobId) => (await records.load(jobId)) as JobRecord | null,
      list: () => records.list(),
    },
    clock,
    isWindows: id === "windows",
    renderSpec: 3,
    decode,
    probe: (file) => probeRecording(file, { platform: platform() }),
    probeSound: (file) => probeSound(file, { platform: platform() }),
    savedStyle: (styleId) => jobStores.styles.load(styleId),
    laneNeeds: {
      ...footageNeeds,
      refine: cuts.refine,
      frames: cuts.frames,
      timeline: cuts.timeline,
      ...retouchNeeds({
        platform: platform(),
        facts: (...faces) => measure("skin", { faces }),
      }),
      grade: createGradeNeed({
        platform: platform(),
        isWindows: id === "windows",
        // The registry is looked up again on each call, not once when the runner is made.
        luts: () => listLuts(lutRegistry(core)),
        checkLut,
        match: (...colours) => measure("grade", { colours }),
      }),
    },
  });
}
