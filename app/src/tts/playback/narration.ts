/**
 * NAME     narration: speaks a lesson's lines in step with its drawing
 * PURPOSE  The lesson continues even if speech fails, and its speech ends once, after the last
 *          line.
 * SCOPE    createNarration: the narrator of `overlay:narrate`, and the lesson as the speech relay sees it
 * NOTES    Lines arrive one at a time, from a queue that the channel keeps.
 */
import type { NarratedLine, Narrator } from "#main/overlay/ipc/narrate.ts";
import { narrateLineWait } from "#main/moxel/talk/narrate-wait.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { extractLeadingLang, stripLangTags } from "#page/lib/moxel/script/beats/index.ts";
import { playbackLimit, type Pump, type SpeakOptions } from "./pump.ts";
import type { Band, LessonSpeech } from "./relay.ts";

const log = createLog("speech");

/** A gap between lines longer than this is shown as thinking. */
export const NARRATE_GAP_MS = 900;
/** Grace period, since the drawing after a line may add another line. */
export const NARRATE_END_GRACE_MS = 1500;

interface Deps {
  clock: Pick<Clock, "after">;
  pump: Pump;
  band: Band;
  /** Called when the whole lesson has been spoken. */
  ended(gen: number): void;
  /** Shows a caption for a line that has no audio. */
  caption(win: ShellWindow, text: string): void;
  done(win: ShellWindow, id: unknown): void;
  isAcknowledgement?: (line: string) => boolean;
}

export interface Narration extends Narrator {
  readonly lesson: LessonSpeech;
  /** Drops the queued lines when a new turn begins. */
  readonly supersede: () => void;
  readonly _speakNarrateLine: (line: NarratedLine, options?: SpeakOptions) => Promise<void>;
}

export function createNarration(deps: Deps): Narration {
  const { clock, pump, band } = deps;
  let generation = 0;
  let pending = 0;
  let isAcknowledging = false;
  let cancelEnd: (() => void) | null = null;
  let cancelGap: (() => void) | null = null;

  function keepOpen(): void {
    cancelEnd?.();
    cancelEnd = null;
  }
  function clearGap(): void {
    cancelGap?.();
    cancelGap = null;
  }
  const isOpen = (): boolean => pending > 0 || cancelEnd !== null;

  async function _speakNarrateLine(line: NarratedLine, options: SpeakOptions = {}): Promise<void> {
    const { id, win } = line;
    pending += 1;
    try {
      await say(line, options);
    } catch (error) {
      log.warn("a lesson's line was skipped:", error);
    }
    isAcknowledging = false;
    pending -= 1;
    if (pending === 0 && line.generation === generation) armEnd();
    if (!win.isDestroyed()) deps.done(win, id);
  }

  async function say(line: NarratedLine, options: SpeakOptions): Promise<void> {
    const { lang, rest } = extractLeadingLang(line.text.trim());
    const text = stripLangTags(rest).trim();
    await pump.whenQuiet(); // let the current utterance finish first
    if (!text || line.generation !== generation) return;
    isAcknowledging = deps.isAcknowledgement?.(text) ?? false;
    const language = line.lang ?? lang ?? undefined;
    const spoken = pump._playTtsForText(text, null, { language, whenHeld: "drop", ...options });
    const result = await withTimeout(clock, Math.max(15_000, 2000 + 130 * text.length), spoken);
    const wait = narrateLineWait(result);
    if (wait === "playback") {
      await pump._awaitPlaybackEnd(pump.state.gen, playbackLimit(text.length));
    }
    if (wait === "dwell") {
      if (!line.win.isDestroyed()) deps.caption(line.win, text);
      await sleep(clock, Math.min(4000, 600 + 45 * text.length));
    }
  }

  function armEnd(): void {
    keepOpen();
    const { gen } = pump.state;
    cancelEnd = clock.after(NARRATE_END_GRACE_MS, () => {
      cancelEnd = null;
      deps.ended(gen);
    });
  }

  return {
    _speakNarrateLine,
    speakLine: (line) => _speakNarrateLine(line),
    prefetch() {}, // audio is synthesized when the line is reached
    generation: () => generation,
    keepOpen,
    supersede() {
      generation += 1;
      keepOpen();
      clearGap();
    },
    lesson: {
      isOpen,
      isAcknowledging: () => isAcknowledging,
      lineHeard: clearGap,
      lineEnded(gen) {
        if (!band.isVoice || gen !== pump.state.gen) return;
        clearGap();
        cancelGap = clock.after(NARRATE_GAP_MS, () => {
          cancelGap = null;
          if (band.isVoice && isOpen()) band.set("thinking");
        });
      },
    },
  };
}
