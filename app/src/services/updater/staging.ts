/**
 * NAME     staging: hands a verified build to the macOS updater for staging
 * PURPOSE  Install problems are explained in one plain sentence instead of showing as a failed check.
 * SCOPE    stageWithSystem, for the updater.
 */
import type { Clock } from "#main/shared/clock.ts";
import type { NativeUpdater } from "#main/shell/contract.ts";

export const STAGE_TIMEOUT_MS = 300_000;

export interface Staging {
  /** Resolves to null once staged, or to a sentence that explains the failure. */
  readonly problem: Promise<string | null>;
  /** Stops waiting and removes the listeners. */
  end(): void;
}

/** The system updater fetches the file that the framework serves. The first outcome wins. */
export function stageWithSystem(native: NativeUpdater, clock: Pick<Clock, "after">): Staging {
  let end = () => {};
  const problem = new Promise<string | null>((done) => {
    const staged = () => finish(null);
    const refused = (error?: Error) => finish(installProblem(error));
    const stopTimer = clock.after(STAGE_TIMEOUT_MS, () => finish(TIMED_OUT));
    end = () => {
      stopTimer();
      native.removeListener("update-downloaded", staged);
      native.removeListener("error", refused);
    };
    function finish(outcome: string | null): void {
      end();
      done(outcome);
    }
    native.on("update-downloaded", staged);
    native.on("error", refused);
    try {
      native.checkForUpdates();
    } catch (error) {
      refused(error instanceof Error ? error : undefined);
    }
  });
  return { problem, end: () => end() };
}

const TIMED_OUT = "macOS took too long to prepare the update. Check again later.";
const PROBLEMS: readonly (readonly [RegExp, string])[] = [
  [
    /read-?only|translocat/i,
    "Ottervale can update itself only from the Applications folder. Move it there and open it again.",
  ],
  [
    /code signature|code requirement|did not pass validation|not signed/i,
    "This copy of Ottervale can’t update itself. Download the newest version from the website.",
  ],
  [/no space|disk full|ENOSPC|out of space/i, "There isn’t enough free space on the disk."],
  [
    /permission|not permitted|EACCES|EPERM|privilege/i,
    "This user account isn’t allowed to replace Ottervale. Ask whoever manages this Mac.",
  ],
];
const UNKNOWN = "macOS couldn’t install the update. Check again later.";

/** The system's message may contain a path or URL, so only its category is reported. */
function installProblem(error: unknown): string {
  const message = error instanceof Error ? error.message : "";
  return PROBLEMS.find(([kind]) => kind.test(message))?.[1] ?? UNKNOWN;
}
