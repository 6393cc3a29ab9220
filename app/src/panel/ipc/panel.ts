/**
 * NAME     panel: what the panel's page says
 * PURPOSE  only the panel's own page is heard, and only the one that is up now
 * SCOPE    registerPanelIpc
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
