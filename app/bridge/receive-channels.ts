/**
 * NAME     receive-channels: the pushes that `ov.on` may subscribe to
 * PURPOSE  A push outside the list never reaches page code.
 * SCOPE    RECEIVE_CHANNELS, RECEIVABLE
 * NOTES    Derived from the channel table, so that the two cannot diverge.
 */
import { PUSHES, type PushChannel, type PushTo } from "./channels.ts";

export type ReceiveChannel = Exclude<
  PushTo<"main" | "overlays">,
  "voice:text-delta" | "voice:chord-start"
>;

export const RECEIVE_CHANNELS: readonly string[] = Object.entries(PUSHES)
  .filter(([, { member }]) => member.startsWith("ov.on"))
  .map(([channel]) => channel);

const RECEIVABLE: ReadonlySet<string> = new Set(RECEIVE_CHANNELS);

export function isReceivable(channel: unknown): channel is PushChannel {
  return typeof channel === "string" && RECEIVABLE.has(channel);
}
