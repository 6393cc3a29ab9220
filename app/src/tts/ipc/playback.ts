/**
 * NAME     playback: channels of the window that plays speech
 * PURPOSE  Moxel counts as speaking while audio plays, not while it is being synthesized.
 * SCOPE    registerTtsPlaybackIpc
 * NOTES    A report about a superseded line affects only the turn log.
 */
import type { SpeakResult } from "#bridge/types/speech.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  _voiceReport: (gen: number, state: "playing" | "ended") => void;
  _overlaySpeech: (channel: "overlay:speech-start" | "overlay:speech-end", gen: number) => void;
  /** End-of-playback callbacks, by line generation. */
  _ttsEndWaiters: Map<number, () => void>;
  _stopTts: (reason: "stopped") => boolean;
  _playTtsForText: (
    text: string,
    prefetched: null,
    options: { turnId: string | null },
  ) => Promise<SpeakResult>;
  /** Maps a page's answer id to the turn that it is metered on; null for an unknown id. */
  _answerTurnFor: (turnId: unknown) => string | null;
  getTtsGen: () => number;
  getTtsInSink: () => number;
  setTtsInSink: (gen: number) => void;
}

export function registerTtsPlaybackIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, _ttsEndWaiters } = deps;

  channels.listen("moxel:tts:playback", fromTrustedFrame, (_event, report) => {
    const { state, gen: reported } = isRecord(report) ? report : {};
    const gen = Number(reported);
    if (state !== "playing" && state !== "ended") return;
    deps._voiceReport(gen, state);
    if (gen !== deps.getTtsGen()) return;
    if (state === "playing") return deps._overlaySpeech("overlay:speech-start", gen);
    deps._overlaySpeech("overlay:speech-end", gen);
    if (deps.getTtsInSink() === gen) deps.setTtsInSink(0);
    const release = _ttsEndWaiters.get(gen);
    _ttsEndWaiters.delete(gen);
    attempt(() => release?.());
  });

  channels.handle("moxel:tts:stop", fromTrustedFrame, () => ({
    ok: true,
    stopped: deps._stopTts("stopped"),
  }));

  channels.handle("moxel:tts:speak", fromTrustedFrame, (_event, line) => {
    const { text, turnId } = isRecord(line) ? line : {};
    const words = typeof text === "string" ? text : "";
    return deps._playTtsForText(words, null, { turnId: deps._answerTurnFor(turnId) });
  });
}
