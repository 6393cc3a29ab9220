/**
 * NAME     ax-quiet: turns a browser's accessibility off again after our reads turned it on
 * PURPOSE  A browser uses more CPU while its accessibility is on, so it is restored once reads
 *          stop.
 * SCOPE    createAxQuiet; the reads of screen/wire.ts go through it, and so do those of the Notetaker
 * NOTES    What the user or the browser had turned on before is never turned off.
 */
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";

/** How long both the browser and the app must be idle. */
export const AX_QUIET_MS = 120_000;
/** Retry interval while the app is busy. */
export const AX_RETRY_MS = 15_000;

/** What a read reports of the app it read. */
export interface WakingRead {
  pid?: number | null;
  /** It turned a browser's accessibility on. */
  wokenForChromium: boolean;
  /** The browser's previous accessibility setting; absent when not queried. */
  manualWas?: boolean | null;
}

export interface AxQuiet {
  /** Runs a read and tracks the browser that it woke. Waits while a browser is being restored. */
  read<Read extends WakingRead>(read: () => Promise<Read>): Promise<Read>;
  /** Restores every browser, at quit. */
  putBackAll(): Promise<void>;
}

export interface AxQuietDeps {
  clock: Pick<Clock, "monotonic" | "after">;
  unwake: (pid: number) => Promise<boolean>;
  /** Drops the cached scene, whose accessibility trees no longer exist. */
  invalidate: () => void;
  /** True if a run is active, or the user talked to Moxel within this time. */
  inUse: (withinMs: number) => boolean;
}

export function createAxQuiet(deps: AxQuietDeps): AxQuiet {
  const { clock } = deps;
  /** Process id, and when it was last read. */
  const _axWoke = new Map<number, number>();
  let _axReads = 0;
  let _axUnwaking: Promise<void> | null = null;
  let isArmed = false;

  function arm(ms: number): void {
    if (isArmed) return;
    isArmed = true;
    clock.after(ms, () => void _axQuietTick());
  }

  function _noteAxWake({ pid, wokenForChromium, manualWas }: WakingRead): void {
    if (!pid) return;
    if (!_axWoke.has(pid) && (!wokenForChromium || manualWas === true)) return;
    _axWoke.set(pid, clock.monotonic());
    arm(AX_QUIET_MS);
  }

  async function _axQuietTick(): Promise<void> {
    isArmed = false;
    if (_axReads > 0 || deps.inUse(AX_QUIET_MS)) return arm(AX_RETRY_MS);
    const now = clock.monotonic();
    await _unwakeAx(
      [..._axWoke.keys()].filter((pid) => now - (_axWoke.get(pid) ?? 0) >= AX_QUIET_MS),
    );
    if (_axWoke.size === 0) return;
    const oldest = Math.min(..._axWoke.values());
    arm(Math.max(AX_RETRY_MS, oldest + AX_QUIET_MS - clock.monotonic()));
  }

  function _unwakeAx(pids: readonly number[]): Promise<void> {
    if (pids.length === 0) return Promise.resolve();
    const asked = pids.map((pid) => {
      _axWoke.delete(pid);
      return deps.unwake(pid).catch(() => false);
    });
    const run = Promise.all(asked).then(() => {
      attempt(deps.invalidate); // every later read waits for this run
      if (_axUnwaking === run) _axUnwaking = null;
    });
    _axUnwaking = run;
    return run;
  }

  return {
    async read(read) {
      await _axUnwaking;
      _axReads += 1;
      try {
        const answer = await read();
        _noteAxWake(answer);
        return answer;
      } finally {
        _axReads -= 1;
      }
    },
    putBackAll: () => _unwakeAx([..._axWoke.keys()]),
  };
}
