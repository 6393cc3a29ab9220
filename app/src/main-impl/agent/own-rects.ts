/**
 * NAME     own-rects: the parts of a display on which a screen-control run never acts
 * PURPOSE  A run must not answer one of the application's own cards, or dismiss a notification.
 * SCOPE    createOwnRects
 * NOTES    Each source only adds areas, and one that fails leaves the others standing.
 */
import type { OwnRect } from "#main/agents/gates/cu-action-tier/index.ts";
import type { NoticeBook } from "#main/agents/cua/screen-control/notice-book.ts";
import { computeNotchGeometry } from "#main/notch/gates/notch-geometry.ts";
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { type Box, rectToBox } from "#page/lib/common/geometry.ts";
import type { Core } from "../core/contract.ts";

/** The pill reacts to a pointer that comes near. */
const PILL_PAD = 8;

export function createOwnRects(
  { shell, overlays }: Pick<Core, "shell" | "overlays">,
  book: NoticeBook,
): (displayId: number | string | null) => OwnRect[] {
  const { ownSurfaces } = overlays;

  function pillOn(displayId: number | string | null): Box[] {
    if (platform().id !== "mac") return [];
    const display = shell.screen
      .getAllDisplays()
      .find(({ id }) => String(id) === String(displayId));
    const pill = computeNotchGeometry(display ?? null);
    if (!pill) return [];
    const { x, y, w, h } = rectToBox(pill);
    return [{ x: x - PILL_PAD, y, w: w + 2 * PILL_PAD, h: h + PILL_PAD }];
  }

  return (displayId) =>
    [
      () => pillOn(displayId),
      () => ownSurfaces.cuOwnSurfaces().rects,
      () => ownSurfaces.cuCardRects(),
      (): OwnRect[] => {
        const notices = book.current();
        return notices ? [{ ...notices.column, why: "notice-column" }] : [];
      },
    ].flatMap((source): readonly OwnRect[] => attempt<readonly OwnRect[]>(source) ?? []);
}
