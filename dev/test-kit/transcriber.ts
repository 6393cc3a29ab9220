/**
 * NAME     transcriber: a transcription lane that a test answers by hand
 * PURPOSE  Uploads can be answered in any order, refused, or left hanging.
 * SCOPE    createTestTranscriber, feedFrames
 */
import type { TranscribeOptions, Transcription } from "#main/services/gateway/lanes.ts";

export interface Upload {
  options: TranscribeOptions;
  /** A copy of the samples, taken before the caller wipes them. */
  pcm: Buffer;
  answer(text: string, rest?: Partial<Transcription>): void;
  fail(error: unknown): void;
}

/** `onUpload` can answer at once. */
export function createTestTranscriber(onUpload?: (upload: Upload, index: number) => void) {
  const uploads: Upload[] = [];
  const transcribe = (options: TranscribeOptions) =>
    new Promise<Transcription>((resolve, fail) => {
      const pcm = Buffer.from(options.wav.subarray(44));
      const usual = { language: "en", languageSource: "detected", maxChunkS: null };
      const upload: Upload = {
        options,
        pcm,
        answer: (text, rest) =>
          resolve({ ...usual, durationS: pcm.length / 32_000, text, ...rest }),
        fail,
      };
      uploads.push(upload);
      onUpload?.(upload, uploads.length - 1);
    });
  return { uploads, lanes: { transcribe } };
}

/** Sends the sounds one after another, in frames of 20 ms at 16 kHz. */
export function feedFrames(to: { sendAudio(frame: Buffer): void }, ...sounds: Buffer[]): void {
  const pcm = Buffer.concat(sounds);
  for (let at = 0; at < pcm.length; at += 640) to.sendAudio(pcm.subarray(at, at + 640));
}
