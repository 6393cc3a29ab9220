/**
 * NAME     broll: connects cutaways from the user's own footage to the file panels and the media framework
 */
import { resolveLibrary } from "#main/editing/broll/index.ts";
import { type FilePanels, pickerOptions } from "#main/jobs/file-panels.ts";
import { probeMedia } from "#main/jobs/listener/index.ts";
import type { AsksDeps } from "#main/jobs/runner/asks/index.ts";
import { platform } from "#main/platform/index.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("editing");

/** Finds the clips for a plan. Folders that were chosen before open no panel. */
export function createFootage({ showPicker }: FilePanels): NonNullable<AsksDeps["footage"]> {
  return async ({ folders, ...request }) => {
    const answer = await resolveLibrary(request, {
      probe: (file) => probeMedia(file, { platform: platform() }),
      async pickFolders() {
        if (folders) return folders;
        const panel = await showPicker(pickerOptions("broll-folders"), { yields: true });
        return panel.canceled ? [] : panel.filePaths;
      },
    });
    if (answer.ok && answer.skipped > 0) {
      log.info("files that give no cutaways were passed over:", answer.skipped);
    }
    return answer;
  };
}
