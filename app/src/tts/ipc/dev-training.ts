/**
 * NAME     dev-training: the fine-tuning channels as a packaged build answers them
 * PURPOSE  A packaged build offers no on-device fine-tuning, but samples can still be wiped.
 * SCOPE    devOnlyTrainingIpc, passed to the fine-tuning registration in place of the real registry
 */
import type { ChannelRegistry } from "#main/app/channel-registry.ts";

export type TrainingRegistry = Pick<ChannelRegistry, "handle">;

export function devOnlyTrainingIpc(channels: ChannelRegistry): TrainingRegistry {
  return {
    handle(channel, check, answer, refusal) {
      if (channel === "training:wipe") channels.handle(channel, check, answer, refusal);
      if (channel === "training:run") {
        channels.handle("training:run", check, () => ({
          ok: false as const,
          reason: "development-only",
        }));
      }
      // Settings hides the row when the status is null.
      if (channel === "training:status")
        channels.handle("training:status", check, () => null, null);
      if (channel === "training:prereqs")
        channels.handle("training:prereqs", check, () => null, null);
    },
  };
}
