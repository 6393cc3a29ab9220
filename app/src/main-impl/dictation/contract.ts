/**
 * NAME     contract: dictation into any app
 * PURPOSE  Features can start or stop a dictation and use its learned vocabulary.
 * SCOPE    Types only; the `dictation` feature. Whether one is running is also `core.status.dictating()`.
 */
import type { DictationLearner } from "#main/dictation/dictation-learner.ts";
import type { Subscribe } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";
import type { Dictation, DictationParts } from "./session.ts";

export interface DictationFeature extends Dictation {
  /** Words that a recogniser should expect. */
  readonly learner: DictationLearner;
  /** A dictation has stopped the native capture, which a recording may need to start again. */
  readonly onNativeCaptureStopped: Subscribe;
  readonly parts: Parts<DictationParts>;
}
