/**
 * NAME     classify-ask: whether a typed question is simple or hard
 * PURPOSE  A greeting need not wait for the deep model. When in doubt, the question counts as hard.
 * SCOPE    classifyAsk by rules; classifyAskIxo by the router model
 */
import { choice, pickConfident, sanitizeDecisionText, settleWithin } from "../ixo/questions.ts";
import type { RouterModel } from "../ixo/index.ts";

const SHORT = 30;
const SHORT_ENOUGH_FOR_A_FACT = 200;
const QUICK_START = /^(hi|hello|hey|what|when|where|thanks|thx|ok|yes|no)\b/i;
const ASKS_A_FACT = /\b(what is|who is|when did|define)\b/i;

const IXO_ASK_TIMEOUT_MS = 350;
const IXO_ASK_FLOOR = 0.7;
const TIER = choice(
  "A desktop assistant must pick how hard to think about this question. Judge the REASONING the answer needs, not the question's length.",
  {
    fast: "a greeting, an acknowledgement, a single-fact lookup, or a definition — one correct short answer exists and no working-out is needed",
    smart:
      "anything needing multi-step reasoning, derivation, comparison, planning, code, mathematics, or judgement between trade-offs",
  },
);

export type AskTier = "fast" | "smart";

export function classifyAsk(prompt: unknown): AskTier {
  const words = typeof prompt === "string" ? prompt.trim() : "";
  if (!words) return "smart";
  const isQuick =
    words.length < SHORT ||
    QUICK_START.test(words) ||
    (words.length < SHORT_ENOUGH_FOR_A_FACT && ASKS_A_FACT.test(words));
  return isQuick ? "fast" : "smart";
}

/** Null without a confident answer: the caller keeps its own model. */
export async function classifyAskIxo(
  prompt: unknown,
  router: Pick<RouterModel, "isEnabled" | "decideSafe">,
  { signal, turnId }: { signal?: AbortSignal; turnId?: string } = {},
): Promise<AskTier | null> {
  if (!router.isEnabled() || typeof prompt !== "string") return null;
  const question = sanitizeDecisionText(prompt);
  if (!question) return null;
  const decided = await settleWithin(
    router.decideSafe({
      state: { question },
      questions: { tier: TIER },
      timeoutMs: IXO_ASK_TIMEOUT_MS,
      maxAttempts: 1,
      signal,
      turnId,
    }),
    IXO_ASK_TIMEOUT_MS,
  );
  const tier = pickConfident(decided?.answers, "tier", IXO_ASK_FLOOR);
  return tier === "fast" || tier === "smart" ? tier : null;
}
