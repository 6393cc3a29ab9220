/**
 * NAME     contract: speech decoded on this computer
 * PURPOSE  Lets a development run transcribe without the gateway. The feature is off in a packaged build.
 * SCOPE    Types only; the `onDevice` feature, implemented by `wire.ts`.
 */
import type { DecoderStatus } from "#bridge/types/speech.ts";
import type { MeetingDevice } from "#main/speech/engine/speech-engine.ts";

export interface OnDevice {
  /** The `device` option of the meeting engine. */
  readonly meetingDevice: MeetingDevice;
  readonly status: () => DecoderStatus;
  /** Decodes one utterance with the best installed model. `bias` is a vocabulary prompt, never a page's text. */
  readonly transcribe: (
    audio: Uint8Array | Float32Array,
    options?: { bias?: string; signal?: AbortSignal },
  ) => Promise<string>;
  /** Whether the fast model is installed, which provisional text needs. */
  readonly interimReady: () => boolean;
  readonly transcribeInterim: (audio: Float32Array) => Promise<string>;
  /** Stores a training sample if both of the collector's gates are open. */
  readonly collect: (pcm: Uint8Array, transcript: string) => void;
}
