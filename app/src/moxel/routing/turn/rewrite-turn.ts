/**
 * NAME     rewrite-turn: asks the model for a replacement of the selected text, then has it typed or says it
 * PURPOSE  "Make this shorter" changes the text where it stands.
 * SCOPE    createRewrite: the candidate test for the selection step, and the routing step
 * NOTES    Words that ask for a rewrite are committed quietly. Any other request over an editable selection gets a
 *          side turn first, in which the model may say that it is about something else.
 */
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { payloadProblem } from "#main/agents/cua/plans/payload-checks.ts";
import type { OpenPermit } from "#main/agents/gates/open-target/index.ts";
import {
  asksForRewrite,
  namesText,
  NOT_TYPED_REASONS,
  partialKind,
  REWRITE_KINDS,
  rewriteBySelection,
  rewritePlan,
  rewriteReply,
  type RewriteTurnFacts,
} from "#main/moxel/gates/rewrite/index.ts";
import type { TurnAnswerer } from "#main/moxel/talk/answer-turn.ts";
import { lineFor } from "#main/moxel/talk/spoken-lines/index.ts";
import type { SideTurnResult, TalkEngine } from "#main/moxel/talk/talk-mode/types.ts";
import { deferred, withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { sha256 } from "#main/shared/values.ts";
import { doOrAskEligible } from "../do-or-ask.ts";
import {
  actsAlone,
  directiveKey,
  goesSomewhere,
  taskWordsFor,
  VIDEO_INTENT,
} from "../talk-intent/index.ts";
import { TASK_LINES } from "../tasks/lines.ts";
import type { CopyOffers } from "./copy-offer.ts";
import type { RewriteDeliveries } from "./rewrite-delivery.ts";
import type { Handled, RoutedTurn, Step } from "./routed-turn.ts";
import type { RewriteCandidate, SourcesDeps, SourcesTurn } from "./turn-selection.ts";

const log = createLog("rewrite");

export const KIND_WAIT_MS = 6000;
const REPLY_WAIT_MS = 20_000;
const REWRITE = { intent: "rewrite", directive: directiveKey("rewrite") } as const;

export interface RewriteDeps extends Pick<TurnAnswerer, "answerTurn"> {
  clock: Pick<Clock, "after">;
  sideTurn: TalkEngine["sideTurn"];
  /** The hold began over a lesson that was still running, or during a run. */
  heldOverWork: () => boolean;
  openPermit: (words: string, front: string) => OpenPermit | null;
  isVideoTurn: (words: string, front: { app: string }) => boolean;
  /** Returns null if the text does not tell. */
  languageOf: (text: string) => string | null;
  sayTurnLine: (line: string, lang: string) => void;
  /** Shows the answer beside its question, where it can be copied. The turn must still be open. */
  showAnswer: (text: string) => void;
  /** Shows a refusal with its action, and any other failure as `fallback`. */
  tellFailure: (error: unknown, fallback: string) => void;
  /** While Moxel may not act, tells the user so and returns true. */
  tellActingOff: () => boolean;
  deliveries: Pick<RewriteDeliveries, "begin">;
  copies: Pick<CopyOffers, "begin" | "offer">;
  sendVoiceTask: (message: VoiceTaskMessage) => void;
}

export function createRewrite(
  deps: RewriteDeps,
): Pick<SourcesDeps, "isRewriteCandidate"> & { step: Step } {
  return {
    isRewriteCandidate(sel, turn) {
      const { words, intent } = turn;
      if (intent.reason === "taken-back") return false;
      if (asksForRewrite(words)) {
        return intent.intent !== VIDEO_INTENT && (namesText(words) || !deps.heldOverWork());
      }
      const facts = attempt(() => rewriteTurnFacts(turn, deps));
      return !!facts && rewriteBySelection({ ...facts, sel, intent });
    },
    step(turn) {
      const { candidate, question } = turn;
      if (!candidate) return null;
      return (asksForRewrite(question.words) ? askedRewrite : rewriteBySelectionTurn)(
        turn,
        candidate,
        deps,
      );
    },
  };
}

function rewriteTurnFacts(turn: SourcesTurn, deps: RewriteDeps): RewriteTurnFacts | null {
  if (deps.heldOverWork()) return null;
  const { words, intent, app } = turn;
  return {
    words,
    checkEligible: doOrAskEligible(intent, { transcript: words, app }),
    namesApp: deps.openPermit(words, app)?.any !== true,
    goesSomewhere: goesSomewhere(words),
    actsAlone: actsAlone(words),
    purchase: !!taskWordsFor(words),
    video: deps.isVideoTurn(words, { app }),
  };
}

async function askedRewrite(
  turn: RoutedTurn,
  candidate: RewriteCandidate,
  deps: RewriteDeps,
): Promise<Handled> {
  let result;
  try {
    turn.question.given = candidate.source;
    result = await deps.answerTurn(turn.question, { ...REWRITE, quiet: true });
  } catch (error) {
    deps.tellFailure(error, TASK_LINES.noRewrite);
    return ended("error");
  }
  return result && !turn.isStale()
    ? rewriteSelectionDone(result.raw, turn, candidate, deps)
    : ended("superseded");
}

async function rewriteBySelectionTurn(
  turn: RoutedTurn,
  candidate: RewriteCandidate,
  deps: RewriteDeps,
): Promise<Handled | null> {
  const isOver = () => turn.isStale() || turn.question.signal.aborted;
  let outcome;
  try {
    outcome = await askSideTurn(turn, candidate, deps);
  } catch (error) {
    if (isOver()) return ended("superseded");
    deps.tellFailure(error, TASK_LINES.noRewrite);
    return ended("error");
  }
  if (isOver()) return ended("superseded");
  const why = typeof outcome === "string" ? outcome : whyUnusable(outcome);
  if (why === "other") {
    log.debug("the request is not about the selection");
    return null;
  }
  if (typeof outcome !== "string" && !why)
    return rewriteSelectionDone(outcome.raw, turn, candidate, deps);
  deps.sayTurnLine(TASK_LINES.noRewrite, "en");
  return ended(why ?? "error");
}

/** Gives the call up as soon as its kind shows that the rest is of no use. Rejects if the call fails. */
async function askSideTurn(
  { question }: RoutedTurn,
  { source }: RewriteCandidate,
  deps: RewriteDeps,
): Promise<SideTurnResult | "other" | "not-the-shape" | "bound" | "error"> {
  const call = new AbortController();
  const kind = deferred<{ kind: string }>();
  let start: string | null = "";
  const whole = deps
    .sideTurn(question, {
      ...REWRITE,
      source,
      rewriteOther: true,
      signal: AbortSignal.any([question.signal, call.signal]),
      onToken(chunk) {
        const learned = start === null ? null : partialKind((start += chunk));
        if (learned === null) return;
        start = null;
        kind.resolve({ kind: learned });
      },
    })
    .then((reply) => (reply.raw.trim() ? reply : ("error" as const)));
  whole.catch(() => {}); // nobody waits for it once the call has been given up
  try {
    const first = await withTimeout(deps.clock, KIND_WAIT_MS, Promise.race([kind.promise, whole]));
    if (!first || first === "error") return first ?? "bound";
    if ("raw" in first) return first;
    if (!REWRITE_KINDS.has(first.kind)) return first.kind === "other" ? "other" : "not-the-shape";
    return (await withTimeout(deps.clock, REPLY_WAIT_MS, whole)) ?? "bound";
  } finally {
    call.abort();
  }
}

function whyUnusable({ raw, other }: SideTurnResult): string | null {
  const read = rewriteReply(raw, { other });
  if ("kind" in read) return read.kind === "other" ? "other" : null;
  return "plain" in read ? "plain-words" : "not-the-shape";
}

function rewriteSelectionDone(
  reply: string,
  turn: RoutedTurn,
  { selection }: RewriteCandidate,
  deps: RewriteDeps,
): Handled {
  const { pid, field, role = "", app = "" } = selection;
  const { id: turnId, lineLanguage, words } = turn.question;
  const task = words.trim();
  const plan = rewritePlan({
    reply,
    ask: task,
    // Without its process, the selection could not be checked again before typing.
    selection: { ...selection, role: pid ? role : "" },
    problemOf: (text) => payloadProblem(text, { newlineOk: false }),
  });

  function readOut(text: string, tag: string | null, isUntyped: boolean): void {
    const lang = tag ?? deps.languageOf(text) ?? lineLanguage;
    const lead = isUntyped && lang === lineLanguage ? lineFor("rewriteNotTyped", lang) : null;
    deps.sayTurnLine(lead ? `${lead} ${text}` : text, lang);
  }

  if (plan.mode === "type" && pid) {
    const { text } = plan;
    if (deps.tellActingOff()) {
      deps.showAnswer(text);
      readOut(text, null, true);
      return ended("not-delivered");
    }
    const payload = {
      task,
      text,
      pid,
      role,
      app,
      field: field ?? null,
      hash: sha256(selection.text),
    };
    deps.copies.begin(payload);
    deps.deliveries.begin(payload, () => {
      deps.copies.offer(payload, "untyped");
      if (!turn.isStale()) readOut(text, null, true);
    });
    const lang = lineFor("taskStart", lineLanguage) ? lineLanguage : "en";
    deps.sayTurnLine(lineFor("taskStart", lang) ?? "", lang);
    deps.sendVoiceTask({ task, approved: true, typePayload: true, turnId });
    return ended("typing");
  }
  if (plan.mode === "say" && plan.text) {
    deps.showAnswer(plan.text);
    readOut(plan.text, plan.lang, NOT_TYPED_REASONS.has(plan.why));
  } else deps.sayTurnLine(TASK_LINES.noRewrite, "en");
  return ended(plan.mode === "say" ? plan.why : "not-the-shape");
}

const ended = (reason: string): Handled => ({ route: "rewrite", reason });
