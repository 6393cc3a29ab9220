/**
 * NAME     notice-book: remembers the system windows that the last screen-control picture looked through
 * PURPOSE  A banner's empty window and the pointer's own window cover the target, but hide nothing of it.
 * SCOPE    createNoticeBook. The capture writes it. The input helper and the run's own surfaces read it.
 */
import type { LookedThrough } from "#main/screen/capture/cu-mask.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { ExecSessions } from "../exec-session/index.ts";
import type { ListedWindow } from "../input-helper/types.ts";
import { noticeSide, pointerWindows } from "../screen-checks/shot-windows.ts";

/** Far longer than the pause between two pictures of a run at work, and short against a banner that comes later. */
const CU_NOTICE_FRESH_MS = 30_000;

export interface NoticeBook {
  /** Where banners appear, or null if that is unknown. Nothing is then looked through. */
  readonly side: () => ReturnType<typeof noticeSide>;
  readonly keep: (through: readonly LookedThrough[]) => void;
  readonly keepPointer: (windows: readonly ListedWindow[]) => void;
  /** `column`: the area in which banners appear. */
  readonly current: () => { id: number; column: Box } | null;
  /** The numbers of the remembered windows, which input looks through. */
  readonly windows: () => number[];
}

export function createNoticeBook({
  clock,
  sessions,
  languages,
}: {
  clock: Pick<Clock, "monotonic">;
  sessions: Pick<ExecSessions, "onStart">;
  /** The user's preferred languages. */
  languages: () => readonly string[];
}): NoticeBook {
  let seen: { id: number; column: Box; at: number } | null = null;
  let pointer: { ids: number[]; at: number } | null = null;
  const isFresh = (kept: { at: number } | null): boolean =>
    kept !== null && clock.monotonic() - kept.at <= CU_NOTICE_FRESH_MS;
  const current = () =>
    seen && isFresh(seen) ? { id: seen.id, column: { ...seen.column } } : null;

  // Only a run's own pictures tell what its input may look through.
  sessions.onStart((session) => void session.done().then(() => (seen = pointer = null)));

  return {
    side: () => noticeSide(languages()),
    keep([first]) {
      const column = first?.cover[0];
      seen =
        first && column ? { id: first.id, column: { ...column }, at: clock.monotonic() } : null;
    },
    keepPointer(windows) {
      const ids = pointerWindows(windows);
      pointer = ids.length > 0 ? { ids, at: clock.monotonic() } : null;
    },
    current,
    windows: () => [current()?.id ?? [], isFresh(pointer) ? (pointer?.ids ?? []) : []].flat(),
  };
}
