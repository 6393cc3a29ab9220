/**
 * NAME     cursor: where the pointer is, for a page that asks
 * PURPOSE  Moxel's flights and notes start from the real pointer, whichever display it is on.
 * SCOPE    registerCursorIpc
 */
import type { ChannelRegistry, PageEvent, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Point } from "#main/shell/contract.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  /** In global points. */
  cursor: () => Point;
  /**
   * Converts to the display's local points; unchanged for a page that is not an overlay. Null when
   * there is no position.
   */
  toLocal: (at: Point, sender: PageEvent["sender"]) => Point | null;
}

export function registerCursorIpc({ channels, fromTrustedAppFrame, cursor, toLocal }: Deps): void {
  channels.handle(
    "moxel:cursor-position",
    fromTrustedAppFrame,
    ({ sender }) => attempt(() => toLocal(cursor(), sender)) ?? null,
    null,
  );
}
