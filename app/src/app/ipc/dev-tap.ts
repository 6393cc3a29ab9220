/**
 * NAME     dev-tap: lets a driver of a development run press the app's own keys
 * PURPOSE  a held chord can be tried where nobody has hands; it drives no other app
 * SCOPE    registerDevTapIpc, never in what users install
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
