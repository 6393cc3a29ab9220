/**
 * NAME     board: handles an overlay's report that the teaching board has closed
 * PURPOSE  The main process then releases Escape and the pointer.
 * SCOPE    Exports registerBoardIpc.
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
