/**
 * NAME     last-edits: has the main window's page save what was typed last
 * PURPOSE  The page saves some time after the last key, so closing its window sooner would lose text.
 * SCOPE    registerLastEditsIpc. The function that it returns resolves once the page has saved.
 */
import { deferred } from "#main/shared/async.ts";
import type { ChannelRegistry, Send, SenderCheck } from "../channel-registry.ts";

export function registerLastEditsIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
}): () => Promise<void> {
  let saved = deferred<void>();
  deps.channels.listen("window:edits-saved", deps.fromTrustedFrame, () => saved.resolve());
  return () => {
    saved = deferred();
    deps.send("window:save-edits");
    return saved.promise;
  };
}
