/**
 * NAME     models: the channel of the model picker
 * PURPOSE  Settings lists the models that can be asked.
 * SCOPE    registerModelsIpc, called once by the composition root
 */
import type { ModelCatalogue } from "#bridge/types/models.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  catalogue: () => ModelCatalogue;
}

export function registerModelsIpc({ channels, fromTrustedFrame, catalogue }: Deps): void {
  if (!channels || !fromTrustedFrame)
    throw new TypeError("registerModelsIpc needs channels and fromTrustedFrame");
  channels.handle("models:catalogue", fromTrustedFrame, catalogue, {});
}
