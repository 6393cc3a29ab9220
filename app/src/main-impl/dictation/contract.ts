/**
 * NAME     contract: dictation into any app
 * PURPOSE  Features can start or stop a dictation and use its learned vocabulary.
 * SCOPE    Types only; the `dictation` feature. Whether one is running is also `core.status.dictating()`.
 */
import type { DictationLearner } from "#main/dictation/dictation-learner.ts";
import type { Subscribe } from "../core/events.ts";
import type { Dictation } from "./session.ts";

export interface DictationFeature extends Dictation {
  /** Words that a recogniser should expect. */
  readonly learner: DictationLearner;
  /** A dictation has stopped the native capture, which a recording may need to start again. */
  readonly onNativeCaptureStopped: Subscribe;
  /** The dictation keys went down or came up. */
  readonly onKeysMoved: Subscribe<[areDown: boolean]>;
}
