/**
 * NAME     notice-book: remembers the system windows that the last screen-control picture looked through
 * PURPOSE  A banner's empty window and the pointer's own window cover the target, but hide nothing of it.
 * SCOPE    createNoticeBook. The capture writes it. The input helper and the run's own surfaces read it.
 */
import type { LookedThrough } from "#main/screen/capture/cu-mask.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { ListedWindow } from "../input-helper/types.ts";
import { noticeSide, pointerWindows } from "../screen-checks/shot-windows.ts";

/** Far longer than the pause between two pictures of a run at work, and short against a banner that comes later. */
const CU_NOTICE_FRESH_MS = 30_000;

export interface NoticeBook {
  /** Where banners appear, or null if that is unknown. Nothing is then looked through. */
  readonly side: () => ReturnType<typeof noticeSide>;
  readonly keep: (through: readonly LookedThrough[]) => void;
  readonly keepPointer: (windows: readonly ListedWindow[]) => void;
  readonly forget: () => void;
  /** `column`: the area in which banners appear. */
  readonly current: () => { id: number; column: Box } | null;
  /** The numbers of the remembered windows, which input looks through. */
  readonly windows: () => number[];
}

export function createNoticeBook(
  clock: Pick<Clock, "monotonic">,
  languages: () => readonly string[],
): NoticeBook {
  let seen: { id: number; column: Box; at: number } | null = null;
  let pointer: { ids: number[]; at: number } | null = null;
  const isFresh = (kept: { at: number } | null): boolean =>
    kept !== null && clock.monotonic() - kept.at <= CU_NOTICE_FRESH_MS;
  const current = () =>
    seen && isFresh(seen) ? { id: seen.id, column: { ...seen.column } } : null;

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
    forget() {
      seen = pointer = null;
    },
    current,
    windows: () => [current()?.id ?? [], isFresh(pointer) ? (pointer?.ids ?? []) : []].flat(),
  };
}
