/**
 * NAME     panel: handles messages from the panel's page
 * PURPOSE  Accepts them only from the page of the current panel window.
 * SCOPE    Exports registerPanelIpc.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";

export function registerPanelIpc(deps: {
  channels: ChannelRegistry;
  isPanelFrame: SenderCheck;
  onEvent: (message: unknown) => void;
}): void {
  deps.channels.listen("panel:event", deps.isPanelFrame, (_event, message) =>
    deps.onEvent(message),
  );
}
