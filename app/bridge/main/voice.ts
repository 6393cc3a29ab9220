/**
 * NAME     voice: the surfaces `voice` and `moxel`
 * PURPOSE  the hands-free conversation, dropped documents, and how the character's spoken replies really play
 * SCOPE    createVoice, createMoxel, placed into the main window's page
 */
import type { PayloadOf } from "../channels.ts";
import {
  asIs,
  isRecord,
  line,
  longText,
  maybeNumber,
  maybeText,
  numberOrZero,
  text,
} from "../coerce.ts";
import type { Bound } from "../wire.ts";

/** Two minutes of loudness, one byte for each 10 ms. */
const ENVELOPE_MAX = 12_000;

export function createVoice({ ask, asks, hear }: Bound) {
  return {
    start: asks("voice:start", asIs),
    sendText: (words: string) => ask("voice:send-text", { text: longText(words) }),
    sendAudio: (b64: string) => ask("voice:send-audio", { b64: longText(b64) }),
    cancel: asks("voice:cancel"),
    end: asks("voice:end"),
    /** How the start went, so that a card can say so while the window is hidden. */
    chordResult: asks("voice:chord-result", asIs),
    onTextDelta: (listener: (payload: PayloadOf<"voice:text-delta">) => void) =>
      hear("voice:text-delta", listener),
    /** Only the page can stop the microphone it opened. */
    onEnded: (listener: (payload: PayloadOf<"voice:ended">) => void) =>
      hear("voice:ended", listener),
    onChordStart: (listener: (payload: PayloadOf<"voice:chord-start">) => void) =>
      hear("voice:chord-start", listener),
  };
}

export function createMoxel({ ask, asks, tell }: Bound) {
  const kind = text(16);
  return {
    ingestDrop: asks("moxel:ingest-drop", asIs),
    devTap: asks("dev:tap", line),
    ttsSpeak: (words: string, turnId?: string) =>
      ask("moxel:tts:speak", { text: longText(words), turnId: maybeText()(turnId) ?? null }),
    ttsStop: asks("moxel:tts:stop"),
    teamWelcome: asks("moxel:team-welcome"),
    /** The audio element's own state, for the generation the main process stamped. */
    ttsPlayback: (state: string, gen: number) =>
      tell("moxel:tts:playback", { state: kind(state), gen: numberOrZero(gen) }),
    ttsEnvelope(message: unknown) {
      if (!isRecord(message)) return;
      const { at, hopMs, lane, reason, env } = message;
      tell("moxel:tts:envelope", {
        v: 1,
        kind: kind(message["kind"]),
        gen: numberOrZero(message["gen"]),
        ...given({ at: maybeNumber(at), hopMs: maybeNumber(hopMs) }),
        ...given({ lane: maybeText(16)(lane), reason: maybeText(32)(reason) }),
        ...given({ env: env instanceof Uint8Array ? env.slice(0, ENVELOPE_MAX) : undefined }),
      });
    },
  };
}

function given(fields: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}
