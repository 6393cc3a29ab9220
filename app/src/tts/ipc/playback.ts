/**
 * NAME     playback: channels of the window that plays speech
 * PURPOSE  Moxel counts as speaking while audio plays, not while it is being synthesized.
 * SCOPE    registerTtsPlaybackIpc
 * NOTES    The sink door passes a report to the speaker whose line it names. A report about a
 *          superseded line affects only the turn log.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { VoiceReport } from "#main/diagnostics/voice-report.ts";
import { isRecord } from "#main/shared/values.ts";
import type { SinkDoor } from "../playback/sink-door.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  voiceReport: VoiceReport;
  sink: Pick<SinkDoor, "report" | "stopAll">;
}

export function registerTtsPlaybackIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, sink } = deps;

  channels.listen("moxel:tts:playback", fromTrustedFrame, (_event, report) => {
    const { state, gen } = isRecord(report) ? report : {};
    if (state !== "playing" && state !== "ended") return;
    deps.voiceReport(Number(gen), state);
    sink.report(Number(gen), state);
  });

  channels.handle("moxel:tts:stop", fromTrustedFrame, () => ({
    ok: true,
    stopped: sink.stopAll(),
  }));
}
