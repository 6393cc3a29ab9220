/**
 * NAME     turn-offers: offers a turn's words to whatever is waiting for them
 * PURPOSE  A "yes" answers the question that the user heard, and only that one, before it is read as small talk.
 * SCOPE    createTurnOffers: the first steps of the routing list. Each passes while its feature is absent.
 */
import type { PlanAnswer } from "#main/agents/cua/plan-approval/index.ts";
import { LEADS_RE, saysChange } from "#main/moxel/gates/after-stop/answer-words.ts";
import { isBrakeDuringRun, isStopDuringRun } from "#main/moxel/gates/after-stop/index.ts";
import { ANSWER_MAX_LENGTH } from "#main/moxel/gates/after-stop/stop-words.ts";
import { past } from "#main/shared/patterns.ts";
import { foldWords } from "#main/shared/said-words/plain-turn.ts";
import type { AgentCards, ConsentAnswer, Neighbours } from "../neighbours.ts";
import { saysSecret } from "../said-secret.ts";
import { classifyTalkIntent } from "../talk-intent/index.ts";
import { endsWithQuestionMark } from "../talk-intent/normalize.ts";
import { claimedTaskWords } from "../tasks/spoken-task-steps.ts";
import type { Handled, RoutedTurn } from "./routed-turn.ts";

/** An answer of the plans that start by themselves, after a countdown. */
const RUN_NOW: PlanAnswer = "agent-now";
/** "Cancel it" may mean only what the card asks about. */
const CANCELS_STEP_RE = /\bcancel(?! the (?:task|run|job)\b)|कैंसल/i;
/** "How about the Taxes folder?" */
const SUGGESTS_RE = /^\W*(?:how|what) about\b/i;
/** "No, the second one" says more than a no. */
const NO_BUT_RE = /^\W*(?:no|nope|nah)[,.] +(?=\w)/i;

export interface TurnOffersDeps {
  neighbours: Neighbours;
  /** Stops the live tasks. */
  stopRuns: () => void;
  /**
   * For words that declined a running task's question, such as "No, make it friendlier first". If they say what to change,
   * stops the task and resolves true once the change can be made.
   */
  changeRun: (words: string, app: string) => Promise<boolean>;
}

/** What was said, or typed: from its first letter to Return. */
export interface Said extends Pick<RoutedTurn, "heldSince" | "releasedAt" | "app"> {
  readonly question: Pick<RoutedTurn["question"], "words">;
  readonly isTyped?: boolean;
}

export interface TurnOffers {
  readonly recordingConsent: (turn: Said) => Handled | null;
  readonly cardAnswer: (turn: Said) => Handled | null | Promise<Handled | null>;
}

export function createTurnOffers(deps: TurnOffersDeps): TurnOffers {
  const { neighbours } = deps;
  return {
    recordingConsent({ question: { words }, heldSince, releasedAt: endedAt, isTyped = false }) {
      const { notetaker, video, agentCards } = neighbours;
      if (!notetaker) return null;
      // A yes to a task's card or an edit's question must not start notes, which may be offered at the same time.
      const isAsked = agentCards?.pending() || video.isAsking(heldSince);
      if (isAsked && !notetaker.isRecording()) return null;
      const isAnswer = notetaker.noticeAnswerBySpeech(words, { heldSince, endedAt, isTyped });
      if (isAnswer && isStopDuringRun(words)) deps.stopRuns();
      return isAnswer ? { route: "notes", reason: "consent" } : null;
    },

    cardAnswer: (turn) => answerCard(turn, deps),
  };
}

/** Words that ask for a change decline the card, and go on as a change to its task or as a new request. */
function answerCard(
  turn: Said,
  { neighbours, stopRuns, changeRun }: TurnOffersDeps,
): Handled | null | Promise<Handled | null> {
  const { agentCards } = neighbours;
  const prompt = agentCards?.pending();
  if (!agentCards || !prompt) return null;
  const { question, heldSince, releasedAt: endedAt } = turn;
  const { words } = question;
  const { armedAt } = prompt;
  const isInTime = agentCards.spokenAnswerCounts({ armedAt, heldSince, endedAt, answer: "deny" });
  if (isInTime && isAnswerInWords(words, agentCards) && agentCards.answerInWords(words))
    return { route: "consent", reason: "words" };
  const said = readCardAnswer(turn, neighbours);
  if (!said) return null;
  const answer = said === "amend" ? "deny" : said;
  agentCards.answer(prompt, answer);
  // After a "no", a task goes on without the step that it asked about.
  const isStop = isStopDuringRun(words) && !CANCELS_STEP_RE.test(words);
  const handled = said === "amend" ? null : { route: "consent", reason: answer };
  if (said === "deny" && isStop) stopRuns();
  else if (said !== "approve")
    return changeRun(words, turn.app).then((isChanged) => (isChanged ? null : handled));
  return handled;
}

/** What the words answer to the agent's card, if one is open. They say no more than that: "the second one" is not read. */
export function readCardAnswer(
  { question: { words }, heldSince, releasedAt: endedAt }: Said,
  { agentCards }: Pick<Neighbours, "agentCards">,
): ConsentAnswer | "amend" | null {
  const prompt = agentCards?.pending();
  if (!agentCards || !prompt) return null;
  // A plan would start while the user thinks about it. Any other card can wait.
  const holdsBack = prompt.actionIds.includes(RUN_NOW) && isBrakeDuringRun(words);
  const said =
    agentCards.matchConsentPhrase(words) ??
    agentCards.matchCardAnswer(words, prompt) ??
    (holdsBack ? "deny" : null) ??
    (asksChange(words, prompt.verb) ? "amend" : null);
  const answer = said === "amend" ? "deny" : said;
  const { armedAt } = prompt;
  const counts = answer && agentCards.spokenAnswerCounts({ armedAt, heldSince, endedAt, answer });
  return counts ? said : null;
}

/** "Yes, send it to Ada Smith" may only say more than the card, which stays. */
function asksChange(words: string, verb = ""): boolean {
  const text = foldWords(words);
  const agrees =
    /^(?:yes|yeah|yep|ok|okay|sure) /.test(text) || (verb && text.startsWith(`${verb} `));
  return (
    !agrees &&
    text.length <= ANSWER_MAX_LENGTH &&
    !endsWithQuestionMark(words) &&
    saysChange(past(LEADS_RE, text))
  );
}

/** A stop, a plain no, a secret or a question of the user's own is no answer to "Which folder?". */
function isAnswerInWords(words: string, agentCards: AgentCards): boolean {
  const isMarked = endsWithQuestionMark(words) && !SUGGESTS_RE.test(words);
  // Without any punctuation, the words alone tell.
  const isPlain = /[\p{L}\p{N}]$/u.test(words) && classifyTalkIntent(words).reason === "question";
  const isQuestion = isPlain || (isMarked && claimedTaskWords(words) === "");
  const isHalt = isStopDuringRun(words) || isBrakeDuringRun(words.replace(NO_BUT_RE, ""));
  return (
    !isQuestion && !isHalt && !saysSecret(words) && agentCards.matchConsentPhrase(words) !== "deny"
  );
}
