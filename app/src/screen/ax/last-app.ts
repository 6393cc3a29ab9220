/**
 * NAME     last-app: tracks the app that the user was last in, excluding ours
 * PURPOSE  A question typed into one of our windows is about the app behind it.
 * SCOPE    watchLastApp
 */
import type { Platform } from "#main/platform/types.ts";
import type { AxReader } from "./reader/index.ts";
import { isRecord } from "#main/shared/values.ts";

const CAME_FORWARD = "NSWorkspaceDidActivateApplicationNotification";
/** "<NSRunningApplication: 0x6000 (com.apple.Safari - 1234)>" */
const DESCRIBED = /\([\w.-]+ - (\d+)\)/;

interface Deps {
  reader: Pick<AxReader, "readFront"> | undefined;
  area: Pick<Platform["overlay"], "onWorkspace">;
}

/** The reader may still be starting. */
const FIRST_LOOKS = 5;

/** Returns a function that gives that app's process id, or null while unknown. */
export function watchLastApp({ reader, area }: Deps): () => number | null {
  let last: number | null = null;
  const note = (pid: number | null): void => {
    if (pid !== null && pid !== process.pid) last = pid;
  };
  area.onWorkspace(CAME_FORWARD, (_event, info) => note(pidFrom(info)));
  void lookFirst();
  return () => last;

  /** Finds the app that was already in front when watching began. */
  async function lookFirst(): Promise<void> {
    for (let looks = 0; reader && last === null && looks < FIRST_LOOKS; looks++) {
      const { pid } = await reader.readFront();
      if (last === null) note(pid);
    }
  }
}

function pidFrom(info: unknown): number | null {
  const app = isRecord(info) ? info["NSWorkspaceApplicationKey"] : null;
  const pid = isRecord(app) ? app["processIdentifier"] : DESCRIBED.exec(String(app))?.[1];
  return Number(pid) || null;
}
