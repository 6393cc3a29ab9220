/**
 * NAME     index: Moxel's body language for a reply
 * PURPOSE  Each sentence gets a gesture that can be timed with the voice, and the reply a tone and an energy.
 * SCOPE    The folder's public names; the presets of fixed lines; the record for the overlay
 * NOTES    Nothing asks the router model for labels at present, so mergeExpression has no caller.
 */
import { isRecord } from "#main/shared/values.ts";
import { ruleExpression } from "./rules.ts";
import {
  ENERGIES,
  type Energy,
  type ExpressionRecord,
  type ExpressionWire,
  type Gesture,
  GESTURES,
  type Tone,
  TONES,
} from "./types.ts";

export { mergeExpression } from "./merge.ts";
export { replyTone, ruleExpression, sentenceAct, splitSentences } from "./rules.ts";
export * from "./types.ts";

const FIXED_LINES = new Map<string, Readonly<{ tone: Tone; energy: Energy; gesture: Gesture }>>();

/** A label outside its set gives way to the plain one. Returns whether the line was registered. */
export function registerFixedLine(text: string, preset: unknown): boolean {
  const key = text.trim();
  if (!key || !isRecord(preset)) return false;
  FIXED_LINES.set(key, {
    tone: TONES.find((it) => it === preset["tone"]) ?? "warm",
    energy: ENERGIES.find((it) => it === preset["energy"]) ?? "normal",
    gesture: GESTURES.find((it) => it === preset["gesture"]) ?? "beat",
  });
  return true;
}

/** Null for a line that is not registered. */
export function fixedExpression(text: string): ExpressionRecord | null {
  const preset = FIXED_LINES.get(text.trim());
  if (!preset) return null;
  const { tone, energy, gesture } = preset;
  const ruled = ruleExpression(text);
  const sentences = ruled.sentences.map((sentence, index) =>
    index === 0 ? { ...sentence, gesture, strong: true } : sentence,
  );
  return { ...ruled, source: "fixed", tone, energy, veto: false, sentences };
}

/** Reads a line that is about to be spoken. Without a `language`, it is read as English. */
export function expressionOfLine(
  text: string,
  gen: number,
  language?: string | null,
): ExpressionWire | null {
  const isEnglish = (language ?? "en") === "en";
  const ruled = () => (isEnglish ? ruleExpression(text) : withoutDenials(ruleExpression(text)));
  return wireExpression(fixedExpression(text) ?? ruled(), { gen });
}

/** English negations are other words elsewhere. "No" is "in the" in Portuguese. */
function withoutDenials(record: ExpressionRecord): ExpressionRecord {
  const sentences = record.sentences.map((sentence) =>
    sentence.gesture === "disagree" ? { ...sentence, gesture: "beat" as const } : sentence,
  );
  return { ...record, sentences };
}

export function wireExpression(
  record: ExpressionRecord | null,
  { gen }: { gen?: number } = {},
): ExpressionWire | null {
  if (!record) return null;
  const { source, tone, energy, veto } = record;
  const sentences = record.sentences.map(({ c0, c1, gesture, strong, at, question }) => ({
    c0,
    c1,
    gesture,
    strong,
    at,
    question,
  }));
  const wire: ExpressionWire = { v: 1, source, tone, energy, veto, n: sentences.length, sentences };
  return gen !== undefined && Number.isFinite(gen) ? { ...wire, gen } : wire;
}
