/**
 * NAME     uploads: sends the phrases of a hold to batch transcription and collects the answers
 * PURPOSE  The release waits only for the last phrase, and a phrase that fails costs only its own words.
 * SCOPE    createUploads, releaseDeadlineMs; for talk-stt.
 */
import { durationMs, SAMPLE_RATE } from "#main/audio/pcm.ts";
import { hasVoice } from "#main/audio/pitch.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";
import {
  type BatchRequest,
  type BatchTranscript,
  joinTranscripts,
  languageSpeaker,
  transcribePcm,
} from "../backends/gateway-batch.ts";
import { type HeardLanguage, speechError } from "../stt-session.ts";
import { isFinalTalkRefusal } from "../talk-support.ts";

export const RELEASE_DEADLINE_MS = 6000;
const RELEASE_PER_SECOND_MS = 300;
const RELEASE_DEADLINE_MAX_MS = 20_000;

/** Leaves room for two of the gateway's attempts, which it sizes by whole seconds of audio. */
export function releaseDeadlineMs(tailS: number): number {
  const seconds = Math.ceil(Math.max(0, tailS));
  const ms = Math.min(
    RELEASE_DEADLINE_MAX_MS,
    RELEASE_DEADLINE_MS + RELEASE_PER_SECOND_MS * seconds,
  );
  return helperDeadline(ms); // the development recogniser is a stand-in too
}

export type UploadTarget = Pick<BatchRequest, "lanes" | "turnId" | "language" | "languagePrior">;

export interface Uploads {
  /** Takes ownership of `pcm` and wipes it. `isLast`: the user is already waiting for this one. */
  send(pcm: Uint8Array, isLast: boolean): void;
  count(): number;
  /** Rejects with a final refusal, or if no phrase came back. */
  collect(): Promise<HeardLanguage & { text: string; partial?: true }>;
  abort(): void;
}

export function createUploads(
  { lanes, turnId = null, language = null, languagePrior = null }: UploadTarget,
  clock: Pick<Clock, "after" | "monotonic">,
): Uploads {
  const outcomes: Promise<{ answer: BatchTranscript } | { error: unknown }>[] = [];
  const all = new AbortController();
  let lastS = 0;

  return {
    send(pcm, isLast) {
      lastS = durationMs(pcm) / 1000;
      const deadlineMs = isLast ? releaseDeadlineMs(lastS) : null;
      const target = { lanes, turnId, language, languagePrior };
      outcomes.push(
        transcribePcm({
          ...target,
          pcm,
          hasVoice: () => hasVoice(pcm, SAMPLE_RATE),
          lane: "talk",
          deadlineMs,
          signal: all.signal,
          clock,
        })
          .then(
            (answer) => ({ answer }),
            (error: unknown) => ({ error }),
          )
          .finally(() => scrubBuffer(pcm)),
      );
    },
    count: () => outcomes.length,
    async collect() {
      const cancel = clock.after(releaseDeadlineMs(lastS), () => all.abort(speechError("timeout")));
      const settled = await Promise.all(outcomes);
      cancel();
      const answers = settled.flatMap((outcome) => ("answer" in outcome ? [outcome.answer] : []));
      const errors = settled.flatMap((outcome) => ("error" in outcome ? [outcome.error] : []));
      const refusal = errors.find(isFinalTalkRefusal);
      if (refusal) throw refusal;
      if (answers.length === 0)
        throw errors.find((error) => error instanceof GatewayError) ?? errors[0];
      const { durationS, ...joined } = joinTranscripts(answers);
      // How far a detected language is trusted depends on the length of the phrase that it came from.
      const seconds = languageSpeaker(answers)?.durationS ?? durationS ?? 0;
      return {
        ...joined,
        durationMs: Math.round(seconds * 1000),
        ...(errors.length > 0 && { partial: true }),
      };
    },
    abort: () => all.abort(),
  };
}
