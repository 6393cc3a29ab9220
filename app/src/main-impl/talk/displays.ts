/**
 * NAME     displays: the displays that a talk turn captures
 * PURPOSE  The display under the pointer leads: coordinates are stated in its picture.
 * SCOPE    listDisplays, for the talk engine
 */
import type { TalkDisplay } from "#main/moxel/talk/talk-mode/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Displays } from "#main/shell/contract.ts";

/** Each further display is one more capture in every hold. */
export const MAX_TALK_DISPLAYS = 3;

type Screen = Pick<
  Displays,
  "getAllDisplays" | "getPrimaryDisplay" | "getDisplayNearestPoint" | "getCursorScreenPoint"
>;

/** With `mainLeads`, the primary display takes the place of the one under the pointer. */
export function listDisplays(screen: Screen, { mainLeads = false } = {}): TalkDisplay[] {
  const pointed = () => screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  const cursorId = attempt(() => (mainLeads ? screen.getPrimaryDisplay() : pointed()).id);
  const listed = attempt(() => {
    const primaryId = screen.getPrimaryDisplay().id;
    return screen
      .getAllDisplays()
      .map(({ id, bounds, scaleFactor }) => ({
        id,
        bounds,
        scaleFactor,
        isCursorDisplay: id === cursorId,
        isPrimary: id === primaryId,
      }))
      .toSorted((a, b) => Number(b.isCursorDisplay) - Number(a.isCursorDisplay))
      .slice(0, MAX_TALK_DISPLAYS);
  });
  return listed ?? [{ id: "primary", isCursorDisplay: true }];
}
