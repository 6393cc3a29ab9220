/**
 * NAME     key-words: the request for the words in which the running system shows keys
 * PURPOSE  The main window's plan card formats chords exactly as the main process does.
 * SCOPE    registerKeyWordsIpc, for `agent:key-words`
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { keyWordsTable } from "../cua/format-keys.ts";

export function registerKeyWordsIpc({
  channels,
  fromTrustedFrame,
}: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
}): void {
  channels.handle("agent:key-words", fromTrustedFrame, () => keyWordsTable(), null);
}
