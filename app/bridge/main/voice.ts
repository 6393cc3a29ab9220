/**
 * NAME     voice: the surfaces `voice` and `moxel`
 * PURPOSE  The hands-free conversation, dropped documents, and playback reports for spoken replies.
 * SCOPE    createVoice, createMoxel, exposed in the main window's page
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

export function createVoice({ invoke, invokes, listen }: Bound) {
  return {
    start: invokes("voice:start", asIs),
    sendText: (words: string) => invoke("voice:send-text", { text: longText(words) }),
    sendAudio: (b64: string) => invoke("voice:send-audio", { b64: longText(b64) }),
    cancel: invokes("voice:cancel"),
    end: invokes("voice:end"),
    /** Reports the result of starting, so that a card can show it while the window is hidden. */
    chordResult: invokes("voice:chord-result", asIs),
    onTextDelta: (listener: (payload: PayloadOf<"voice:text-delta">) => void) =>
      listen("voice:text-delta", listener),
    /** Only the page can stop the microphone it opened. */
    onEnded: (listener: (payload: PayloadOf<"voice:ended">) => void) =>
      listen("voice:ended", listener),
    onChordStart: (listener: (payload: PayloadOf<"voice:chord-start">) => void) =>
      listen("voice:chord-start", listener),
  };
}

export function createMoxel({ invokes, send }: Bound) {
  const kind = text(16);
  return {
    ingestDrop: invokes("moxel:ingest-drop", asIs),
    devTap: invokes("dev:tap", line),
    ttsStop: invokes("moxel:tts:stop"),
    teamWelcome: invokes("moxel:team-welcome"),
    /** The audio element's own state, for the generation the main process stamped. */
    ttsPlayback: (state: string, gen: number) =>
      send("moxel:tts:playback", { state: kind(state), gen: numberOrZero(gen) }),
    ttsEnvelope(message: unknown) {
      if (!isRecord(message)) return;
      const { at, hopMs, lane, reason, env } = message;
      send("moxel:tts:envelope", {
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
