/**
 * NAME     model-checks: lets the router model and the do-or-ask check correct the lane
 * PURPOSE  Both run side by side, each within its own time limit, while the acknowledgement plays.
 * SCOPE    modelChecksStep
 */
import type { ProviderHandle } from "#main/providers/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { decideDoOrAsk, doOrAskEligible, doOrAskIntent, doOrAskRecord } from "../do-or-ask.ts";
import type { Neighbours } from "../neighbours.ts";
import { applyIxoIntent, formatTalkRoute } from "../ixo-routes/index.ts";
import { type TalkReason, VIDEO_INTENT } from "../talk-intent/index.ts";
import type { WordRules } from "./classify.ts";
import type { RoutedTurn, Step } from "../turn/routed-turn.ts";

/** The source has decided the lane. */
const SOURCE_REASONS: ReadonlySet<TalkReason> = new Set(["selection", "folder"]);

interface Deps {
  rules: Pick<WordRules, "lastExchange">;
  clock: Clock;
  neighbours: Pick<Neighbours, "notetaker">;
  createProvider: () => Pick<ProviderHandle, "ready" | "stream">;
  acknowledge: (turn: RoutedTurn) => void;
  log: (line: string) => void;
}

export function modelChecksStep(deps: Deps): Step {
  const { clock, log } = deps;
  return async (turn) => {
    const { verdict: byRules, question } = turn;
    if (turn.makeFrom || SOURCE_REASONS.has(byRules.reason)) return null;
    const { notetaker } = deps.neighbours;
    const checking = askDoOrAsk(turn, deps);
    deps.acknowledge(turn);

    const waitedFrom = clock.monotonic();
    const decision = (await turn.routerDecision) ?? null;
    const waitedMs = clock.monotonic() - waitedFrom;
    if (decision?.notes && notetaker && !turn.isStale() && !question.signal.aborted) {
      notetaker.notesByVoice(decision.notes);
      return { route: "notes", reason: decision.notes };
    }
    turn.verdict = applyIxoIntent(byRules, decision, question.words);

    const outcome = await checking;
    if (outcome) {
      log(`${doOrAskRecord(outcome)} reason=${byRules.reason} typed=false`);
      turn.check = { outcome, reason: byRules.reason };
      // The router model cannot answer "task", so a DO outranks it. A video edit is a kind of DO.
      if (outcome.verdict === "do" && turn.verdict.intent !== VIDEO_INTENT) {
        turn.verdict = doOrAskIntent(byRules, outcome.verdict, question.words);
      }
    }
    log(formatTalkRoute(turn.verdict, decision, { waitedMs }));
    return null;
  };
}

function askDoOrAsk(turn: RoutedTurn, { createProvider, clock, rules }: Deps) {
  const { words, signal, id: turnId } = turn.question;
  if (!doOrAskEligible(turn.verdict, { ...turn, transcript: words })) return null;
  const provider = createProvider();
  // During steps, "go back" in any other words may be about them.
  const history = (turn.verdict.followUp || turn.walk) && rules.lastExchange();
  return provider.ready
    ? decideDoOrAsk(words, { provider, signal, turnId, clock, ...(history && { history }) })
    : null;
}
