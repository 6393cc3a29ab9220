/**
 * NAME     encoding: decides which colour mode a clip was filmed in
 * PURPOSE  Log footage needs its own conversion, and a film mixes clips of several cameras.
 * SCOPE    decideEncoding takes what the clip's file says, and answers an encoding or a question. Pure.
 */
import { isPositiveCount } from "#main/shared/values.ts";

import type { EncodingName, MatrixName, PrimariesName } from "./names.ts";
import {
  type EncodingHint,
  encodingQuestion,
  type EncodingQuestion,
  hintFromStats,
} from "./question.ts";
import {
  type AnswerTransfer,
  type Asked,
  type ColourEvidence,
  colourTags,
  type ColourTags,
  hdrTransfer,
  RULES,
  type Settled,
} from "./rules.ts";

export {
  type EncodingName,
  ENCODINGS,
  LOG_IDS,
  matrixName,
  primariesName,
  transferName,
} from "./names.ts";
export { hintFromStats } from "./question.ts";
export { type CameraFamily, type ColourEvidence, type PictureStats, RULES } from "./rules.ts";

export interface Encoding {
  name: EncodingName;
  primaries: PrimariesName | null;
  transfer: AnswerTransfer | null;
  matrix: MatrixName | null;
  bits: number | null;
  hdr: boolean | null;
  from: string;
  confidence: "high" | "medium" | "none";
  /** The rule that decided, or "nothing". */
  rule: string;
  conflicts: string[];
  /** Only for "unknown", as is `hint`. */
  question?: EncodingQuestion;
  hint?: EncodingHint | null;
}

export function decideEncoding(evidence: ColourEvidence = {}): Encoding {
  const tags = colourTags(evidence);
  for (const { id, settle } of RULES) {
    const answer = settle(evidence, tags);
    if (answer) return encodingOf(answer, id, evidence, tags);
  }
  return encodingOf({ name: "unknown", from: "none" }, "nothing", evidence, tags);
}

function encodingOf(
  answer: Settled | Asked,
  rule: string,
  evidence: ColourEvidence,
  tags: ColourTags,
): Encoding {
  const { name, from } = answer;
  const common = {
    name,
    from,
    rule,
    matrix: tags.matrix,
    bits: [evidence.container?.bits, evidence.bits].find(isPositiveCount) ?? null,
    hdr: isHdr(name, evidence),
  };
  if (answer.name === "unknown") {
    const hint = hintFromStats(evidence.stats, evidence.family);
    const question = encodingQuestion(evidence.family, answer.value, hint);
    const nothing = { primaries: null, transfer: null, confidence: "none" } as const;
    return { ...common, ...nothing, conflicts: [], question, hint };
  }
  return {
    ...common,
    primaries: answer.primaries ?? tags.primaries,
    transfer: answer.transfer,
    confidence: answer.confidence,
    conflicts: conflictsOf(answer, tags),
  };
}

function isHdr(name: EncodingName, { container, dolby_vision }: ColourEvidence): boolean | null {
  if (name === "hlg" || name === "pq" || dolby_vision === true) return true;
  return container?.hdr ?? null;
}

/** A log picture may carry an HDR tag: the tag is then meant for its display. */
function conflictsOf({ name, transfer, from }: Settled, tags: ColourTags): string[] {
  const tagged = hdrTransfer(tags);
  if (!tagged || name === "hlg" || name === "pq" || transfer === "log") return [];
  return [`the file's colour tags say ${tagged}; ${from} says ${name}`];
}
