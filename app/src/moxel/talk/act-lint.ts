/**
 * NAME     act-lint: finds the ways in which a turn's drawing fell short
 * PURPOSE  A lesson that drew nothing, or wrote sentences as ink, would otherwise go unnoticed.
 * SCOPE    lintActStream, run once at the end of a talk turn; pure
 * NOTES    Observes only. Nothing is blocked or regenerated because of a violation.
 */

export interface ActViolation {
  code: "no-drawable-acts" | "label-too-long" | "sentence-as-ink";
  /** The beat's position, not counting empty entries. */
  index?: number;
  detail: string;
}

export interface ActLint {
  ok: boolean;
  violations: ActViolation[];
}

interface LintedBeat {
  kind: string;
  label?: string;
  text?: string;
}

interface ActStream {
  intent?: string | null | undefined;
  beats?: readonly (LintedBeat | null | undefined)[];
  point?: { none?: boolean; label?: string } | null;
}

const TEACHING_INTENTS = new Set(["teach", "teach-draw"]);
const DRAWABLE_KINDS = new Set(["shape", "text", "target"]);
const LABEL_MAX_WORDS = 3;
const INK_MAX_WORDS = 6;
const QUOTED_LENGTH = 60;

export function lintActStream({ intent, beats: given = [], point }: ActStream = {}): ActLint {
  const beats = given.flatMap((beat) => beat ?? []);
  const hasPointed = !!point && point.none !== true;
  const hasInk = beats.some(({ kind }) => DRAWABLE_KINDS.has(kind));
  const violations: ActViolation[] = [];

  if (intent && TEACHING_INTENTS.has(intent) && !hasPointed && !hasInk) {
    violations.push({
      code: "no-drawable-acts",
      detail: `a ${intent} turn emitted ${beats.length} beat(s), no ink and no pointer — the lesson degraded to spoken prose`,
    });
  }
  for (const [index, beat] of beats.entries()) {
    const found = checkBeat(beat);
    if (found) violations.push({ ...found, index });
  }
  const pointLabel = hasPointed && checkLabel("point", point.label);
  if (pointLabel) violations.push(pointLabel);
  return { ok: violations.length === 0, violations };
}

function checkBeat({ kind, label, text }: LintedBeat): ActViolation | null {
  if (kind === "shape" || kind === "target") return checkLabel(kind, label);
  return kind === "text" ? checkInk(text) : null;
}

function checkLabel(kind: string, label = ""): ActViolation | null {
  const words = label.match(/\S+/g)?.length ?? 0;
  if (words <= LABEL_MAX_WORDS) return null;
  const detail = `${kind} label "${label.slice(0, QUOTED_LENGTH)}" is ${words} words (max ${LABEL_MAX_WORDS})`;
  return { code: "label-too-long", detail };
}

/** Single letters, symbols and digits are not words, so an equation is never flagged. */
function checkInk(written = ""): ActViolation | null {
  const text = written.trim();
  const words = text.match(/[a-z]{2,}/gi)?.length ?? 0;
  const isSentence = words > INK_MAX_WORDS || (words > LABEL_MAX_WORDS && /[.!?]$/.test(text));
  if (!isSentence) return null;
  const detail = `ink text "${text.slice(0, QUOTED_LENGTH)}" reads as a sentence (${words} words) — explanations belong in audio`;
  return { code: "sentence-as-ink", detail };
}
