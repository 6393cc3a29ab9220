/**
 * NAME     host-info: reports details of this build and this computer
 * PURPOSE  Settings offers only what works here, and says what doesn't.
 * SCOPE    registerHostInfoIpc
 */
import type { HostInfo, ModuleVersion } from "#bridge/types/host.ts";
import { attempt } from "#main/shared/errors.ts";
import { capabilities, degradationSummary } from "../capabilities.ts";
import type { ChannelRegistry, SenderCheck } from "../channel-registry.ts";

/**
 * Answers host:info by assembling the details anew for each request, so a changed add-on state
 * shows up the next time the page asks. An untrusted sender gets an empty object.
 */
export function registerHostInfoIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  facts: Pick<HostInfo, "platform" | "osRelease" | "appVersion" | "packaged">;
  moduleVersions: () => readonly ModuleVersion[];
  addons: () => HostInfo["addonStatus"];
  captureVia?: () => string | null;
  drawsVia?: () => string | null;
  videoEditing?: () => boolean;
}): void {
  const { channels, fromTrustedFrame, facts, captureVia, drawsVia } = deps;
  const read = (): HostInfo => {
    // Read once, so that the capabilities, the degradation summary and addonStatus describe the
    // same state.
    const addons = deps.addons();
    const draws = drawsVia && attempt(drawsVia);
    // A captureVia that fails or has no answer is passed on as null, and its key is absent only
    // when no such function was given. The drawsVia key is left out whenever it yields nothing.
    const here = {
      addons,
      ...(captureVia && { captureVia: attempt(captureVia) ?? null }),
      ...(draws && { drawsVia: draws }),
    };
    return {
      ...facts,
      videoEditing: attempt(() => deps.videoEditing?.()) === true,
      modules: deps.moduleVersions(),
      capabilities: capabilities(facts.platform, here),
      degraded: degradationSummary(facts.platform, here),
      addonStatus: addons,
    };
  };
  channels.handle("host:info", fromTrustedFrame, read, {});
}
