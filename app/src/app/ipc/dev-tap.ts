/**
 * NAME     dev-tap: lets a test driver inject the app's own key events in a development run
 * PURPOSE  Allows held chords to be tested without a keyboard. It cannot drive other apps.
 * SCOPE    registerDevTapIpc; never registered in a packaged build
 */
import { errorMessage } from "#main/shared/errors.ts";
import { toText } from "#main/shared/values.ts";
import type { ChannelRegistry, SenderCheck } from "../channel-registry.ts";

export function registerDevTapIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  /** Takes a line as the input helper sends it: "talk:hold", "talk:release:1200", "click:10,20". */
  handleInputTapAction: (line: string) => unknown;
}): void {
  deps.channels.handle("dev:tap", deps.fromTrustedFrame, async (_event, line) => {
    try {
      await deps.handleInputTapAction(toText(line));
      return { ok: true };
    } catch (error) {
      return { ok: false, reason: errorMessage(error) };
    }
  });
}
