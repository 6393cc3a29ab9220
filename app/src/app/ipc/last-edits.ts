/**
 * NAME     last-edits: has the main window's page save what was typed last
 * PURPOSE  The page saves some time after the last key, so closing its window sooner would lose text.
 * SCOPE    registerLastEditsIpc. The function that it returns resolves once the page has saved.
 */
import { type Deferred, deferred } from "#main/shared/async.ts";
import type { ChannelRegistry, Send, SenderCheck } from "../channel-registry.ts";

export function registerLastEditsIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
}): () => Promise<void> {
  /** One for each request that the page has not answered yet. A quit during a call makes two. */
  const waiting: Deferred<void>[] = [];
  deps.channels.listen("window:edits-saved", deps.fromTrustedFrame, () =>
    waiting.shift()?.resolve(),
  );
  return () => {
    const saved = deferred<void>();
    waiting.push(saved);
    deps.send("window:save-edits");
    return saved.promise;
  };
}
