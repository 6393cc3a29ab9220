/**
 * NAME     local-tier: transcribes a meeting on this computer, in development runs
 * PURPOSE  Adds provisional text while someone speaks, and turns a decoder that keeps failing off with one message.
 * SCOPE    Exports createMeetingDevice, the `device` option of SpeechEngine.
 */
import { basename } from "node:path";
import { type Embedder, NeuralEmbedder } from "#main/audio/embedding.ts";
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from "#main/audio/pcm.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { ensureModel, ensureSpeakerModel } from "../on-device/model-manager.ts";
import { TrainingCollector } from "../on-device/training-collector.ts";
import * as whisper from "../on-device/whisper.ts";
import { createDecodeGate, DECODE_PRIORITY, type DecodeGate } from "./decode-gate.ts";
import type { MeetingDevice } from "./speech-engine.ts";
import type { Tier, TierHost } from "./types.ts";

const INTERIM_EVERY_MS = 900;
const INTERIM_MIN_MS = 700;
/** A longer monologue is not decoded again and again. */
const INTERIM_MAX_MS = 15_000;
const MAX_LOCAL_FAILURES = 3;
/** A decoder program or model that is missing, corrupt or unreadable. */
export const PERMANENT_LOCAL_ERROR =
  /ENOENT|EACCES|not installed|no model|invalid model|bad magic|failed to (?:load|open|initialize)/i;

type Decoder = Pick<typeof whisper, "status" | "transcribe" | "interimModelReady" | "sweepTmp">;
type Selection = Parameters<MeetingDevice["selectTier"]>[0];

export function createMeetingDevice({
  clock,
  decoder = whisper,
  fetchModel = ensureModel,
}: {
  clock: Clock;
  decoder?: Decoder;
  fetchModel?: typeof ensureModel;
}): MeetingDevice {
  attempt(() => decoder.sweepTmp());
  const decodeGate = createDecodeGate(clock);
  let embedder: Embedder | null = null;
  let isLoading = false;

  function selectTier({ settings, bias, host, isIdle }: Selection): Tier | null {
    const options = whisper.decodeOptionsOf(settings);
    const { ready, binary, model, reason } = decoder.status(options);
    const download = { dir: options.modelDir, onStatus: (message: string) => host.say(message) };
    if (ready) {
      if (settings.autoDownloadModels && /tiny|base/.test(basename(model ?? "")))
        void fetchModel(download);
      return createLocalTier({ decoder, decodeGate, clock, host, options: { ...options, bias } });
    }
    if (settings.autoDownloadModels && binary && /no model/i.test(reason ?? "")) {
      host.say("No transcription model found. Downloading high-accuracy model...");
      void fetchModel({ ...download, onProgress: progressTeller(host) }).then(({ downloaded }) => {
        if (downloaded && isIdle())
          host.say("Model downloaded. Start the Notetaker again to use on-device transcription.");
      });
    }
    host.say(
      `Transcription unavailable. ${reason}. Sign in to transcribe with Ottervale, ` +
        "or install on-device Whisper for development (brew install whisper-cpp). Screen features work without it.",
    );
    return null;
  }

  return {
    selectTier,
    get embedder() {
      return embedder;
    },
    async preloadEmbedder({ whisperModelDir, autoDownloadModels }, onStatus) {
      if (embedder || isLoading) return;
      isLoading = true;
      const request = {
        modelDir: whisperModelDir,
        autoDownload: autoDownloadModels ? { onStatus } : null,
      };
      embedder = await NeuralEmbedder.create(request, { ensureSpeakerModel });
      isLoading = false;
    },
    collect({ collectTraining, trainingDir }, turn, pcm) {
      new TrainingCollector({ enabled: collectTraining, dir: trainingDir }).collect(
        pcm,
        turn.text,
        turn,
      );
    },
  };
}

/** Tells each percentage once; a download reports thousands of chunks. */
function progressTeller(host: TierHost): (received: number, total: number) => void {
  let told = "";
  return (received, total) => {
    const line = `Downloading model: ${total > 0 ? Math.floor((received / total) * 100) : "?"}%`;
    if (line !== told) host.say(line);
    told = line;
  };
}

function createLocalTier(deps: {
  decoder: Decoder;
  decodeGate: DecodeGate;
  clock: Clock;
  host: TierHost;
  options: whisper.DecodeOptions;
}): Tier {
  const { decoder, decodeGate, clock, host, options } = deps;
  let failCount = 0;
  let lastFailure = "";

  async function decode(
    pcm: Buffer,
    kind: keyof typeof DECODE_PRIORITY,
    signal: AbortSignal,
  ): Promise<string> {
    await decodeGate.acquire(DECODE_PRIORITY[kind]);
    try {
      signal.throwIfAborted();
      const preferModel = kind === "interim" ? whisper.INTERIM_MODEL : null;
      return await decoder.transcribe(pcm, { ...options, preferModel, signal });
    } finally {
      decodeGate.release();
    }
  }

  return {
    mode: "local",
    async transcribe(pcm, { signal }) {
      const text = await decode(pcm, "final", signal);
      failCount = 0;
      lastFailure = "";
      return { text };
    },
    failed(error) {
      const message = errorMessage(error);
      failCount = message === lastFailure ? failCount + 1 : 1;
      lastFailure = message;
      if (PERMANENT_LOCAL_ERROR.test(message)) {
        host.disable(`On-device transcription unavailable: ${message}`);
      } else if (failCount >= MAX_LOCAL_FAILURES) {
        host.disable(
          `On-device transcription keeps failing (${message}). Turned off until the Notetaker starts again.`,
        );
      }
      return null;
    },
    startInterims(channel, frames) {
      // Without the small model a pass would take longer than the final that it previews.
      if (failCount > 0 || !decoder.interimModelReady(options)) return () => {};
      const abort = new AbortController();
      let isBusy = false;
      const stopTimer = clock.every(INTERIM_EVERY_MS, () => void pass());
      const stop = () => {
        stopTimer();
        abort.abort();
      };

      async function pass(): Promise<void> {
        const bytes = frames().reduce((sum, frame) => sum + frame.length, 0);
        const ms = (bytes / BYTES_PER_SAMPLE / SAMPLE_RATE) * 1000;
        if (isBusy || failCount > 0 || ms < INTERIM_MIN_MS) return;
        if (ms > INTERIM_MAX_MS) return stop();
        isBusy = true;
        const pcm = Buffer.concat(frames());
        // A failed pass stays silent; the final reports a decoder that does not work.
        const text = await decode(pcm, "interim", abort.signal).catch(() => "");
        scrubBuffer(pcm);
        isBusy = false;
        if (text !== "" && !abort.signal.aborted) host.interim(channel, text);
      }
      return stop;
    },
    stop: () => decodeGate.drain(),
  };
}
