/**
 * NAME     talk-lane: the router model's opinion on the lane of a spoken turn
 * PURPOSE  Corrects a turn that the word rules misplaced, at a cost of at most 350 ms.
 * SCOPE    ixoIntentEligible, decideTalkIntent, applyIxoIntent, formatTalkRoute
 */
import { sanitizeAxLabel } from "#main/moxel/grounding/ax-ground/label-hygiene.ts";
import {
  choice,
  confidence,
  pick,
  pickConfident,
  sanitizeDecisionText,
} from "#main/providers/ixo/index.ts";
import {
  INTENTS,
  isHowTo,
  type TalkIntentVerdict,
  type TalkReason,
  VIDEO_INTENT,
} from "../talk-intent/index.ts";
import { asksRoutingLanes, askWithin, type DecisionOptions } from "./ask.ts";
import { NOTES_CRITERIA, TALK_LANE_CRITERIA, TALK_LANE_INSTRUCTIONS } from "./questions.ts";

export const IXO_INTENT_TIMEOUT_MS = 350;
const IXO_INTENT_FLOOR = 0.8;
export const IXO_INTENT_LANES = INTENTS.filter((lane) => lane !== "task");
const NEVER_ASKED: readonly TalkReason[] = [
  "empty",
  "wake-only",
  "selection",
  "negated-hi",
  "taken-back",
];
const NOTES_COMMANDS: ReadonlyMap<string | null, "start" | "stop"> = new Map([
  ["begin notes", "start"],
  ["end notes", "stop"],
]);

export interface TalkLaneDecision {
  /** Null when the pick is unsure or not one of the offered lanes. */
  readonly intent: (typeof IXO_INTENT_LANES)[number] | null;
  /** The pick at any confidence. */
  readonly raw: string | null;
  readonly confidence: number;
  readonly latencyMs: number;
  /** Set if the words order notes in another language than English. */
  readonly notes?: "start" | "stop" | undefined;
}

export function ixoIntentEligible(verdict: TalkIntentVerdict | null | undefined): boolean {
  return !!verdict && verdict.intent !== "task" && !NEVER_ASKED.includes(verdict.reason);
}

/**
 * Never rejects and never outlasts its budget, so it can be started early and awaited late. A packaged build leaves English
 * words to the rules.
 */
export async function decideTalkIntent(
  transcript: string,
  options: DecisionOptions & { app?: string | null | undefined; isEnglish?: boolean },
): Promise<TalkLaneDecision | null> {
  const { isEnglish = true, router } = options;
  const utterance = sanitizeDecisionText(transcript);
  const isAsked = isEnglish ? asksRoutingLanes(options) : router.isEnabled();
  if (!utterance || !isAsked) return null;
  const startedAt = options.clock.monotonic();
  const state = { utterance, frontmostApp: sanitizeAxLabel(options.app) || null };
  const criteria = { ...TALK_LANE_CRITERIA, ...(!isEnglish && NOTES_CRITERIA) };
  const questions = { lane: choice(TALK_LANE_INSTRUCTIONS, criteria) };
  const answers = await askWithin({ state, questions }, IXO_INTENT_TIMEOUT_MS, options);
  if (!answers) return null;
  const sure = pickConfident(answers, "lane", IXO_INTENT_FLOOR);
  return {
    intent: IXO_INTENT_LANES.find((lane) => lane === sure) ?? null,
    raw: pick(answers, "lane"),
    confidence: confidence(answers, "lane"),
    latencyMs: Math.round(options.clock.monotonic() - startedAt),
    notes: NOTES_COMMANDS.get(sure),
  };
}

/** Without the transcript the video lane is refused, because a how-to must never become a priced job. */
export function applyIxoIntent(
  verdict: TalkIntentVerdict,
  decision: TalkLaneDecision | null,
  transcript?: string,
): TalkIntentVerdict {
  if (!ixoIntentEligible(verdict) || !decision?.intent) return verdict;
  const { intent } = decision;
  if (intent === verdict.intent) return verdict;
  if (intent === VIDEO_INTENT && (!transcript || isHowTo(transcript))) return verdict;
  return { intent, confidence: decision.confidence, reason: "ixo", regexIntent: verdict.intent };
}

/** The development log line. `waitedMs`: how long the commit waited for the decision. */
export function formatTalkRoute(
  verdict: TalkIntentVerdict,
  decision: TalkLaneDecision | null,
  { waitedMs = 0 } = {},
): string {
  const { intent, reason, regexIntent = intent } = verdict;
  const via = reason === "ixo" ? "ixo" : "regex";
  const conf = (verdict.confidence || 0).toFixed(2);
  const waited = Math.max(0, Math.round(waitedMs));
  const ixo = decision
    ? `${decision.raw ?? "-"}@${decision.confidence.toFixed(2)} in ${decision.latencyMs}ms`
    : "no answer";
  return `[route] intent=${intent} via=${via} conf=${conf} waited=${waited}ms (regex=${regexIntent}; ixo=${ixo})`;
}
