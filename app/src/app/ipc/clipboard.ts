/**
 * NAME     clipboard: lets the page copy text
 * PURPOSE  Notes and answers are copied as plain text. No page can read the clipboard.
 * SCOPE    registerClipboardIpc
 */
import type { Clipboard } from "#main/shell/contract.ts";
import type { ChannelRegistry, SenderCheck } from "../channel-registry.ts";

/** In UTF-16 units: ten times a two-hour transcript. */
export const MAX_COPY_CHARS = 4 * 1024 * 1024;

export function registerClipboardIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  clipboard: Pick<Clipboard, "writeText">;
}): void {
  const refused = { ok: false };
  deps.channels.handle(
    "clipboard:write-text",
    deps.fromTrustedFrame,
    async (_event, text) => {
      if (typeof text !== "string" || !text || text.length > MAX_COPY_CHARS) return refused;
      try {
        await deps.clipboard.writeText(text);
        return { ok: true };
      } catch {
        return refused;
      }
    },
    refused,
  );
}
