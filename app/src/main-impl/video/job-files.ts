/**
 * NAME     job-files: the user's own files in video jobs: panels, styles, what a plan asks for, results
 */
import { readReference } from "#main/editing/analysis/reference-facts.ts";
import { inventoryLoops } from "#main/editing/catalog/apple-loops/index.ts";
import { planAsks } from "#main/editing/native-recipes/index.ts";
import { canExport } from "#main/editing/render/can-export.ts";
import { measure } from "#main/editing/story/measuring/index.ts";
import { lutsForPlan, registerFromCatalog } from "#main/editing/story/user-luts/index.ts";
import { openWithApp } from "#main/jobs/editor-app.ts";
import { createFilePanels, type FilePanels } from "#main/jobs/file-panels.ts";
import type { JobCalls } from "#main/jobs/ipc/jobs.ts";
import { probeRecording, probeSound } from "#main/jobs/listener/index.ts";
import { createAsksResolver } from "#main/jobs/runner/asks/index.ts";
import { createResultOpener } from "#main/jobs/runner/open-result.ts";
import { createPickers } from "#main/jobs/runner/pickers.ts";
import { createStyleLearner } from "#main/jobs/runner/styles/learn-style.ts";
import { newestStyle } from "#main/jobs/runner/styles/saved-styles.ts";
import type { JobRecord, ResolveAsks, RunnerDeps } from "#main/jobs/runner/types.ts";
import type { JobStores } from "#main/jobs/store/index.ts";
import { readSubtitles } from "#main/jobs/subtitle-file.ts";
import { platform } from "#main/platform/index.ts";
import type { Core } from "../core/contract.ts";
import { decode } from "./backend.ts";
import { createFootage } from "./broll.ts";
import type { Catalogs } from "./catalogs.ts";
import { lutRegistry } from "./story.ts";

/**
 * The runner is left out of the type, so whoever puts the jobs together has to add it. What is
 * added is needed beyond the calls: the shared file panels, and the resolver for what a plan asks
 * of the user.
 */
export interface JobFiles extends Omit<JobCalls, "runner"> {
  panels: FilePanels;
  resolveAsks: ResolveAsks;
}

export function createJobFiles(
  core: Core,
  deps: { jobStores: JobStores; catalogs: Catalogs; backendNow: RunnerDeps["backendNow"] },
): JobFiles {
  const { account, clock, issuedPaths, shell } = core;
  const { jobStores, catalogs, backendNow } = deps;
  const { styles, records } = jobStores;
  const probe = (file: string) => probeRecording(file, { platform: platform() });
  // The same panels serve the pickers below and are handed out in the result, so other users of
  // them need not create a second set.
  const panels = createFilePanels({ shell, clock, returnFront: core.cards.returnFront });
  // Holds the path of the list, a clock and a cube reader, not the LUTs themselves. Reading and
  // registering below get the same object, and story mode builds its own from the same function,
  // so all of them point to one luts.json.
  const registry = lutRegistry(core);
  const opening = core.cards.noteStarting;
  // On Windows the check of a plan's recipes gets null for a catalog, and Final Cut is not looked
  // for at all.
  const isWindows = platform().id === "windows";
  const pickers = createPickers({
    panels,
    issuedPaths,
    probe,
    probeSound: (file) => probeSound(file, { platform: platform() }),
    readSubtitles,
  });
  return {
    panels,
    pickers,
    styles,
    learnStyle: createStyleLearner({
      clock,
      backendNow,
      styles,
      // Passed as a function, so the key is looked up when the learner asks for it and not when
      // the app starts. The samples come from the pickers above in the same way.
      account: () => account.key(),
      pickSamples: (wait) => pickers.choose("samples", wait),
      decode,
    }),
    openResult: createResultOpener({
      store: { load: async (id) => (await records.load(id)) as JobRecord | null },
      // The start is noted before the path goes to the system, because the other app may come to
      // the front before the promise settles. `openWithApp` gets the same callback for the same
      // reason.
      openPath(path) {
        opening();
        return shell.shell.openPath(path);
      },
      openWithApp: (bundleId, path) => openWithApp(bundleId, path, { opening }),
    }),
    resolveAsks: createAsksResolver({
      pickers,
      issuedPaths,
      canExport: (file) => canExport(file, { platform: platform() }),
      // Looks in the same store that `learnStyle` is given, at the time of the question and not
      // when the resolver is built.
      newestStyle: () => newestStyle(styles),
      // In this version the user starts Final Cut's own features by hand.
      nativeCheck: async (recipes) =>
        planAsks(
          recipes.map((recipe) => ({ recipe })),
          isWindows ? null : await catalogs.liveFinalCut(),
          { now: clock.now(), byHand: true, isWindows },
        ),
      loops: platform().id === "mac" ? async () => (await inventoryLoops()).loops : null,
      luts: {
        read: () => lutsForPlan(registry),
        // Without a catalog the name is still passed on, with an empty list of LUTs, so it is
        // `registerFromCatalog` that decides what an unknown name leads to.
        async register(name) {
          const catalog = await catalogs.checkedFinalCut();
          return registerFromCatalog(name, catalog?.luts ?? [], registry);
        },
        isWindows,
      },
      reference: {
        // Unlike `probe` above, this one passes `maybeSilent`, as a reference film may come
        // without sound.
        probe: (file) => probeRecording(file, { platform: platform(), maybeSilent: true }),
        decode,
        read: (file, options) =>
          readReference(
            file,
            { platform: platform(), look: (pictures) => measure("captions", { pictures }) },
            options,
          ),
      },
      footage: createFootage(),
    }),
  };
}
