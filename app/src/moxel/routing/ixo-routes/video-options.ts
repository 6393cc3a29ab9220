/**
 * NAME     video-options: reads a video job's options from the user's words
 * PURPOSE  The router model understands phrasings that the editing lane's word hints miss.
 * SCOPE    decideVideoOptions and storyQuestion, for the editing lane
 */
import {
  choice,
  MAX_QUESTIONS,
  pickConfident,
  sanitizeDecisionText,
} from "#main/providers/ixo/index.ts";
import { lowerCased } from "../talk-intent/normalize.ts";
import { holds, opens, singleSpaced } from "#main/shared/patterns.ts";
import { askWithin, type DecisionOptions } from "./ask.ts";
import {
  VIDEO_OPTION_INSTRUCTIONS,
  VIDEO_OPTION_KEYS,
  VIDEO_UNSAID,
  videoQuestion,
} from "./questions.ts";

const IXO_VIDEO_TIMEOUT_MS = 2500;
const IXO_VIDEO_FLOOR = 0.75;

export interface VideoOptionPicks {
  /** One entry for each option key; null when it is unsaid or unsure, or its call failed. */
  picks: Record<string, string | null>;
  latencyMs: number;
}

/** `studio`: the Edit Studio is on, so moving caption looks can be offered. */
export async function decideVideoOptions(
  transcript: string,
  options: DecisionOptions & { studio?: boolean },
): Promise<VideoOptionPicks | null> {
  const request = sanitizeDecisionText(transcript);
  if (!request || !options.router.isEnabled()) return null;
  const startedAt = options.clock.monotonic();
  const asked = VIDEO_OPTION_KEYS.map((key) => ({
    key,
    ...videoQuestion(key, options.studio === true),
  }));

  const calls = [];
  for (let from = 0; from < asked.length; from += MAX_QUESTIONS) {
    const questions = Object.fromEntries(
      asked
        .slice(from, from + MAX_QUESTIONS)
        .map(({ key, ask, criteria }) => [key, choice(VIDEO_OPTION_INSTRUCTIONS + ask, criteria)]),
    );
    calls.push(askWithin({ state: { request }, questions }, IXO_VIDEO_TIMEOUT_MS, options));
  }
  const replies = await Promise.all(calls);
  if (!replies.some(Boolean)) return null;

  const picks = asked.map(({ key, criteria }, index) => {
    const picked = pickConfident(replies[Math.floor(index / MAX_QUESTIONS)], key, IXO_VIDEO_FLOOR);
    const isOption = picked !== null && picked !== VIDEO_UNSAID && Object.hasOwn(criteria, picked);
    return [key, isOption ? picked : null] as const;
  });
  const latencyMs = Math.round(options.clock.monotonic() - startedAt);
  return { picks: Object.fromEntries(picks), latencyMs };
}

const ASKS_RE = opens`how|what|why|when|where|which|is|are|does|do|can|could|explain|tell me`;
const STORY_QUESTIONS = [
  ["cost", holds`costs?|price|credits?|expensive|how much (?:is|does|will|would)`],
  ["storyboard", holds`story ?boards?`],
  ["revision", holds`revis(?:e|ed|ions?)|(?:change|redo|re-?edit) (?:it|the (?:story|film))`],
] as const;

/** Which question about story mode the words ask. An order asks none. */
export function storyQuestion(transcript: string): (typeof STORY_QUESTIONS)[number][0] | null {
  const text = singleSpaced(lowerCased(transcript));
  if (!text.endsWith("?") && !ASKS_RE.test(text)) return null;
  return STORY_QUESTIONS.find(([, pattern]) => pattern.test(text))?.[0] ?? null;
}
