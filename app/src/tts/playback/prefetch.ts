/**
 * NAME     prefetch: renders lines before their turn comes
 * PURPOSE  A lesson's next line, the rest of an answer and an acknowledgement start without a wait.
 * SCOPE    createPrefetcher
 * NOTES    A render never rejects. When it yields nothing, the live path renders the line and reports
 *          any failure.
 */
import type { Secrets } from "#main/moxel/question/secrets.ts";
import { acksFor, ALL_ACK_TEXTS } from "#main/moxel/talk/spoken-lines/index.ts";
import { isRegionHeld } from "#main/services/gateway/region.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import { ttsFailureRoute } from "../gates/tts-failure.ts";
import { toSpeech } from "../speech-text.ts";
import { MIME as WAV } from "../system.ts";
import type { renderNativeWav } from "./native-voice.ts";
import type { LineAudio, PrefetchEntry, Prefetcher } from "./rendered-audio.ts";
import type { LineDeps } from "./say-line.ts";
import type { VoiceChoice } from "./speak-fields.ts";
import { drainStream, unlessStalled } from "./voice-stream.ts";

const log = createLog("speech");

/** Holds a long lesson beside the acknowledgements. The entry that makes room is the next to be spoken. */
const TTS_PREFETCH_MAX = 64;
const TTS_PREFETCH_PARALLEL = 2;
const ACK_INTENTS = ["teach", "point", "guide"] as const;

export interface WarmingPrefetcher extends Prefetcher {
  /** Warms the acknowledgements in English and in these languages, one at a time. Never meters a line. */
  prewarmTalkAcks: (languages: readonly (string | null)[]) => Promise<void>;
  /** Drops the warm acknowledgements, which are in the previous voice. */
  discardAcks: () => void;
}

export interface PrefetchDeps extends Pick<
  LineDeps,
  "clock" | "inMeeting" | "settings" | "voiceFor" | "languageOf" | "speakFields" | "cache"
> {
  secrets: Pick<Secrets, "hide">;
  /** Whether the speakers were found muted just now. */
  wasMuted: () => boolean;
  renderNativeWav: typeof renderNativeWav;
}

interface Options {
  language?: string | null | undefined;
  turnId?: string | null;
  /** Outlives turns, and is never pushed out for room. */
  ack?: boolean;
  /** Yields only what is on disk. */
  cacheOnly?: boolean;
}

interface Entry extends PrefetchEntry {
  /** The line after `toSpeech` without a language. */
  plain: string;
  /** For a line without a language tag, null until its language has been detected. */
  language: string | null;
  ac: AbortController;
  ack: boolean;
}

export function createPrefetcher(deps: PrefetchDeps): WarmingPrefetcher {
  /** Oldest first. */
  const store = new Set<Entry>();
  const slots = createSlots(TTS_PREFETCH_PARALLEL);
  const find = (test: (entry: Entry) => boolean) => [...store].find(test) ?? null;

  return {
    prefetchNarrateText,
    takePrefetch: (plain, language) =>
      find((entry) => entry.plain === plain && entry.language === language),
    discardPrefetch(used) {
      const entry = find((it) => it === used);
      if (!entry) return;
      discard(entry);
      const { plain, language } = entry;
      if (ALL_ACK_TEXTS.has(plain)) void warm(plain, { language, cacheOnly: true });
    },
    discardTurnPrefetches() {
      for (const entry of store) if (!entry.ack) discard(entry);
    },
    discardAcks() {
      for (const entry of store) if (entry.ack) discard(entry);
    },
    async prewarmTalkAcks(languages) {
      for (const language of new Set(["en", ...languages])) {
        for (const line of ACK_INTENTS.flatMap((intent) => acksFor(language, intent))) {
          // Read for each line: the user may choose a metered voice meanwhile.
          const isFree = attempt(() => deps.voiceFor(deps.settings()).name) === "system";
          await warm(line, { language, cacheOnly: !isFree });
        }
      }
    },
  };

  function prefetchNarrateText(text: string, options: Options): Entry | null {
    const written = deps.secrets.hide(text.trim());
    const plain = toSpeech(written, { language: null });
    if (!plain) return null;
    const { language = null } = options;
    const known = find((it) => it.plain === plain && (!language || it.language === language));
    if (known) return known;
    const oldest = store.size >= TTS_PREFETCH_MAX && find((it) => !it.ack);
    if (oldest) discard(oldest);
    const entry = prefetchTtsAudio({ written, plain }, options);
    store.add(entry);
    return entry;
  }

  /** Returns at once. The render runs behind the entry. */
  function prefetchTtsAudio(
    { written, plain }: Record<"written" | "plain", string>,
    options: Options,
  ): Entry {
    const { language = null, ack = false } = options;
    const ac = new AbortController();
    const promise = deps
      .languageOf(plain, language)
      .then((detected) => {
        entry.language = detected;
        if (deps.inMeeting()) return null;
        const text = toSpeech(written, { language: detected });
        return slots.run(() => render(text, detected, options, ac.signal, deps));
      })
      .catch((error: unknown) => {
        if (!ac.signal.aborted) log.warn("a line could not be rendered ahead:", error);
        return null;
      });
    const entry: Entry = { plain, language, ac, ack, promise };
    return entry;
  }

  async function warm(line: string, options: Options): Promise<void> {
    const entry = prefetchNarrateText(line, { ...options, ack: true });
    // An empty entry would stop a turn from rendering the line ahead.
    if (entry && !(await entry.promise)) discard(entry);
  }

  function discard(entry: Entry): void {
    entry.ac.abort();
    store.delete(entry);
  }
}

async function render(
  text: string,
  language: string,
  { ack, cacheOnly, turnId }: Options,
  signal: AbortSignal,
  deps: PrefetchDeps,
): Promise<LineAudio | null> {
  // The line may have waited long for its slot.
  if (signal.aborted || deps.inMeeting()) return null;
  const settings = deps.settings();
  const handle = deps.voiceFor(settings);
  if (handle.name === "off") return null;
  const voice: VoiceChoice = { handle, settings, language };
  const cached = deps.cache.cachedLine(voice, text);
  if (cached || cacheOnly) return cached;
  if (deps.wasMuted()) return null; // it will not be said, so it must not be paid for

  const request = new AbortController();
  let rev: string | null = null;
  let stream: ReadableStream<Uint8Array> | null;
  try {
    const response = handle.speak({
      text,
      signal: AbortSignal.any([signal, request.signal]),
      ...deps.speakFields(voice, {
        turnId,
        lane: ack ? "ack" : "prefetch",
        onRev: (meta) => (rev = meta.voiceRev),
      }),
    });
    stream = await unlessStalled(response, deps.clock, signal);
  } catch (error) {
    request.abort();
    if (signal.aborted || !isOutage(error)) return null;
    const wav = await deps.renderNativeWav(text, { language, signal });
    return wav && { mime: WAV, bytes: wav };
  }
  const bytes = stream && (await drainStream(stream, deps.clock, signal));
  if (!bytes) return null;
  const audio = { mime: handle.mime, bytes };
  deps.cache.storeLine(voice, text, audio, rev);
  return audio;
}

/** A refusal is left to the live path, which tells the user about it. */
function isOutage(error: unknown): boolean {
  if (isRegionHeld(error) || (isRecord(error) && error["status"] === 402)) return false;
  return ttsFailureRoute(error) === "native";
}

/** Runs at most `count` tasks at once, in the order of their arrival. */
function createSlots(count: number) {
  const waiting: (() => void)[] = [];
  let free = count;
  return {
    async run<T>(task: () => Promise<T>): Promise<T> {
      if (free > 0) free -= 1;
      else await new Promise<void>((go) => waiting.push(go));
      try {
        return await task();
      } finally {
        const next = waiting.shift();
        if (next) next();
        else free += 1;
      }
    },
  };
}
