/**
 * NAME     say-line: gets one line's audio and delivers it, to the playback page or the system voice
 * PURPOSE  Every way in which a line can go unheard ends in one outcome, which the pump then reports.
 * SCOPE    sayLine, for the pump
 * NOTES    The line's own signal is checked before a failure is judged: an aborted request does not
 *          always look like an abort, and the fallback must not read what the user has just cut off.
 */
import type { SpeechEnd } from "#bridge/types/speech.ts";
import type { VoiceReport } from "#main/diagnostics/voice-report.ts";
import { ALL_FIXED_TEXTS } from "#main/moxel/talk/spoken-lines/index.ts";
import { isRegionHeld } from "#main/services/gateway/region.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { extractLeadingLang, stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import { ttsFailureRoute } from "../gates/tts-failure.ts";
import type { LineVoice } from "../gates/tts-settings.ts";
import type { SpeakRequest, TtsHandle } from "../index.ts";
import { toSpeech } from "../speech-text.ts";
import type { SpeakNative } from "./native-voice.ts";
import type { OverlaySpeech } from "./relay.ts";
import type { LineAudio, LineCache, PrefetchEntry } from "./rendered-audio.ts";
import type { SinkSpeaker } from "./sink-door.ts";
import type { SpeakFields, VoiceChoice } from "./speak-fields.ts";
import { readChunks, unlessStalled } from "./voice-stream.ts";

const log = createLog("speech");

export interface LineOptions {
  /** Detected from the words when absent. */
  language?: string | undefined;
  /** The turn to meter on. Null starts a new turn; undefined uses the current talk turn. */
  turnId?: string | null | undefined;
  feature?: SpeakRequest["feature"];
}

export interface Line extends LineOptions {
  gen: number;
  text: string;
  pre: PrefetchEntry | null;
  /** Aborted by a stop and by a newer line. */
  signal: AbortSignal;
  /** True once it can be heard. */
  isHeard: boolean;
}

export type Outcome =
  /** The playback page has all of the audio. */
  | { kind: "sent" }
  /** The system voice has spoken it to the end. */
  | { kind: "native" }
  | { kind: "refused"; error: unknown }
  | { kind: "unheard"; reason: SpeechEnd };

export interface LineDeps {
  clock: Pick<Clock, "after">;
  report: VoiceReport;
  overlaySpeech: OverlaySpeech;
  /** Prepares the body language of a line that is about to be heard. */
  express: (text: string, gen: number, language: string) => void;
  /** The sound of a replaced line has ended, and the newer line is not audible yet. */
  fellSilent: () => void;
  /** True while a call is being recorded, where the microphone would pick up the speech. */
  inMeeting: () => boolean;
  isMuted: () => Promise<boolean>;
  /** Resolves once the playback page can receive a line, which it can't while it loads. */
  pageLoaded: () => Promise<void>;
  /** A development switch sends every line to the system voice. */
  forceNative: boolean;
  /** Called again for every line. */
  settings: () => { tts?: LineVoice };
  voiceFor: (settings: { tts?: LineVoice }) => TtsHandle;
  languageOf: (text: string, tag: unknown) => Promise<string>;
  speakFields: SpeakFields["speakFields"];
  cache: Pick<LineCache, "cachedLine" | "storeLine">;
  speakNative: SpeakNative;
}

const unheard = (reason: SpeechEnd): Outcome => ({ kind: "unheard", reason });

/** Rejects once the line's signal has aborted. */
export async function sayLine(line: Line, sink: SinkSpeaker, deps: LineDeps): Promise<Outcome> {
  const { gen, signal } = line;
  // A drawing is not read out.
  const written = stripForStream(line.text, { finished: true });
  const plain = toSpeech(written, { language: null });
  if (!plain) return unheard("empty-text");
  if (deps.inMeeting()) return unheard("meeting-live");
  if (await deps.isMuted()) return unheard("muted-output");

  const settings = deps.settings();
  const handle = attempt(() => deps.voiceFor(settings));
  if (!deps.forceNative && !handle) return unheard("unknown-provider");
  if (!deps.forceNative && handle?.name === "off") return unheard("tts-off");
  const tag = line.language ?? extractLeadingLang(line.text).lang;
  const language = await deps.languageOf(plain, tag);
  const text = toSpeech(written, { language });
  signal.throwIfAborted();
  // The gateway speaks every greeting in English.
  const isForeign =
    line.feature === "greeting-tts" && handle?.name === "managed" && language !== "en";
  if (deps.forceNative || isForeign || !handle) return sayNatively("speak-failed");

  const isPageThere = await unlessStalled(deps.pageLoaded(), deps.clock, signal).then(
    () => true,
    () => false,
  );
  signal.throwIfAborted();
  if (!isPageThere) return sayNatively("speak-failed");

  const voice: VoiceChoice = { handle, settings, language };
  const isFixed = ALL_FIXED_TEXTS.has(text);
  const ready =
    (line.pre && (await unlessStalled(line.pre.promise, deps.clock, signal).catch(() => null))) ??
    (isFixed ? attempt(() => deps.cache.cachedLine(voice, text)) : null);
  signal.throwIfAborted();
  return ready ? stream(ready.mime, [ready.bytes]) : renderLive();

  async function renderLive(): Promise<Outcome> {
    const request = new AbortController();
    let rev: string | null = null;
    let ifBroken: SpeechEnd = "speak-failed";
    try {
      const response = voice.handle.speak({
        text,
        signal: AbortSignal.any([signal, request.signal]),
        feature: line.feature,
        ...deps.speakFields(voice, {
          turnId: line.turnId,
          lane: "talk",
          onRev: (meta) => (rev = meta.voiceRev),
        }),
      });
      const sound = await unlessStalled(response, deps.clock, signal);
      if (!sound) return unheard(voice.handle.name === "managed" ? "tts-off" : "speak-failed");
      ifBroken = "stream-read-failed";
      return await stream(voice.handle.mime, readChunks(sound, deps.clock, signal), (audio) =>
        deps.cache.storeLine(voice, text, audio, rev),
      );
    } catch (error) {
      request.abort();
      signal.throwIfAborted();
      return recover(error, ifBroken);
    }
  }

  /** `keep` receives the whole audio of a fixed line. */
  async function stream(
    mime: string,
    sound: AsyncIterable<Uint8Array> | Uint8Array[],
    keep?: (audio: LineAudio) => void,
  ): Promise<Outcome> {
    signal.throwIfAborted();
    if (deps.inMeeting()) return unheard("meeting-live"); // it began while the voice was working
    const rate = settings.tts?.rate;
    if (sink.gen()) deps.fellSilent(); // the announcement halts the replaced line
    attempt(() => deps.express(text, gen, language));
    sink.playing({ gen, mime, ...(rate !== undefined && { rate }) });
    deps.overlaySpeech("overlay:speech-start", gen, false);
    deps.report(gen, "sending");
    const chunks: Uint8Array[] = [];
    for await (const chunk of sound) {
      signal.throwIfAborted();
      sink.chunk(chunk);
      deps.report(gen, "chunk");
      chunks.push(chunk);
    }
    signal.throwIfAborted();
    if (chunks.length === 0) return unheard("speak-failed");
    sink.done({ ok: true });
    if (isFixed) attempt(() => keep?.({ mime, bytes: Buffer.concat(chunks) }));
    return { kind: "sent" };
  }

  async function recover(error: unknown, reason: SpeechEnd): Promise<Outcome> {
    const route = ttsFailureRoute(error);
    // Handing over to the system voice is routine where the gateway has none.
    const write = route === "native" ? log.debug : log.warn;
    write("the voice failed:", error);
    // The gateway client reports a region hold by itself.
    if (route === "refuse" || isRegionHeld(error)) return { kind: "refused", error };
    // A line that broke off audibly is not started over.
    return route === "native" && !line.isHeard ? sayNatively(reason) : unheard(reason);
  }

  async function sayNatively(ifSilent: SpeechEnd): Promise<Outcome> {
    if (deps.inMeeting()) return unheard("meeting-live");
    sink.clear();
    deps.report(gen, "playing");
    attempt(() => deps.express(text, gen, language));
    line.isHeard = true;
    const isSpoken = await deps.speakNative(text, gen, { language, signal });
    return isSpoken ? { kind: "native" } : unheard(ifSilent);
  }
}
