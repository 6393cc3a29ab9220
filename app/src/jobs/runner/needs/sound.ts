/**
 * NAME     sound: transcribes and measures the job's recordings for the engine
 * PURPOSE  One recording is decoded at a time, and one that can't be read costs only its own stages.
 */
import { basename } from "node:path";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { type SoundWindow, WINDOW_S } from "#main/shared/video-wire.ts";
import { audioWindows } from "../../listener/audio-windows.ts";
import {
  bufferSource,
  isPcmSource,
  monoSource,
  type PcmSource,
} from "../../listener/pcm-source.ts";
import { type Launch, queueFact, queueUnmet, type Runner, tagOf } from "../context.ts";
import { duringSpeech } from "../failure.ts";
import { retrying } from "../steps/retrying.ts";

const MAX_ERROR = 200;
/** Only the beginning of a long clip's sound is measured. */
const TRACK_WINDOWS = 10;

/** Marks what is told to the engine as not met, while the job goes on. */
class Unheard extends Error {}

/**
 * Decoding trouble is queued as not met by soundOf, which then returns null. Trouble with the
 * transcription itself is thrown and marked as a speech failure.
 */
export async function hearRecording(
  runner: Runner,
  launch: Launch,
  need: { key: string; file: string; language?: string },
): Promise<void> {
  const { record, backend, signal } = launch;
  const { key } = need;
  const source = await soundOf(runner, launch, need, "transcript");
  if (!source) return;
  const { transcribe } = backend;
  if (!transcribe) throw duringSpeech(new Error("no transcription service"));
  const tag = tagOf("transcript", key);
  // The map is created on the record itself, so saving the record also saves how far each
  // transcript has come. A later call passes that progress as resume.
  const heard = (record.heard ??= {});
  try {
    const transcript = await transcribe(monoSource(source), {
      language: need.language || null,
      signal,
      resume: heard[tag],
      async onProgress(progress) {
        heard[tag] = progress;
        // A failed save does not stop the transcription. The entry is dropped, so the record does
        // not claim progress that was not stored.
        await runner.store.save(record.id, record).catch(() => delete heard[tag]);
      },
    });
    // The transcript is whole now, and old progress must not be resumed by a later request.
    delete heard[tag];
    const { language, chunks } = transcript;
    queueFact(launch, {
      group: "transcript",
      key,
      value: { language: language ?? null, chunks: chunks ?? [] },
    });
  } catch (error) {
    throw signal.aborted ? error : duringSpeech(error);
  }
}

export async function measureRecording(
  runner: Runner,
  launch: Launch,
  need: { key: string; file: string },
): Promise<void> {
  const source = await soundOf(runner, launch, need, "features");
  if (!source) return;
  // An empty recording has no window to send, so it is told as not met and no empty fact is
  // queued.
  if (source.bytes === 0) {
    const why = `${basename(need.file)} has no sound to measure`;
    return queueUnmet(launch, { kind: "features", key: need.key }, why);
  }
  const windows: SoundWindow[] = [];
  // Windows are measured one after the other and queued as one fact at the end. If one fails, the
  // error leaves this method and no partial fact is queued.
  for (const { index, offset_s, wav } of audioWindows(source, WINDOW_S)) {
    windows.push(await measured(runner, launch, wav, { key: need.key, index, offset_s }));
  }
  queueFact(launch, { group: "features", key: need.key, value: { windows } });
}

/** A clip's sound comes from the story's own reader, and is heard or measured here. */
export async function hearClip(
  runner: Runner,
  launch: Launch,
  { kind, clip, language }: UnknownRecord,
  sound: unknown,
): Promise<UnknownRecord> {
  const { pcm, channels } = isRecord(sound) ? sound : {};
  const source = decodedAudio(isRecord(sound) ? { pcm, channels } : sound);
  // Thrown and not queued here: laneNeed catches it and tells the engine that this clip's need is
  // not met.
  if (source.bytes === 0) throw new Error("that clip has no sound to measure");
  if (kind === "clip-audio") {
    const { transcribe } = launch.backend;
    if (!transcribe) throw duringSpeech(new Error("no transcription service"));
    // A clip keeps no progress, so one that was cut off is heard again from its beginning.
    const options = { signal: launch.signal, resume: undefined, onProgress: async () => {} };
    const pinned = typeof language === "string" && language ? language : null;
    const heard = transcribe(monoSource(source), { ...options, language: pinned });
    return { ...(await heard.catch((error: unknown) => Promise.reject(duringSpeech(error)))) };
  }
  const windows: SoundWindow[] = [];
  for (const { index, offset_s, wav } of audioWindows(source, WINDOW_S)) {
    // Indexes 0 to 9 are measured. Index 10 ends the loop before anything is sent for it.
    if (index >= TRACK_WINDOWS) break;
    const failure = `the engine did not measure the sound of ${String(clip)}`;
    windows.push(await measured(runner, launch, wav, { key: "main", index, offset_s }, failure));
  }

  return { windows };
}

/**
 * Sends one window with retries, and takes the answer only if it belongs to the window that was
 * asked about.
 */
async function measured(
  { clock }: Runner,
  { backend, signal }: Launch,
  wav: Uint8Array,
  window: { key: string; index: number; offset_s: number },
  failure = "the engine did not measure that window of the recording",
): Promise<SoundWindow> {
  if (signal.aborted) throw new Error("stopped");
  const answer = await retrying(clock, signal, () => backend.engine.audio(wav, window, { signal }));
  // An answer may leave out key and index, and then counts as the one asked for. For window 3, an
  // answer with index 2 is refused. The key is not compared when "main" was asked for, which is
  // what clips use.
  const { key = window.key, index = window.index, ...measure } = isRecord(answer) ? answer : {};
  if (
    !isSound(measure) ||
    index !== window.index ||
    (window.key !== "main" && key !== window.key)
  ) {
    throw new Error(failure);
  }
  return measure;
}

const isSound = (measure: UnknownRecord): measure is UnknownRecord & SoundWindow =>
  Array.isArray(measure["levels"]);

/** A virus scanner can hold the decoded file open, which costs the job nothing. */
export function closeDecoded(launch: Launch): void {
  attempt(() => launch.decoded?.audio.close());
  launch.decoded = null;
}

/** Returns null when the recording can't be read, and tells the engine so. */
async function soundOf(
  { decode }: Runner,
  launch: Launch,
  { key, file }: { key: string; file: string },
  kind: string,
): Promise<PcmSource | null> {
  const { record, signal, undecodable } = launch;
  // Checked before the cache and the decoder, so a foreign path fails the job and is not just
  // unmet.
  if (!record.sources.includes(file)) {
    throw new Error("the engine asked to hear a file this job was not given");
  }
  // The transcript and the features of one recording share a single decode when they follow each
  // other.
  if (launch.decoded?.file === file) return launch.decoded.audio;
  // The previous recording is closed before the next is decoded, which keeps one open at a time.
  closeDecoded(launch);
  try {
    if (!decode) throw new Unheard("no way to hear the recording");
    const known = undecodable.get(file);
    // A file that failed once is not decoded again in this launch. As Unheard its text is used as
    // it stands, without a second "could not be decoded" in front.
    if (known) throw new Unheard(known);
    const audio = decodedAudio(await decode(file, signal));
    launch.decoded = { file, audio };
    return audio;
  } catch (error) {
    // A stop says nothing about the file, so it is not remembered as undecodable.
    if (signal.aborted) throw error;
    const said = errorMessage(error);
    const why = error instanceof Unheard ? said : `${basename(file)} could not be decoded: ${said}`;
    undecodable.set(file, why.slice(0, MAX_ERROR));
    queueUnmet(launch, { kind, key }, why.slice(0, MAX_ERROR));
    return null;
  }
}

/**
 * Takes a ready source, bare bytes, or a record with pcm and 1 or 2 channels. Anything else is
 * thrown, and the caller decides what that costs.
 */
function decodedAudio(given: unknown): PcmSource {
  if (isPcmSource(given)) return given;
  if (given instanceof Uint8Array) return bufferSource(given);
  const { pcm, channels } = isRecord(given) ? given : {};
  if (pcm instanceof Uint8Array && (channels === 1 || channels === 2))
    return bufferSource(pcm, channels);
  throw new Error("the decoder gave no 16 kHz mono or stereo audio");
}
