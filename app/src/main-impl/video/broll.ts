/**
 * NAME     broll: connects cutaways from the user's own footage to the media framework
 */
import { resolveLibrary } from "#main/editing/broll/index.ts";
import { probeMedia } from "#main/jobs/listener/index.ts";
import type { AsksDeps } from "#main/jobs/runner/asks/index.ts";
import { platform } from "#main/platform/index.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("editing");

/** Finds the clips for a plan. */
export function createFootage(): NonNullable<AsksDeps["footage"]> {
  return async ({ pickFolders, ...request }) => {
    const answer = await resolveLibrary(request, {
      probe: (file) => probeMedia(file, { platform: platform() }),
      pickFolders,
    });
    if (answer.ok && answer.skipped > 0) {
      log.debug("files that give no cutaways were passed over:", answer.skipped);
    }
    return answer;
  };
}
