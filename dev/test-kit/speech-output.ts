/**
 * NAME     speech-output: Moxel's speech from a line to the playback page, for tests
 * NOTES    The test answers for the voice's service and for the page.
 */
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { TtsHandle } from "#main/tts/index.ts";
import { registerTtsPlaybackIpc } from "#main/tts/ipc/playback.ts";
import { createNarration, type Narration } from "#main/tts/playback/narration.ts";
import { createPump, type Pump, type PumpDeps } from "#main/tts/playback/pump.ts";
import { type Band, createSpeechRelay } from "#main/tts/playback/relay.ts";
import type { LineCache, Prefetcher } from "#main/tts/playback/rendered-audio.ts";
import { createSinkDoor } from "#main/tts/playback/sink-door.ts";

const NOTHING_RENDERED: LineCache & Prefetcher = {
  cachedLine: () => null,
  storeLine: () => {},
  noteLineRev: () => {},
  prefetchNarrateText: () => null,
  takePrefetch: () => null,
  discardPrefetch: () => {},
  discardTurnPrefetches: () => {},
};

/** A voice's answer. */
export const audio = (...chunks: number[]) =>
  new ReadableStream<Uint8Array>({
    start(stream) {
      stream.enqueue(Uint8Array.from(chunks));
      stream.close();
    },
  });

export function createTestSpeech({
  speak = async () => audio(1),
  ...more
}: Partial<PumpDeps> & Partial<Pick<TtsHandle, "speak">> = {}) {
  const clock = createTestClock();
  /** Every message to the playback page, the overlays and the band, in order. */
  const told: string[] = [];
  const service = { speak };
  const turn = { isThinking: true };
  const band: Band = { isVoice: false, set: (phase) => told.push(`band ${phase}`) };
  const overlaySpeech = createSpeechRelay({
    band,
    liveGen: () => pump.state.gen,
    lesson: () => narration.lesson,
    releaseThinking: () => (turn.isThinking = false),
    onSpeech: () => {},
    sendToOverlays: (channel, { gen }) =>
      told.push(`${channel.replace("overlay:speech-", "")} ${gen}`),
  });
  const door = createSinkDoor((channel, payload?: unknown) => {
    const { gen, reason = "" } = (payload ?? {}) as { gen?: number; reason?: string };
    told.push(`${channel.replace("moxel:tts:", "")} ${gen ?? reason}`.trim());
  }, clock);
  const pump: Pump = createPump({
    clock,
    secrets: createTestSecrets(),
    door,
    overlaySpeech,
    express: () => {},
    fellSilent() {
      if (band.isVoice) band.set("thinking");
    },
    report: () => {},
    settings: () => ({ tts: { provider: "managed" } }),
    voiceFor: () => ({
      name: "managed",
      mime: "audio/mpeg",
      speak: (line) => service.speak(line),
    }),
    speakFields: ({ language }, { onRev }) => ({ language, onMeta: onRev }),
    languageOf: async () => "en",
    cache: NOTHING_RENDERED,
    speechHold: { isUserSpeaking: () => false, held: async () => true },
    isSilenced: () => false,
    inMeeting: () => false,
    isMuted: async () => false,
    pageLoaded: async () => {},
    forceNative: false,
    wakeOutput: () => {},
    speakNative: async (text) => told.push(`native ${text}`) > 0,
    tellMuted: (answer) => told.push(`muted ${answer}`),
    tellFailure: (reason) => told.push(`failure ${reason}`),
    refusals: { take: () => "Wait a little." },
    reportRefusal: () => told.push("refusal"),
    ...more,
  });
  const narration: Narration = createNarration({
    clock,
    secrets: createTestSecrets(),
    pump,
    band,
    prefetcher: NOTHING_RENDERED,
    languageOf: async () => "en",
    isMetered: () => true,
    ended: (gen) => overlaySpeech("overlay:speech-end", gen),
    caption: (_win, text) => told.push(`caption ${text}`),
    done: (_win, id) => told.push(`said ${String(id)}`),
  });
  const page = createTestChannels();
  registerTtsPlaybackIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    voiceReport: () => {},
    sink: door,
  });
  const win = { isDestroyed: () => false } as ShellWindow;
  return {
    clock,
    told,
    service,
    turn,
    door,
    pump,
    narration,
    page,
    /** What was told since the last call. */
    hearing: () => told.splice(0),
    /** The page reports its player's state. */
    plays: (state: string, gen: number) => page.tell("moxel:tts:playback", { state, gen }),
    narrate: (id: number, text: string, generation = narration.narrateGen()) =>
      narration.speakLine({ id, text, lang: null, win, generation }),
    /** Makes the next voice stream one chunk and then wait. Returns the stream's controller. */
    streamSlowly: () => {
      let controller!: ReadableStreamDefaultController<Uint8Array>;
      const sound = new ReadableStream<Uint8Array>({ start: (it) => void (controller = it) });
      controller.enqueue(Uint8Array.of(1));
      service.speak = async () => sound;
      return controller;
    },
  };
}
