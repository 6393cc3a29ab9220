/**
 * NAME     exports: connects the movie exporter to the settings, the folders and the app's shutdown
 */
import { join } from "node:path";
import { createRenderRunner, type RenderRunner } from "#main/editing/render/runner/index.ts";
import { clearBedFolder, prepareBedFolder } from "#main/editing/studio/bed-folder.ts";
import { platform } from "#main/platform/index.ts";
import { createLog } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("video");

export interface Exports extends RenderRunner {
  /** The folder for previews of a bed of loops. Null where there can be none. */
  folder: () => string | null;
}

export function createExports(core: Core): Exports {
  const { clock, dataFolder, settings, shell } = core;
  const folder = join(dataFolder, "editing", "beds");
  let bedFolder: string | null = null;
  core.onStartup("home", () => {
    bedFolder = prepareBedFolder(folder);
  });
  core.onQuit("studio-previews", () => clearBedFolder(folder));
  const runner = createRenderRunner({
    platform: platform(),
    clock,
    log: (line) => log.warn(line),
    allowed() {
      const { enabled, studio } = settings.getSettings().video;
      return enabled !== false && studio !== false;
    },
    bedFolder: () => bedFolder,
  });
  core.busy.contribute({ export: () => runner.busy() });
  let movie: Promise<unknown> = Promise.resolve();
  // On macOS the exporter is a program of its own, which would go on without the app.
  core.onQuit("helpers", () => (runner.cancel() ? movie : null));
  return {
    ...runner,
    render(...request) {
      if (runner.busy()) return runner.render(...request); // which refuses a second one
      // A long movie is made while nobody touches the computer.
      const awake = shell.powerSaveBlocker.start("prevent-app-suspension");
      const made = runner.render(...request);
      movie = made.finally(() => shell.powerSaveBlocker.stop(awake)).catch(() => undefined);
      return made;
    },
    folder: () => bedFolder,
  };
}
