/**
 * NAME     draw: handles the pages' reports of an area that the user drew
 * PURPOSE  Each area goes to what it was drawn for: the talk turn, or a question of its own.
 * SCOPE    Exports registerDrawIpc.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { PageContents } from "#main/shell/contract.ts";

const log = createLog("draw");

/** What was drawn while the talk keys were held. */
export interface TalkDrawing {
  /** True while the turn is waiting for the areas. */
  active(): boolean;
  /** Each area's corners, in native pixels of the main display; an empty list when none was drawn. */
  take(areas: readonly unknown[]): void;
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  fromTrustedAppFrame: SenderCheck;
  /** Closes Settings first, since it may cover the area to select. */
  startFromSettings: () => Promise<void>;
  askAbout: (corners: unknown) => Promise<boolean>;
  captured: (page: Pick<PageContents, "id">, ok: boolean) => void;
  talkDrawing: () => TalkDrawing | null;
  /** Called when the selection ends. */
  ended: () => void;
  /** Gets the corners of an area that was drawn with the marking keys held. */
  marked: (corners: unknown) => void;
}

export function registerDrawIpc(deps: Deps): void {
  const { channels, fromTrustedAppFrame } = deps;
  channels.listen("moxel:draw:start", deps.fromTrustedFrame, () => void deps.startFromSettings());
  channels.listen("overlay:region", fromTrustedAppFrame, async ({ sender }, region) => {
    const { mode, points } = isRecord(region) ? region : {};
    if (mode === "talk") return deps.talkDrawing()?.take(Array.isArray(points) ? points : []);
    if (mode === "mark") return deps.marked(points);
    if (mode !== "select") return;
    deps.ended();
    const isCaptured = await deps.askAbout(points).catch((error: unknown) => {
      log.error("the area could not be captured:", error);
      return false;
    });
    deps.captured(sender, isCaptured);
  });
  channels.listen("overlay:draw-cancelled", fromTrustedAppFrame, () => deps.ended());
}
