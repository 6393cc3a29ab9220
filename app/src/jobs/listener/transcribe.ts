/**
 * NAME     transcribe: hears a whole recording through the speech lane
 * PURPOSE  The lane takes little more than a minute at a time. No word is split between two requests,
 *          and what was heard before a quit is not paid for again.
 * SCOPE    transcribePcm, for video jobs
 */
import { createHash } from "node:crypto";
import { BYTES_PER_SAMPLE, SAMPLE_RATE, toWav } from "#main/audio/pcm.ts";
import { GatewayError, isTransient } from "#main/services/gateway/errors.ts";
import type {
  MeteredLanes,
  TranscribeOptions,
  Transcription,
} from "#main/services/gateway/lanes.ts";
import { RECORDING } from "#main/services/gateway/vocabulary.ts";
import { errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Transcript } from "#main/shared/video-wire.ts";
import { chunkTimeoutMs, MAX_CHUNK_S, splitPcm16 } from "#main/speech/backends/gateway-batch.ts";
import { bufferSource, isPcmSource, monoSource, type PcmSource } from "./pcm-source.ts";

const log = createLog("listener");

const BYTES_PER_S = SAMPLE_RATE * BYTES_PER_SAMPLE;
export const RESUME_V = 1;
const TRANSIENT_TRIES = 5;
const MAX_WAIT_MS = 60_000;
const MIN_SPLIT_S = 5;
const PRINT_SLICE = 4 * 1024 * 1024;

/** A partial listen, for the job to save. */
export interface ListenProgress extends Transcript {
  v: typeof RESUME_V;
  /** The very samples that were heard. */
  pcm: { bytes: number; sha256: string };
  done_bytes: number;
}

export interface ListenDeps {
  lanes: Pick<MeteredLanes, "sessions" | "transcribe">;
  /** The language that the user chose. */
  language?: string | null;
  signal?: AbortSignal;
  /** Takes the share that is done. */
  report?: (share: number) => void;
  maxChunkS?: number;
  resume?: unknown;
  onProgress?: (progress: ListenProgress) => Promise<void>;
  wait: (ms: number, signal?: AbortSignal) => Promise<void>;
  chunkDeadlineMs?: number;
}

export async function transcribePcm(
  pcm: PcmSource | Uint8Array,
  deps: ListenDeps,
): Promise<Transcript> {
  const { lanes, signal, onProgress, resume, language: pinned = null } = deps;
  const source = monoSource(isPcmSource(pcm) ? pcm : bufferSource(pcm));
  const print = resume || onProgress ? printOf(source) : null;
  const saved = print && resumable(resume, print) ? resume : null;
  const chunks = [...(saved?.chunks ?? [])];
  let language = pinned ?? (saved?.language || null);
  let done = saved?.done_bytes ?? 0;
  const capS = Math.min(MAX_CHUNK_S, deps.maxChunkS ?? MAX_CHUNK_S);

  const cutter = quietChunks(source, done, capS);
  /** The pieces of a chunk that was too long. */
  let queue: Uint8Array[] = [];
  let next = cutter.next().value;
  if (!next) return { language, chunks };

  let { sessionId } = await openSession(deps);
  let renewedFor: Uint8Array | null = null;
  const beat = () => lanes.sessions.beat(sessionId).catch((error) => log.debug("no beat:", error));
  try {
    while (next) {
      const piece: Uint8Array = next;
      if (signal?.aborted) throw new Error("stopped");
      const hearing = { sessionId, language, pinned, beat, deps };
      const heard = await hear(piece, hearing).catch(async (error: unknown) => {
        if (errorCode(error) !== "session_required" || renewedFor === piece) throw error;
        // The gateway ends a session that has no beat for minutes, for example while the computer sleeps.
        renewedFor = piece;
        ({ sessionId } = await openSession(deps));
        return "again" as const;
      });
      if (heard === "again") continue;
      if (heard === "too-long") {
        queue = [...splitPcm16(piece, piece.length / BYTES_PER_S / 2 + 0.5), ...queue];
        next = queue.shift();
        continue;
      }
      chunks.push({
        offset_s: done / BYTES_PER_S,
        duration_s: piece.length / BYTES_PER_S,
        language: heard.language,
        text: heard.text,
        segments: (heard.segments ?? []).map(({ start_s, end_s, text }) => ({
          start_s,
          end_s,
          text,
        })),
      });
      done += piece.length;
      language ??= heard.language;

      next = queue.shift() ?? cutter.next().value;
      const unread = Math.ceil((source.bytes - done) / (capS * BYTES_PER_S));
      deps.report?.(next ? chunks.length / (chunks.length + Math.max(1, unread)) : 1);
      if (!next) break;
      if (print && onProgress) {
        const progress: ListenProgress = {
          v: RESUME_V,
          pcm: print,
          done_bytes: done,
          language,
          chunks: [...chunks],
        } as const;
        await onProgress(progress).catch((error) =>
          log.warn("what was heard was not saved:", error),
        );
      }
      await beat();
    }
    return { language, chunks };
  } finally {
    await lanes.sessions.close(sessionId).catch((error) => log.debug("not closed:", error));
  }
}

/** Cuts at quiet moments, with one chunk in memory at a time. */
export function* quietChunks(
  source: PcmSource,
  from: number,
  capS: number,
): Generator<Uint8Array, undefined> {
  const cap = Math.max(BYTES_PER_SAMPLE, Math.floor(capS * SAMPLE_RATE) * BYTES_PER_SAMPLE);
  for (let at = from; at < source.bytes;) {
    const isLast = source.bytes - at <= cap;
    const slice = source.read(at, isLast ? source.bytes - at : cap + BYTES_PER_SAMPLE);
    const chunk = isLast ? slice : splitPcm16(slice, capS)[0];
    if (!chunk?.length) return;
    yield chunk;
    at += chunk.length;
  }
}

/** The network can be away at the start too, for example right after the computer woke up. */
async function openSession({ lanes, signal, wait }: ListenDeps): Promise<{ sessionId: string }> {
  for (let attempted = 1; ; attempted++) {
    try {
      return await lanes.sessions.open(RECORDING);
    } catch (error) {
      if (signal?.aborted || !isTransient(error) || attempted === TRANSIENT_TRIES) throw error;
      await wait(waitMs(error, attempted), signal);
    }
  }
}

function waitMs(error: unknown, attempted: number): number {
  const asked = isRecord(error) ? Number(error["retryAfter"]) : 0;
  return Math.min((asked > 0 ? asked : 2 ** attempted) * 1000, MAX_WAIT_MS);
}

interface Hearing {
  sessionId: string;
  language: string | null;
  pinned: string | null;
  beat: () => Promise<unknown>;
  deps: ListenDeps;
}

async function hear(
  piece: Uint8Array,
  { sessionId, language, pinned, beat, deps }: Hearing,
): Promise<Transcription | "too-long"> {
  const { lanes, signal, wait } = deps;
  const seconds = piece.length / BYTES_PER_S;
  const deadlineMs = deps.chunkDeadlineMs || chunkTimeoutMs(seconds);
  for (let attempted = 1; ; attempted++) {
    if (signal?.aborted) throw new Error("stopped");
    const deadline = AbortSignal.timeout(deadlineMs);
    const request: TranscribeOptions = {
      wav: toWav(piece),
      kind: RECORDING,
      sessionId,
      language: pinned,
      languagePrior: language,
      segments: true,
      deadlineMs,
      signal: signal ? AbortSignal.any([signal, deadline]) : deadline,
    };
    try {
      return await lanes.transcribe(request);
    } catch (error) {
      if (signal?.aborted) throw error;
      if (errorCode(error) === "chunk_too_long" && seconds >= 2 * MIN_SPLIT_S) return "too-long";
      const mayPass = deadline.aborted || isTransient(error);
      if (!mayPass || attempted === TRANSIENT_TRIES)
        throw deadline.aborted && !(error instanceof GatewayError) ? unanswered() : error;
      await wait(waitMs(error, attempted), signal);
      await beat();
    }
  }
}

const unanswered = () =>
  new GatewayError(504, "upstream_timeout", "The service took too long to answer.");

function printOf(source: PcmSource): ListenProgress["pcm"] {
  const hash = createHash("sha256");
  for (let at = 0; at < source.bytes; at += PRINT_SLICE) hash.update(source.read(at, PRINT_SLICE));
  return { bytes: source.bytes, sha256: hash.digest("hex") };
}

export function resumable(saved: unknown, print: ListenProgress["pcm"]): saved is ListenProgress {
  if (!isRecord(saved) || saved["v"] !== RESUME_V || !isRecord(saved["pcm"])) return false;
  const { pcm, done_bytes: done, chunks } = saved;
  return (
    pcm["bytes"] === print.bytes &&
    pcm["sha256"] === print.sha256 &&
    Number.isInteger(done) &&
    Number(done) > 0 &&
    Number(done) <= print.bytes &&
    Number(done) % BYTES_PER_SAMPLE === 0 &&
    Array.isArray(chunks) &&
    chunks.length > 0
  );
}
