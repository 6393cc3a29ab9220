/**
 * NAME     narration: speaks a lesson's lines in step with its drawing
 * PURPOSE  The lesson continues even if speech fails, and its speech ends once, after the last
 *          line.
 * SCOPE    createNarration: the narrator of `overlay:narrate`, a run's closing line, and the lesson as
 *          the speech relay sees it
 */
import type { Secrets } from "#main/moxel/question/secrets.ts";
import type { NarratedLine, Narrator } from "#main/overlay/ipc/narrate.ts";
import { narrateLineWait } from "#main/moxel/talk/narrate-wait.ts";
import { ALL_ACK_TEXTS } from "#main/moxel/talk/spoken-lines/index.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { latinLength } from "#page/lib/common/latin-length.ts";
import { extractLeadingLang, stripLangTags } from "#page/lib/moxel/script/beats/index.ts";
import { toSpeech } from "../speech-text.ts";
import type { Pump, SpeakOptions } from "./pump.ts";
import type { Band, LessonSpeech } from "./relay.ts";
import type { Prefetcher } from "./rendered-audio.ts";

const log = createLog("speech");

/** Must outlast the ink that is drawn between two lines. */
const NARRATE_END_GRACE_MS = 1500;
/**
 * A gap between lines longer than this is shown as thinking. Must outlast the grace, or a lesson that
 * has ended would show it for a moment.
 */
export const NARRATE_GAP_MS = NARRATE_END_GRACE_MS + 300;
/** As long as the overlay keeps words that are read. */
const READING_MS_PER_CHAR = 70;

interface Deps {
  clock: Pick<Clock, "after">;
  secrets: Pick<Secrets, "hide">;
  pump: Pump;
  band: Band;
  prefetcher: Prefetcher;
  languageOf: (text: string, tag: unknown) => Promise<string>;
  /** True if the voice is the gateway's, where a line outside a turn would cost a message. */
  isMetered: () => boolean;
  /** Called when the whole lesson has been spoken. */
  ended(gen: number): void;
  /** Shows a caption for a line that has no audio. */
  caption(win: ShellWindow, text: string): void;
  done(win: ShellWindow, id: unknown): void;
}

type QueuedLine = Omit<NarratedLine, "win"> & { win: ShellWindow | null };

export interface Narration extends Narrator {
  readonly lesson: LessonSpeech;
  /** True while a narrated line or an acknowledgement is in flight. */
  readonly isNarrating: () => boolean;
  /** Drops the queued lines when a new turn begins. */
  readonly supersede: () => void;
  /** Drops the queued lines, but keeps the speech session open for a moment, since the next step's line may follow. */
  readonly skipLines: () => void;
  /** Queues a run's closing line, which a new turn does not drop. `turnId`: the turn that asked for the run. */
  readonly sayClosingLine: (text: string, turnId: string | null) => Promise<void>;
}

export function createNarration(deps: Deps): Narration {
  const { clock, pump, band, prefetcher } = deps;
  let queue = Promise.resolve();
  /** Raised by every new turn, and when a step is left. Queued lines of an older one are skipped. */
  let narrateGen = 0;
  /** The line in flight. */
  let live: { generation: number; isAck: boolean; skipDwell: AbortController } | null = null;
  let cancelEnd: (() => void) | null = null;
  let cancelGap: (() => void) | null = null;

  const isNarrating = (): boolean => live?.generation === narrateGen;
  const isOpen = (): boolean => isNarrating() || cancelEnd !== null;

  return {
    isNarrating,
    keepOpen,
    narrateGen: () => narrateGen,
    speakLine: (line) => (queue = queue.then(() => _speakNarrateLine(line, { ofAnswer: true }))),
    prefetch: (text, language) => void prefetcher.prefetchNarrateText(text, { language }),
    sayClosingLine(text, turnId) {
      if (!turnId && deps.isMetered()) return Promise.resolve(); // the run's notice carries it
      const line = { text, id: null, lang: null, win: null };
      const options = { turnId, whenHeld: "keep" } as const;
      return (queue = queue.then(() =>
        _speakNarrateLine({ ...line, generation: narrateGen }, options),
      ));
    },
    supersede() {
      const wasOpen = isOpen();
      narrateGen += 1;
      live?.skipDwell.abort();
      keepOpen();
      _clearNarrateGap();
      // The lesson will send no end, and between two lines there is no line whose stop would.
      if (wasOpen && band.isVoice) {
        band.isVoice = false;
        band.set("idle");
      }
    },
    skipLines() {
      narrateGen += 1;
      live?.skipDwell.abort();
      if (live) armEnd();
    },
    lesson: {
      isOpen,
      isAcknowledging: () => isNarrating() && live?.isAck === true,
      lineHeard: _clearNarrateGap,
      lineEnded: _armNarrateGap,
    },
  };

  /** Never rejects, and always answers the overlay. */
  async function _speakNarrateLine(line: QueuedLine, options: SpeakOptions = {}): Promise<void> {
    const { id, win } = line;
    live = { generation: line.generation, isAck: false, skipDwell: new AbortController() };
    try {
      await say(line, options, live);
    } catch (error) {
      log.warn("a lesson's line was skipped:", error);
    }
    if (isNarrating()) armEnd();
    live = null;
    if (win && !win.isDestroyed()) attempt(() => deps.done(win, id));
  }

  async function say(
    line: QueuedLine,
    options: SpeakOptions,
    inFlight: NonNullable<typeof live>,
  ): Promise<void> {
    const { lang, rest } = extractLeadingLang(line.text.trim());
    const text = stripLangTags(rest).trim();
    if (!text || !isNarrating()) return;
    const plain = toSpeech(deps.secrets.hide(text), { language: null });
    const language = await deps.languageOf(plain, line.lang || lang);
    await pump.whenQuiet(); // an answer that is still being read finishes first
    if (options.whenHeld === "keep") inFlight.generation = narrateGen; // outlives a new turn
    if (!isNarrating()) return;

    inFlight.isAck = ALL_ACK_TEXTS.has(text);
    const pre = prefetcher.takePrefetch(plain, language);
    const spoken = pump.playTtsForText(text, pre, { language, whenHeld: "drop", ...options });
    const length = latinLength(text);
    const result = await withTimeout(clock, Math.max(15_000, 2000 + 130 * length), spoken);
    let wait = narrateLineWait(result);
    if (wait === "playback") {
      const { gen } = pump.state;
      await pump.awaitPlaybackEnd(gen);
      if (pump.state.unheardGen === gen) wait = "dwell";
    }
    if (wait === "dwell" && isNarrating()) {
      if (line.win && !line.win.isDestroyed()) deps.caption(line.win, text);
      const readingMs = Math.max(600 + 45 * length, READING_MS_PER_CHAR * length);
      await sleep(clock, readingMs, inFlight.skipDwell.signal).catch(() => undefined);
    }
    if (pre) prefetcher.discardPrefetch(pre);
  }

  function keepOpen(): void {
    cancelEnd?.();
    cancelEnd = null;
  }

  function armEnd(): void {
    keepOpen();
    const { gen } = pump.state;
    cancelEnd = clock.after(NARRATE_END_GRACE_MS, () => {
      cancelEnd = null;
      // A line that began during the grace and has already ended had its own end suppressed.
      deps.ended(pump.isSpeaking() ? gen : pump.state.gen);
    });
  }

  function _armNarrateGap(gen: number): void {
    if (!band.isVoice || gen !== pump.state.gen) return;
    _clearNarrateGap();
    cancelGap = clock.after(NARRATE_GAP_MS, () => {
      cancelGap = null;
      if (band.isVoice && isOpen()) band.set("thinking");
    });
  }

  function _clearNarrateGap(): void {
    cancelGap?.();
    cancelGap = null;
  }
}
