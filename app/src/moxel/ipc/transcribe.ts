/**
 * NAME     transcribe: writes down one short utterance that the main window recorded
 * PURPOSE  The character's button takes a spoken question without a held chord.
 * SCOPE    registerTranscribeIpc
 * NOTES    Only the samples are read from the request. No text from the page may reach a decoder's
 *          command line, which other local accounts can see.
 */
import type { Transcribed, TranscribeRefusal } from "#bridge/types/speech.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { isRefusal } from "#main/answer/refusal-payload.ts";
import { SAMPLE_RATE } from "#main/audio/pcm.ts";
import { scrubBuffer } from "#main/services/security/scrub-buffer.ts";
import { attempt, errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";

const log = createLog("transcribe");

export const VOICE_MAX_SAMPLES = 60 * SAMPLE_RATE;
/** A tenth of a second holds no word. */
const MIN_SAMPLES = SAMPLE_RATE / 10;

const HINTS: Record<TranscribeRefusal, string> = {
  "untrusted-frame": "This window can’t use the microphone.",
  "no-audio": "I didn’t hear anything.",
  busy: "I’m still writing down the last one.",
  oversize: "That was too long. Keep it under a minute.",
  "whisper-not-ready": "Sign in, or install the speech model, to use the microphone.",
  "decode-failed": "I didn’t catch that. Try again.",
};

export interface TranscribeDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  /** The recogniser of dictation's route. Null if that is the on-device decoder and it is not installed. */
  recogniser: () => ((samples: Float32Array) => Promise<string>) | null;
  /** Returns the words unchanged when the settings ask for no clean-up. */
  cleanUp: (words: string) => Promise<string>;
  /** True if the user is in a text field of another app. */
  mayType: () => Promise<boolean>;
  type: (words: string) => Promise<unknown>;
  reportRefusal: (error: unknown) => void;
}

export function registerTranscribeIpc(deps: TranscribeDeps): void {
  let isBusy = false;

  async function answer(asked: unknown): Promise<Transcribed> {
    if (isBusy) return refuse("busy");
    const pcm = isRecord(asked) ? asked["pcm"] : null;
    if (!(pcm instanceof Float32Array) || pcm.length < MIN_SAMPLES) return refuse("no-audio");
    if (pcm.length > VOICE_MAX_SAMPLES) return refuse("oversize");
    isBusy = true;
    try {
      const recognise = deps.recogniser();
      if (!recognise) return refuse("whisper-not-ready");
      const words = (await recognise(pcm)).trim();
      return { ok: true, transcript: words && (await deliver(words)) };
    } catch (error) {
      log.warn("the utterance was not transcribed:", errorCode(error));
      if (isRefusal(error)) attempt(() => deps.reportRefusal(error));
      return refuse("decode-failed");
    } finally {
      scrubBuffer(new Uint8Array(pcm.buffer, pcm.byteOffset, pcm.byteLength));
      isBusy = false;
    }
  }

  /** The words are returned even if cleaning or typing them fails. */
  async function deliver(heard: string): Promise<string> {
    let words = heard;
    try {
      words = await deps.cleanUp(heard);
      if (await deps.mayType()) await deps.type(words);
    } catch (error) {
      log.warn("the words were not delivered in full:", errorCode(error));
    }
    return words;
  }

  deps.channels.handle(
    "voice:moxel-transcribe",
    deps.fromTrustedFrame,
    (_event, asked) => answer(asked),
    refuse("untrusted-frame"),
  );
}

function refuse(reason: TranscribeRefusal): Transcribed {
  return { ok: false, reason, hint: HINTS[reason] };
}
