/**
 * NAME     say: handles the overlay page's reports about cards
 * PURPOSE  Forwards layouts, keyboard answers and dismissals to the card surface.
 * SCOPE    Exports registerSayIpc.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { ShellApp } from "#main/shell/contract.ts";
import type { CardSurface } from "../card-surface/index.ts";

export function registerSayIpc<W>(deps: {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  app: Pick<ShellApp, "on">;
  cards: Pick<CardSurface<W>, "shown" | "answer" | "dismiss" | "accessibilityChanged">;
}): void {
  const { channels, fromTrustedAppFrame: check, cards } = deps;
  channels.listen("overlay:say-shown", check, (event, report) => void cards.shown(event, report));
  channels.listen("overlay:say-answer", check, (event, report) => void cards.answer(event, report));
  channels.listen(
    "overlay:say-dismiss",
    check,
    (event, report) => void cards.dismiss(event, report),
  );
  deps.app.on("accessibility-support-changed", (_event, on) =>
    cards.accessibilityChanged(on === true),
  );
}
