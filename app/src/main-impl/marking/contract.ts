/**
 * NAME     contract: marking an area of the screen to ask about
 * PURPOSE  The talk chord can start a selection, and can attach an area to its turn.
 * SCOPE    Types only; the `marking` feature.
 */
import type { DrawMode, RegionAsk } from "#main/overlay/draw-mode.ts";
import type { TalkDrawing } from "#main/overlay/ipc/draw.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { Parts } from "../core/parts.ts";

export interface Marking {
  readonly drawMode: DrawMode;
  readonly regionAsk: RegionAsk;
  /** Asks about an area marked with the chord held, in global points. */
  readonly onMarkRegion: (area: Box) => unknown;
  readonly parts: Parts<MarkingParts>;
}

export interface MarkingParts {
  /** The drawing that the user makes while holding the talk chord. */
  talkDrawing?: TalkDrawing;
}
