/**
 * NAME     relay: tells the overlays and the small surface when his voice starts and ends
 * PURPOSE  ink stays while he talks about it, and the band beside him says what he is doing
 * SCOPE    createSpeechRelay; SpeechPhase
 * NOTES    the ends of a lesson's single lines are swallowed: narration ends the whole lesson's speech once
 */
import { attempt } from "#main/shared/errors.ts";

export type SpeechPhase = "overlay:speech-start" | "overlay:speech-end";
export type OverlaySpeech = (channel: SpeechPhase, gen: number, heard?: boolean) => void;

/** The band beside him, which every flow may claim for its own state. */
export interface Band {
  set(phase: "speaking" | "thinking" | "idle"): void;
  /** It says "speaking" because this relay put that there. */
  isVoice: boolean;
}

/** A lesson being said line by line. */
export interface LessonSpeech {
  /** Lines are being said, or the end of the whole is still held back. */
  isOpen(): boolean;
  /** The line in flight only fills the wait: the model still works. */
  isAcknowledging(): boolean;
  lineEnded(gen: number): void;
  lineHeard(): void;
}

interface Deps {
  /** The line that is being spoken now. */
  liveGen: () => number;
  /** To every overlay that stands, showing none. */
  tellOverlays(channel: SpeechPhase, about: { gen: number }): void;
  band: Band;
  lesson: () => LessonSpeech | null;
  /** Lets go of a "thinking" that no voice has taken over. */
  releaseThinking?: () => void;
  /** A drawn board stands as long as the lesson's voice. */
  retimeBoard?: () => void;
}

export function createSpeechRelay(deps: Deps): OverlaySpeech {
  const { band } = deps;
  /** The newest voice that the overlays were told of. */
  let started = 0;

  return function _overlaySpeech(channel, gen, heard = true) {
    attempt(() => deps.retimeBoard?.());
    const lesson = deps.lesson();
    if (channel === "overlay:speech-start") {
      started = gen;
      if (heard && !lesson?.isAcknowledging()) {
        band.isVoice = true;
        attempt(() => band.set("speaking"));
        lesson?.lineHeard();
      }
      return deps.tellOverlays(channel, { gen });
    }

    if (lesson?.isOpen()) return lesson.lineEnded(gen);
    if (gen === deps.liveGen()) {
      if (band.isVoice) attempt(() => band.set("idle"));
      else attempt(() => deps.releaseThinking?.());
      band.isVoice = false;
    }
    // of an older voice, or one that never began, an overlay has nothing to end: its ink is there to be read
    if (gen === started) deps.tellOverlays(channel, { gen });
  };
}
