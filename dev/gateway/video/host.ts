/**
 * NAME     host: the stand-in engine inside the app, without a gateway or an account
 * PURPOSE  `OTTERVALE_VIDEO_ENGINE=dev npm start -- --video` edits for free.
 * SCOPE    createDevVideoEngine, which the app imports by this name. It hears the recordings that
 *          `OTTERVALE_FOOTAGE` has the words of, and the recogniser's own phrases.
 */
import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { DevVideoHost } from "#main/jobs/dev-engine.ts";
import { transcribePcm } from "#main/jobs/listener/transcribe.ts";
import { encodeWindow } from "#main/services/gateway/video-engine.ts";
import { sleep } from "#main/shared/async.ts";
import { systemClock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { createKnownRecordings, phrasesIn } from "../known-recordings.ts";
import { createSpeech, readWav, secondsOf } from "../speech.ts";
import { createVideoEngine } from "./engine.ts";
import { measure } from "./hearing/sound.ts";
import { learnStyle } from "./styles.ts";

const FOOTAGE_ENV = "OTTERVALE_FOOTAGE";
const NOBODY = "development";
const nothing = async (): Promise<void> => {};

export function createDevVideoEngine(): DevVideoHost {
  const engine = createVideoEngine({ newId: randomUUID, charge: () => {} });
  const speech = createSpeech();
  const recordings = createKnownRecordings();
  for (const told of wordsIn(process.env[FOOTAGE_ENV])) recordings.add(told);
  const record = (given: unknown): UnknownRecord => (isRecord(given) ? given : {});

  return {
    engine: {
      plan: async (params) => engine.plan(NOBODY, { params }),
      step: async (body) => engine.step(NOBODY, record(body)),
      audio: async (wav, window) => measure(Buffer.from(wav as Uint8Array), encodeWindow(window)),
      style: async (body) => learnStyle(record(body)),
    },
    runs: { open: async () => randomUUID(), start: nothing, extend: nothing, settle: nothing },
    transcribe: (pcm, { language, signal, resume, onProgress }) =>
      transcribePcm(pcm, {
        lanes: {
          sessions: {
            open: async () => ({ sessionId: randomUUID() }),
            beat: async () => ({ continue: true }),
            close: nothing,
          },
          async transcribe({ wav }) {
            const samples = readWav(Buffer.from(wav));
            const hear = () => speech.hear(samples, signal);
            const phrases = await phrasesIn(samples, recordings, hear);
            return {
              text: phrases.map(({ text }) => text).join(" "),
              language: language ?? "en",
              languageSource: null,
              durationS: secondsOf(samples),
              maxChunkS: null,
              segments: phrases.map(({ text, start, end }) => ({
                start_s: start,
                end_s: end,
                text,
              })),
            };
          },
        },
        language,
        signal,
        onProgress,
        ...(resume && { resume }),
        wait: (ms, aborted) => sleep(systemClock, ms, aborted),
      }),
  };
}

type Told = Parameters<ReturnType<typeof createKnownRecordings>["add"]>[0];

function wordsIn(folder: string | undefined): Told[] {
  const files = folder ? readdirSync(folder).filter((name) => name.endsWith(".words.json")) : [];
  return files.flatMap((name): Told[] =>
    JSON.parse(readFileSync(join(folder ?? "", name), "utf8")),
  );
}
