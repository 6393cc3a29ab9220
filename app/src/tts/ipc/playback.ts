/**
 * NAME     playback: what the window that plays his voice reports and asks for
 * PURPOSE  he counts as speaking while he is heard, not while his words are being made
 * SCOPE    registerTtsPlaybackIpc
 * NOTES    a report of a line that was overtaken changes nothing but the turn log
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
  /** Who waits for the end of which line. */
  _ttsEndWaiters: Map<number, () => void>;
  _stopTts: (reason: "stopped") => boolean;
  _playTtsForText: (
    text: string,
    prefetched: null,
    options: { turnId: string | null },
  ) => Promise<SpeakResult>;
  /** The turn that an answer is metered on, by the id its page knows; null for an answer that nobody gave. */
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
