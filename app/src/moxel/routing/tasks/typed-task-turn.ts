/**
 * NAME     typed-task-turn: takes a typed question that is a task, a stop or the answer to a stopped task
 * PURPOSE  The same words do the same thing, typed or spoken.
 * SCOPE    createTypedTasks, whose two functions are steps of the answer lane
 */
import { askNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { isStopDuringRun } from "#main/moxel/gates/after-stop/index.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { ProviderHandle } from "#main/providers/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { trailingTaskSpan, withoutTrailingTask } from "#page/lib/moxel/script/beats/reply-tags.ts";
import { decideDoOrAsk, doOrAskEligible, doOrAskIntent, doOrAskRecord } from "../do-or-ask.ts";
import type { Neighbours } from "../neighbours.ts";
import type { WordRules } from "../steps/classify.ts";
import { saysSecret } from "../said-secret.ts";
import { notesCommand, notesStopWhileRecording } from "../talk-intent/index.ts";
import type { TurnScene } from "../turn/routed-turn.ts";
import { TYPED_TASK_LINES } from "./lines.ts";
import type { OfferOptions, RunItOffers } from "./run-it-offer.ts";
import type { Stops } from "./stop-and-after.ts";
import { offLine, type SwitchOffCards } from "./switch-off-cards.ts";

const log = createLog("ask");

/** "Notes from today's meeting" asks for new ones when it is spoken, and looks for them when it is typed. */
const SEEKS_NOTES_RE =
  /^(?:(?:the|my|our) )?(?:(?:meeting|lecture|class|call) )?(?:notes|minutes) (?:of|from|for|on)\b/i;

export interface TypedTurn {
  question: Question;
  /** Set when the words make something from a folder. `intent` is the folder step's verdict. */
  makeFrom?: { folder: UnknownRecord; intent: unknown } | undefined;
  /** The app that the words were typed over, if the user has left it. */
  app?: string | null;
  /** Changes the selected text, if the words mean that. Resolves true if it has replied. */
  rewrite?: () => Promise<boolean>;
}

export interface TypedTasks {
  /** Resolves true if it has answered the turn. */
  readonly typedTaskTurn: (turn: TypedTurn) => Promise<boolean>;
  /**
   * Takes words that were typed as a stop, and resolves to the line to show, which may be empty. `isForAnswer`: they have
   * stopped an answer.
   */
  readonly typedStop: (words: string, how: { isForAnswer: boolean }) => Promise<string>;
  /** Returns the text that a reply with a task tag ends as. `typedWords` is empty if the user typed none. */
  readonly typedTaskVerdict: (
    reply: string,
    typedWords: string,
    turnId: string,
    app?: string | null,
  ) => string;
}

export interface TypedTaskDeps
  extends
    Pick<RunItOffers, "offerTask">,
    Pick<Stops, "stopRunsByVoice" | "stoppedToChange" | "afterStopAnswer">,
    Pick<SwitchOffCards, "tellTasksOff"> {
  clock: Clock;
  rules: WordRules;
  neighbours: Pick<Neighbours, "notetaker" | "video">;
  /** While other work runs, "wrap it up" may mean that work. */
  otherWorkUnderWay: () => boolean;
  peekScene: () => TurnScene | null;
  createProvider: () => Pick<ProviderHandle, "ready" | "stream">;
  /** Ends the typed turn with this line. */
  answer: (line: string, how: { card: boolean }) => void;
  clearInk: () => void;
  /** Returns words that the user can send again to the box that they were typed in. */
  giveBack: (words: string) => void;
}

export function createTypedTasks(deps: TypedTaskDeps): TypedTasks {
  /** A switch that is off has its own card, so its line gets no second one. */
  function offer(
    words: string,
    task: string,
    options: OfferOptions = {},
  ): { line: string; card: boolean } {
    const offered = deps.offerTask(task, options);
    if (["off", "no-access", "too-long", "busy"].includes(offered.kind)) deps.giveBack(words);
    log.debug(`typed task -> ${offered.kind === "off" ? offered.offer.why : offered.kind}`);
    if (offered.kind !== "off") return { line: offered.line, card: true };
    deps.tellTasksOff(offered.offer, null);
    return { line: offLine(offered.offer), card: false };
  }

  /** Resolves to the words to run, or null if the turn is no task. */
  async function taskIn(words: string, app: string, turn: TypedTurn): Promise<string | null> {
    const { makeFrom, question } = turn;
    const { signal, id: turnId } = question;
    if (makeFrom) return (isRecord(makeFrom.intent) && toText(makeFrom.intent["task"])) || words;
    let verdict = deps.rules.classify(words, app);
    const provider = doOrAskEligible(verdict, { transcript: words, app }) && deps.createProvider();
    if (provider && provider.ready) {
      const history = verdict.followUp && deps.rules.lastExchange();
      const outcome = await decideDoOrAsk(words, {
        provider,
        signal,
        turnId,
        clock: deps.clock,
        ...(history && { history }),
      });
      log.debug(`${doOrAskRecord(outcome)} reason=${verdict.reason} typed=true`);
      verdict = doOrAskIntent(verdict, outcome.verdict, words);
    }
    return verdict.intent === "task" && !signal.aborted ? (verdict.task ?? words) : null;
  }

  /** In a call, people type what the others must not hear, such as "stop recording, this is private". */
  function notesOrder(words: string): "start" | "stop" | null {
    const { notetaker } = deps.neighbours;
    if (!notetaker || SEEKS_NOTES_RE.test(words)) return null;
    const otherWork = deps.otherWorkUnderWay();
    const isWindUp = notetaker.isRecording() && notesStopWhileRecording(words, { otherWork });
    return isWindUp ? "stop" : notesCommand(words);
  }

  async function replyTo(words: string, turn: TypedTurn) {
    const over = turn.app ?? null;
    const app = over ?? deps.peekScene()?.app ?? "";
    const { video } = deps.neighbours;
    const command = await video.typedCommand(words, app);
    if (command) return command;
    if (deps.stopRunsByVoice(words)) {
      // The page's Stop button ends only the turn, and the change with it.
      const isChange = await deps.stoppedToChange(words, app, turn.question.signal);
      if (!isChange) return { line: TYPED_TASK_LINES.stopping, card: true };
    }
    if (saysSecret(words)) return { line: TYPED_TASK_LINES.needsYou, card: true };

    let reply = { line: "", card: false };
    const isAnswer = deps.afterStopAnswer(words, {
      app,
      say: (line) => void (reply = { line, card: true }),
      offer: (task, app) => void (reply = offer(words, task, { app: app ?? over })),
    });
    if (isAnswer) return reply;
    const notes = notesOrder(words);
    if (notes) {
      deps.neighbours.notetaker?.notesByVoice(notes, { isTyped: true }); // shows what it did
      return { line: "", card: false };
    }
    const where = { app, isLeft: over !== null, turnId: turn.question.id };
    const edit = turn.makeFrom ? null : await video.typedRequest(words, where);
    if (edit) return edit;
    if (!turn.makeFrom && (await turn.rewrite?.())) return "replied";
    const task = await taskIn(words, app, turn);
    if (task === null) return null;
    return (
      (turn.makeFrom ? null : video.typedTask(words, where)) ??
      offer(words, task, { folder: turn.makeFrom?.folder, app: over })
    );
  }

  function startTypedTask(words: string, turnId: string, app: string | null): string {
    if (askNeedsYou(words).needsYou) return TYPED_TASK_LINES.needsYou;
    const where = { app: app ?? deps.peekScene()?.app ?? "", turnId };
    const edit = deps.neighbours.video.typedTask(words, where);
    return (edit ?? offer(words, words, { alwaysCard: true, app })).line;
  }

  return {
    async typedTaskTurn(turn) {
      const words = turn.question.words.trim();
      if (!words) return false;
      const reply = await replyTo(words, turn);
      if (reply && reply !== "replied")
        deps.answer(reply.line, { card: reply.card && reply.line !== "" });
      return reply !== null;
    },

    async typedStop(words, { isForAnswer }) {
      const isStopped = deps.stopRunsByVoice(isStopDuringRun(words) ? words : "stop");
      if (isStopped) return TYPED_TASK_LINES.stopping;
      if (isForAnswer) return "";
      let line = "";
      const say = (said: string) => void (line = said);
      if (deps.afterStopAnswer(words, { app: "", say, offer() {} })) return line;
      // As when it is said, the stop is for the notes that have just begun, or the edit under way.
      const { notetaker, video } = deps.neighbours;
      const at = deps.clock.now();
      const typed = { heldSince: at, endedAt: at, isTyped: true };
      if (!notetaker?.noticeAnswerBySpeech(words, typed))
        await video.typedCommand("stop the edit", "");
      return line;
    },

    typedTaskVerdict(reply, typedWords, turnId, app = null) {
      if (!trailingTaskSpan(reply)) return reply;
      if (!typedWords.trim()) {
        log.debug("typed [TASK] on an untyped turn: nothing starts");
        return withoutTrailingTask(reply).trim() || TYPED_TASK_LINES.untyped;
      }
      deps.clearInk();
      try {
        return startTypedTask(typedWords.trim(), turnId, app) || TYPED_TASK_LINES.untyped;
      } catch (error) {
        log.warn("the typed task did not start:", error);
        return TYPED_TASK_LINES.untyped;
      }
    },
  };
}
