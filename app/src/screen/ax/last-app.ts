/**
 * NAME     last-app: tracks the app that the user was last in, excluding ours
 * PURPOSE  A question typed into one of our windows is about the app behind it.
 * SCOPE    watchLastApp
 * NOTES    On macOS our app stays in front after its last window was hidden, until the user clicks elsewhere.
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
  /** Gets the id of the app that was in front when watching began. The system tells only of later ones. */
  onFirst?: (id: string) => void;
}

/** The reader may still be starting. */
const FIRST_LOOKS = 5;

export interface LastApp {
  /** That app's process id; null while unknown. */
  pid(): number | null;
  /** Our own app came to the front after it. */
  isCovered(): boolean;
}

export function watchLastApp({ reader, area, onFirst }: Deps): LastApp {
  let last: number | null = null;
  let isOwnInFront = false;
  const note = (pid: number | null): void => {
    isOwnInFront = pid === process.pid;
    if (pid !== null && !isOwnInFront) last = pid;
  };
  area.onWorkspace(CAME_FORWARD, (_event, info) => note(pidFrom(info)));
  void lookFirst();
  return { pid: () => last, isCovered: () => isOwnInFront };

  /** Finds the app that was already in front when watching began. */
  async function lookFirst(): Promise<void> {
    for (let looks = 0; reader && last === null && looks < FIRST_LOOKS; looks++) {
      const { pid, app } = await reader.readFront();
      if (last !== null) return;
      note(pid);
      if (last !== null && app) onFirst?.(app);
    }
  }
}

function pidFrom(info: unknown): number | null {
  const app = isRecord(info) ? info["NSWorkspaceApplicationKey"] : null;
  const pid = isRecord(app) ? app["processIdentifier"] : DESCRIBED.exec(String(app))?.[1];
  return Number(pid) || null;
}
