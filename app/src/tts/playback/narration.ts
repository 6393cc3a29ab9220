/**
 * NAME     narration: says a lesson's lines in step with its ink
 * PURPOSE  the lesson goes on whatever becomes of its voice, and its speech ends once, after the last line
 * SCOPE    createNarration: the narrator of `overlay:narrate`, and the lesson as the speech relay sees it
 * NOTES    lines come one after another, from a queue that the channel keeps
 */
import type { NarratedLine, Narrator } from "#main/overlay/ipc/narrate.ts";
import { narrateLineWait } from "#main/moxel/talk/narrate-wait.ts";
import { sleep, withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { extractLeadingLang, stripLangTags } from "#page/lib/moxel/script/beats/index.ts";
import { playbackLimit, type Pump, type SpeakOptions } from "./pump.ts";
import type { Band, LessonSpeech } from "./relay.ts";

/** A silence between lines that is no longer a breath: he is thinking. */
export const NARRATE_GAP_MS = 900;
/** The ink that follows a line may bring another one. */
export const NARRATE_END_GRACE_MS = 1500;

interface Deps {
  clock: Pick<Clock, "after">;
  pump: Pump;
  band: Band;
  /** The whole lesson has been said. */
  ended(gen: number): void;
  /** For a line that nobody hears. */
  caption(win: ShellWindow, text: string): void;
  done(win: ShellWindow, id: unknown): void;
  isAcknowledgement?: (line: string) => boolean;
}

export interface Narration extends Narrator {
  readonly lesson: LessonSpeech;
  /** Lines that wait are not said any more: a new turn has begun. */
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
      console.warn("[speech] a lesson's line was skipped:", error);
    }
    isAcknowledging = false;
    pending -= 1;
    if (pending === 0 && line.generation === generation) armEnd();
    if (!win.isDestroyed()) deps.done(win, id);
  }

  async function say(line: NarratedLine, options: SpeakOptions): Promise<void> {
    const { lang, rest } = extractLeadingLang(line.text.trim());
    const text = stripLangTags(rest).trim();
    await pump.whenQuiet(); // he finishes his sentence first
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
    prefetch() {}, // sound is made when its turn has come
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
