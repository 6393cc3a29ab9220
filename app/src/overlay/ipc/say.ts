/**
 * NAME     say: what the overlay's page reports of its cards
 * PURPOSE  a card's place, its keyboard answers and its close box reach the one who judges them
 * SCOPE    registerSayIpc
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
