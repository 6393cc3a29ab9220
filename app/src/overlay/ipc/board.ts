/**
 * NAME     board: an overlay folded the teaching board
 * PURPOSE  the main process lets go of what the board held: Escape and the pointer
 * SCOPE    registerBoardIpc
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#main/shared/values.ts";

const WHY_MAX = 24;

export function registerBoardIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  closed: (why: string) => void;
}): void {
  deps.channels.listen("overlay:board-closed", deps.fromTrustedAppFrame, (_event, report) => {
    const why = isRecord(report) ? report["why"] : "";
    deps.closed(typeof why === "string" ? cutText(why, WHY_MAX) : "");
  });
}
