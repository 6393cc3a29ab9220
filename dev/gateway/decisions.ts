/**
 * NAME     decisions: answers multiple-choice questions about a short state, without a model
 * PURPOSE  Callers get real choices with honest confidences: high when an option shares words with the state,
 *          else near zero.
 * SCOPE    checkDecision, for whoever answers; decide, the script. responders/routing.ts judges the lane of a spoken turn.
 */
import {
  DECISION_MAX_CHOICES,
  DECISION_MAX_QUESTIONS,
  DECISION_MAX_SCORE_LEVELS,
  DECISION_MAX_STATE_BYTES,
  DECISION_MIN_CHOICES,
  type DecisionAnswer,
  type DecisionReply,
} from "#main/services/gateway/wire.ts";
import { isRecord } from "#main/shared/values.ts";
import { Fields } from "./exchange.ts";
import { Refused } from "./refusals.ts";
import { talkLane } from "./responders/routing.ts";

export function checkDecision(body: Fields): void {
  body.uuid("request_id");
  const stateBytes = Buffer.byteLength(JSON.stringify(body.get("state") ?? ""));
  const questions = Object.values(body.record("questions"));
  const isFair =
    stateBytes <= DECISION_MAX_STATE_BYTES &&
    questions.length > 0 &&
    questions.length <= DECISION_MAX_QUESTIONS &&
    questions.every((it) => isFairQuestion(new Fields(it)));
  if (!isFair) throw new Refused("invalid_request");
}

function isFairQuestion(question: Fields): boolean {
  switch (question.oneOf("type", ["choice", "score", "noul"])) {
    case "noul":
      return true;
    case "score": {
      const { length } = question.list("criteria");
      return length >= 2 && length <= DECISION_MAX_SCORE_LEVELS;
    }
    case "choice": {
      const { length } = Object.keys(question.record("criteria"));
      return length >= DECISION_MIN_CHOICES && length <= DECISION_MAX_CHOICES;
    }
  }
}

export function decide(body: Fields): DecisionReply {
  const state = JSON.stringify(body.get("state") ?? "");
  const questions = Object.entries(body.record("questions"));
  const said = wordsOf(state);
  const { utterance, lookingFor, elements } = isRecord(body.get("state"))
    ? body.record("state")
    : {};
  function answerTo(key: string, question: Fields): DecisionAnswer {
    if (key === "lane" && typeof utterance === "string")
      return { type: "choice", ...talkLane(utterance, Object.keys(question.record("criteria"))) };
    if (key === "present" && Array.isArray(elements)) {
      const isListed = elements.some((it) => isRecord(it) && it["label"] === lookingFor);
      return { type: "noul", probability: isListed ? 0.9 : 0.1 };
    }
    return answer(question, said);
  }
  return {
    model: "managed",
    answers: Object.fromEntries(questions.map(([key, it]) => [key, answerTo(key, new Fields(it))])),
    usage: { input_tokens: Math.ceil(state.length / 4), output_tokens: questions.length },
  };
}

function answer(question: Fields, said: ReadonlySet<string>): DecisionAnswer {
  const type = question.oneOf("type", ["choice", "score", "noul"]);
  if (type === "noul") return { type, probability: 0.5 };
  if (type === "score") {
    const levels = question.list("criteria").map(String);
    const { index, confidence } = closest(levels, said);
    return { type, level: index, confidence };
  }
  const choices = Object.entries(question.record("criteria"));
  const { index, confidence } = closest(
    choices.map(([key, when]) => `${key}. ${String(when)}`),
    said,
  );
  return { type, choice: choices[index]?.[0] ?? "", confidence };
}

/** Returns the option that shares most words with the state, and its lead over the next. */
function closest(
  options: string[],
  said: ReadonlySet<string>,
): { index: number; confidence: number } {
  const scores = options.map((option) => {
    const words = [...wordsOf(option)];
    return words.filter((it) => said.has(it)).length / Math.max(1, words.length);
  });
  const best = Math.max(...scores);
  const all = scores.reduce((sum, it) => sum + it, 0);
  return { index: scores.indexOf(best), confidence: all ? best / all : 1 / options.length };
}

/** They stand in most requests and options, and say nothing about either. */
const COMMON = new Set(
  "all and any ask but can edit for from has have its make none not out please request that the their them they this video want wants with you your".split(
    " ",
  ),
);

/** "No captions", "take out the music", "they do not want chapters" */
const REFUSED =
  /\b(?:no|not|without|don['’]t|remove|(?:leave|take) out)\b((?:(?!\b(?:and|but|with)\b)[^.,;:!?"])*)/giu;

/** What is refused is another word than what is asked for. */
function wordsOf(text: string): Set<string> {
  const refused = [...text.matchAll(REFUSED)].flatMap(([, words = ""]) => plainWords(words));
  return new Set([
    ...plainWords(text.replace(REFUSED, " ")),
    ...refused.map((word) => `no ${word}`),
  ]);
}

const plainWords = (text: string): string[] =>
  (text.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []).filter((word) => !COMMON.has(word));
