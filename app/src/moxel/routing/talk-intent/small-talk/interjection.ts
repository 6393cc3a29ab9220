/**
 * NAME     interjection: what something said during a running task is
 * PURPOSE  Mid-task steering halts on a brake, replans on a correction and answers a question.
 * SCOPE    classifyInterjection, INTERJECTIONS. Nothing here stops or changes a run.
 */
import { endsWithQuestionMark, normalize, type Transcript } from "../normalize.ts";
import { QUESTION_RE } from "#main/shared/said-words/openers.ts";
import { holds, whole } from "#main/shared/patterns.ts";

export const INTERJECTIONS = ["stop", "correction", "question", "tangent"] as const;

export interface InterjectionVerdict {
  readonly kind: (typeof INTERJECTIONS)[number];
  readonly confidence: number;
  readonly reason: "empty" | "bare-no" | "brake-word" | "steer-cue" | "question-form" | "fallback";
}

const BARE_NO_RE = whole`no|nope|nah`;
const STOP_RE = holds`^(?:stop|wait|hold on|hold up|hang on|pause|cancel|abort|never ?mind|that's enough|enough|don'?t)
  |stop (?:that|it|now|there|everything|the task)|cancel (?:that|it|this|the task)|stop$`;
const CORRECTION_RE = holds`^(?:no|nope|not|wrong|actually|undo|go back|other)|not (?:that|this|there|the [^ ]+)
  |the other (?:one|way|button|tab|window|file|menu|field|app)|wrong (?:one|way|button|file|window|tab|place|field)
  |i meant|i said|that's not|that's the wrong|should be|should have been|use the other|use a different`;

/** A brake beats a correction, and a correction beats a question. */
export function classifyInterjection(transcript?: Transcript): InterjectionVerdict {
  const { text } = normalize(transcript);
  if (!text) return { kind: "tangent", confidence: 0, reason: "empty" };
  if (BARE_NO_RE.test(text)) return { kind: "stop", confidence: 0.85, reason: "bare-no" };
  if (STOP_RE.test(text)) return { kind: "stop", confidence: 0.9, reason: "brake-word" };
  if (CORRECTION_RE.test(text))
    return { kind: "correction", confidence: 0.85, reason: "steer-cue" };
  if (endsWithQuestionMark(transcript) || QUESTION_RE.test(text)) {
    return { kind: "question", confidence: 0.8, reason: "question-form" };
  }
  return { kind: "tangent", confidence: 0.5, reason: "fallback" };
}
