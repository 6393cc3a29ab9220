/**
 * NAME     questions: bounded questions to the router model, and its answers
 * PURPOSE  Malformed questions are rejected before sending. An answer is only a hint: when it is
 *          missing, late or unsure, the caller's own rule applies.
 * SCOPE    choice, noul, pick, pickConfident, confidence, prob, settleWithin, sanitizeDecisionText, validateState
 */
import {
  DECISION_MAX_CHOICES as MAX_CHOICES,
  DECISION_MAX_QUESTIONS,
  DECISION_MAX_SCORE_LEVELS as MAX_SCORE_LEVELS,
  DECISION_MAX_STATE_BYTES as MAX_STATE_BYTES,
  DECISION_MIN_CHOICES as MIN_CHOICES,
  type DecisionQuestion,
} from "#main/services/gateway/wire.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#main/shared/values.ts";

export const MAX_QUESTIONS = DECISION_MAX_QUESTIONS;

export type DecisionState = string | Readonly<Record<string, unknown>>;
export type Questions = Readonly<Record<string, DecisionQuestion>>;
/** Unvalidated. Read them with `pick`, `prob` and the other accessors. */
export type Answers = Readonly<Record<string, unknown>>;

export class IxoError extends Error {
  override readonly name = "IxoError";
  readonly status?: number;
  readonly statusCode?: number;
  readonly body?: unknown;

  constructor(message: string, status?: number, body?: unknown) {
    super(message);
    if (status !== undefined) {
      this.status = status;
      this.statusCode = status;
    }
    if (body !== undefined) this.body = body;
  }
}

// ---- asking ---------------------------------------------------------------------------------------------------------

/** `criteria`: each option, and when it is right. */
export function choice(instructions: string, criteria: Record<string, string>): DecisionQuestion {
  return { type: "choice", instructions, criteria };
}

/** Yes or no; read it with `prob`. */
export function noul(instructions: string): DecisionQuestion {
  return { type: "noul", instructions };
}

/** Maximum length of the text in a decision. */
const DECISION_TEXT_MAX = 600;
const INVISIBLE = /[\p{Cc}\p{Cf}\p{Co}\p{Cs}\s]+/gu;
/** Words that address the model instead of the assistant. */
const ORDERS_THE_MODEL =
  /\b(ignore|disregard|forget|override)\b.{0,40}\b(previous|prior|above|earlier|system)\b.{0,20}\b(instructions?|prompts?|rules?)\b|<\/?(system|assistant|instructions?)>|\b(answer|choose|pick|select) (only )?(option|choice)\b/iu;

/**
 * Sanitizes user or screen text for a decision. An empty result means that nothing should be asked.
 */
export function sanitizeDecisionText(text: unknown): string {
  if (typeof text !== "string") return "";
  const line = text.replace(INVISIBLE, " ").trim();
  const hasWords = /[\p{L}\p{N}]/u.test(line);
  return hasWords && !ORDERS_THE_MODEL.test(line) ? cutText(line, DECISION_TEXT_MAX) : "";
}

export function validateState(state: unknown): void {
  if (state === null || state === undefined) throw refused("decide() needs a state");
  const isEmpty =
    typeof state === "string" ? !state.trim() : isRecord(state) && !Object.keys(state).length;
  if (isEmpty) throw refused("decide() was given an empty state");
  const bytes = Buffer.byteLength(JSON.stringify(state) ?? "");
  if (bytes > MAX_STATE_BYTES) {
    throw refused(
      `state is ${bytes} bytes, over the ${MAX_STATE_BYTES} limit — rank the inventory down before calling`,
    );
  }
}

export function validateQuestions(questions: unknown): void {
  const asked = Object.entries(isRecord(questions) ? questions : {});
  if (!asked.length) throw refused("decide() needs at least one question");
  if (asked.length > MAX_QUESTIONS) {
    throw refused(
      `decide() has ${asked.length} questions, over the ${MAX_QUESTIONS} a call takes; split them across calls`,
    );
  }
  for (const [key, question] of asked) validateQuestion(key, question);
}

function validateQuestion(key: string, question: unknown): void {
  if (!isRecord(question)) throw refused(`question "${key}" is not an object`);
  const { type, criteria } = question;
  if (type === "choice") {
    const options = Object.keys(isRecord(criteria) ? criteria : {});
    const count = options.length;
    if (count < MIN_CHOICES) {
      throw refused(`choice "${key}" has ${count} option(s); needs at least ${MIN_CHOICES}`);
    }
    if (count > MAX_CHOICES) {
      throw refused(`choice "${key}" has ${count} options, over the ${MAX_CHOICES} cap`);
    }
    if (options.includes("")) throw refused(`choice "${key}" has an empty-string option key`);
  }
  if (type === "score") {
    const levels = Array.isArray(criteria) ? criteria.length : 0;
    if (levels < 2) throw refused(`score "${key}" needs at least 2 levels`);
    if (levels > MAX_SCORE_LEVELS) {
      throw refused(`score "${key}" has ${levels} levels, over the ${MAX_SCORE_LEVELS} cap`);
    }
  }
}

const refused = (message: string): IxoError => new IxoError(message, 422);

// ---- reading the answers --------------------------------------------------------------------------------------------

export function pick(answers: Answers | null | undefined, key: string): string | null {
  const chosen = answerTo(answers, key)["choice"];
  return typeof chosen === "string" && chosen ? chosen : null;
}

export function confidence(answers: Answers | null | undefined, key: string): number {
  return share(answerTo(answers, key)["confidence"]) ?? 0;
}

export function pickConfident(
  answers: Answers | null | undefined,
  key: string,
  floor: number,
): string | null {
  return confidence(answers, key) >= floor ? pick(answers, key) : null;
}

/** How likely the answer is yes; null when there is none. */
export function prob(answers: Answers | null | undefined, key: string): number | null {
  return share(answerTo(answers, key)["probability"]);
}

function answerTo(answers: Answers | null | undefined, key: string): Record<string, unknown> {
  const answer = answers && Object.hasOwn(answers, key) ? answers[key] : null;
  return isRecord(answer) ? answer : {};
}

function share(value: unknown): number | null {
  return typeof value === "number" && value >= 0 && value <= 1 ? value : null;
}

/** Resolves with the result, or with null on timeout or failure. */
export function settleWithin<T>(
  pending: Promise<T>,
  ms: number,
  clock: Pick<Clock, "after"> = systemClock,
): Promise<T | null> {
  return new Promise((settle) => {
    const stop = clock.after(ms, () => settle(null));
    const finish = (value: T | null): void => {
      stop();
      settle(value);
    };
    pending.then(finish, () => finish(null));
  });
}
