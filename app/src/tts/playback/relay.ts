/**
 * NAME     relay: notifies the overlays and the home surface when speech starts and ends
 * PURPOSE  Ink stays visible while Moxel talks about it, and the status band shows the current
 *          activity.
 * SCOPE    createSpeechRelay; SpeechPhase
 * NOTES    End events of a lesson's individual lines are suppressed. Narration sends one for the
 *          whole lesson.
 */
import { attempt } from "#main/shared/errors.ts";

export type SpeechPhase = "overlay:speech-start" | "overlay:speech-end";
/** `heard` is false for a line that is on its way but not audible yet. */
export type OverlaySpeech = (channel: SpeechPhase, gen: number, heard?: boolean) => void;

/** The status band beside Moxel, which any flow may claim for its own state. */
export interface Band {
  set(phase: "speaking" | "thinking" | "idle"): void;
  /** True when this relay set the band to "speaking". */
  isVoice: boolean;
}

/** A lesson being spoken line by line. */
export interface LessonSpeech {
  /** True while lines are being spoken or the final end event is pending. */
  isOpen(): boolean;
  /** True while the current line is only an acknowledgement and the model is still working. */
  isAcknowledging(): boolean;
  lineEnded(gen: number): void;
  lineHeard(): void;
}

interface Deps {
  /** Returns the generation of the current line. */
  liveGen: () => number;
  /** Sends to every existing overlay, without showing any. */
  sendToOverlays(channel: SpeechPhase, about: { gen: number }): void;
  band: Band;
  lesson: () => LessonSpeech;
  /** Ends a turn's "thinking" state, and idles the band unless speech has taken it over. */
  releaseThinking: () => void;
  /** Hears every start and end, also those of a lesson's individual lines. */
  onSpeech: (channel: SpeechPhase) => void;
}

export function createSpeechRelay(deps: Deps): OverlaySpeech {
  const { band } = deps;
  /** The latest generation announced to the overlays. */
  let started = 0;

  return function overlaySpeech(channel, gen, heard = true) {
    attempt(() => deps.onSpeech(channel));
    const lesson = deps.lesson();
    if (channel === "overlay:speech-start") {
      started = gen;
      if (heard && !lesson.isAcknowledging()) {
        band.isVoice = true;
        attempt(() => band.set("speaking"));
        attempt(deps.releaseThinking);
        lesson.lineHeard();
      }
    } else {
      if (lesson.isOpen()) return lesson.lineEnded(gen);
      if (gen === deps.liveGen()) releaseBand();
      if (gen < started) return; // it would end the newer line on the overlays
    }
    attempt(() => deps.sendToOverlays(channel, { gen }));
  };

  function releaseBand(): void {
    const { isVoice } = band;
    band.isVoice = false;
    attempt(() => (isVoice ? band.set("idle") : deps.releaseThinking()));
  }
}
