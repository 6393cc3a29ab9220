/**
 * NAME     talk-status: whether holding the talk chord will work now
 * PURPOSE  First run offers a way past a chord that cannot work, and the task pill names the missing permission.
 * SCOPE    registerTalkStatusIpc
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  axTrusted: (prompt: boolean) => boolean | null;
  getSettings: () => { talk?: { enabled?: unknown } };
  /** Read at every request, because the tap is replaced when it restarts. */
  getInputTap: () => object | null;
}

export function registerTalkStatusIpc(deps: Deps): void {
  deps.channels.handle("talk:status", deps.fromTrustedAppFrame, () => ({
    ok: true,
    tapAlive: deps.getInputTap() !== null,
    // Only first run's own step may raise the system's prompt.
    accessibilityTrusted: deps.axTrusted(false) === true,
    talkEnabled: attempt(() => deps.getSettings().talk?.enabled) === true,
  }));
}
