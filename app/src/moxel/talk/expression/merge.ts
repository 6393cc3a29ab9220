/**
 * NAME     merge: adds the router model's labels to an expression record
 * PURPOSE  The model refines only what the rules left open, and never looks cheerful over an apology or bad news.
 * SCOPE    mergeExpression
 */
import { isRecord } from "#main/shared/values.ts";
import {
  ENERGIES,
  type ExpressionRecord,
  type Gesture,
  GESTURES,
  type Tone,
  TONES,
} from "./types.ts";

const VETO_TONES: readonly Tone[] = ["happy", "excited", "playful"];
const VETO_GESTURES: readonly Gesture[] = ["celebrate"];
const NEGATIVE_TONES: readonly Tone[] = ["apologetic", "concerned"];
const MAX_ASKED = 6;

/** The least confidence at which an answer is taken. */
export type Floors = Partial<Record<"tone" | "energy" | "gesture", number>>;
const FLOORS = { tone: 0.6, energy: 0.6, gesture: 0.55 };

/** The sentences that the router model is asked about: the first five and the last. */
function ixoGestureTargets(count: number): number[] {
  const length = Math.min(count, MAX_ASKED);
  return Array.from({ length }, (_, at) => (at === length - 1 ? count - 1 : at));
}

/** `spoken`: how many sentences have been said already. Returns `record` itself if nothing changes. */
export function mergeExpression(
  record: ExpressionRecord,
  labels: unknown,
  givenFloors?: Floors | null,
  options: { spoken?: number } = {},
): ExpressionRecord {
  if (record.source === "fixed" || !isRecord(labels)) return record;
  const { veto } = record;
  const floors = { ...FLOORS, ...givenFloors };
  const spoken = Math.max(0, Math.floor(options.spoken || 0));

  let { tone, energy } = record;
  if (spoken === 0) {
    const celebrates = record.sentences.some((it) => it.strong && it.gesture === "celebrate");
    const refused = [...(veto ? VETO_TONES : []), ...(celebrates ? NEGATIVE_TONES : [])];
    const tones = TONES.filter((it) => !refused.includes(it));
    const energies = ENERGIES.filter((it) => !veto || it !== "lively");
    tone = readAnswer(labels["tone"], tones, floors.tone) ?? tone;
    energy = readAnswer(labels["energy"], energies, floors.energy) ?? energy;
  }

  const targets = ixoGestureTargets(record.sentences.length);
  const { gestures: list } = labels;
  const answerFor = (index: number): unknown => {
    const asked = targets.indexOf(index);
    if (asked < 0) return null;
    return Array.isArray(list) ? list[asked] : labels[`g${asked}`];
  };
  const sentences = record.sentences.map((sentence, index) => {
    if (index < spoken || sentence.strong) return sentence;
    const allowed = GESTURES.filter(
      (it) => !(veto && VETO_GESTURES.includes(it)) && (it !== "greet" || index === 0),
    );
    let gesture = readAnswer(answerFor(index), allowed, floors.gesture) ?? sentence.gesture;
    if (NEGATIVE_TONES.includes(tone) && VETO_GESTURES.includes(gesture)) gesture = "beat";
    return gesture === sentence.gesture ? sentence : { ...sentence, gesture };
  });

  const isSame =
    tone === record.tone &&
    energy === record.energy &&
    sentences.every((sentence, index) => sentence === record.sentences[index]);
  return isSame ? record : { ...record, source: "ixo", tone, energy, sentences };
}

/** Reads `{value, confidence}`, or the router client's raw choice. */
function readAnswer<T extends string>(
  answer: unknown,
  allowed: readonly T[],
  floor: number,
): T | null {
  if (!isRecord(answer)) return null;
  const { value, type, choice, confidence } = answer;
  const named = typeof value === "string" ? value : type === "choice" && choice;
  const sureness = typeof confidence === "number" && Number.isFinite(confidence) ? confidence : 0;
  return sureness >= floor ? (allowed.find((it) => it === named) ?? null) : null;
}
