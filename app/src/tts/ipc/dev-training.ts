/**
 * NAME     dev-training: the fine-tuning channels as a packaged build answers them
 * PURPOSE  A packaged build offers no on-device fine-tuning, but samples can still be wiped.
 * SCOPE    devOnlyTrainingIpc, passed to the fine-tuning registration in place of the real registry
 */
import type { ChannelRegistry, PageEvent, SenderCheck } from "#main/app/channel-registry.ts";

type TrainingChannel = `training:${"status" | "prereqs" | "run" | "wipe"}`;

export interface TrainingRegistry {
  handle(
    channel: TrainingChannel,
    check: SenderCheck,
    answer: (event: PageEvent, ...args: unknown[]) => unknown,
    refusal?: unknown,
  ): void;
}

export function devOnlyTrainingIpc(channels: ChannelRegistry): TrainingRegistry {
  return {
    handle(channel, check, answer, refusal) {
      if (channel === "training:wipe") return channels.handle(channel, check, answer, refusal);
      if (channel === "training:run") {
        return channels.handle(channel, check, () => ({ ok: false, reason: "development-only" }));
      }
      // Settings hides the row when the status is null.
      channels.handle(channel, check, () => null, null);
    },
  };
}
