/**
 * NAME     lane: runs a typed question from submission to the end of its answer
 * PURPOSE  Streams the answer, ends it exactly once, and frees the lane on every path.
 * SCOPE    createAnswerLane for `answer/wire.ts`; TypedTurnParts, the hooks that other domains add
 *          to a typed turn
 * NOTES    One answer runs at a time. A question that arrives meanwhile is dropped; the notch keeps
 *          its own queue.
 */
import { createLog } from "#main/shared/log.ts";
import { cutShort } from "./cut-short.ts";
import { createDrip } from "./drip.ts";
import { finalizeAnswerText } from "./gates/final-text.ts";
import { ASK_EFFORT } from "./gates/warm-target.ts";
import { answerPrompt, type PromptMaterial, type PromptTurn } from "./prompt.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { TurnLog } from "#main/diagnostics/turn-log.ts";
import type { Question } from "#main/moxel/question/question.ts";
import { createQuestions, type Questions } from "#main/moxel/question/questions.ts";
import type { TypedAnswer } from "#main/moxel/talk/typed-delivery.ts";
import { abortError } from "#main/providers/human-error.ts";
import type { CreateProvider, LookupItem, ProviderHandle } from "#main/providers/index.ts";
import { streamKnownFields } from "#main/providers/unknown-field.ts";
import { createSearchLog, formatSearchEntry, routeUsage } from "#main/providers/search-log.ts";
import type { Settings } from "#main/services/settings/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { trailingTaskSpan, withoutTrailingTask } from "#page/lib/moxel/script/beats/index.ts";
import { type ContextParts, gatherContext, scheduleAnalysis } from "./question-context.ts";
import { ANSWER_FAILED, errorPayload } from "./refusal-payload.ts";

const log = createLog("ask");
const lookupLog = createLog("search");

export interface AskOptions {
  /** Content read from a folder that the user named. */
  folder?: UnknownRecord | undefined;
  /** Set when the folder content is used to create something instead of an answer. */
  makeFrom?: { folder: UnknownRecord; intent: unknown } | undefined;
  /** The question was queued behind an answer, which goes on being said and drawn until this one's begins. */
  waited?: true;
  /** The record that was made when the question was sent. Without it, the lane makes one. */
  question?: Question | undefined;
}

export type AnswerLane = (
  feature: string,
  userText: string | null | undefined,
  options?: AskOptions,
) => Promise<void>;

/** Subscribes to answer lifecycle events, with the question's words. After "ended" the lane is free. */
export type OnAnswer = (listener: (event: AnswerEvent, question: string) => void) => void;
export type AnswerEvent = "first-word" | "failed" | "ended";

/**
 * Each hook is supplied by the domain that owns it. A missing hook means that the feature is off.
 */
export interface TypedTurnParts extends ContextParts {
  /** Also for the Notetaker's hints. A typed question takes only the transcript from it. */
  account(): Pick<PromptTurn, "knowledgeText" | "transcript"> &
    Pick<PromptMaterial, "persona" | "meetingContext">;
  /** For the Notetaker's hints: the passages of the user's documents that are relevant to the words. */
  knowledgeExcerpts(words: string): Promise<string>;

  bindTypedWords(feature: string, words: string): string;
  /** Resolves true if the turn was a task and has been handled. */
  typedTaskTurn(turn: {
    question: Question;
    makeFrom?: AskOptions["makeFrom"];
    /** The app that the words were typed over, if the user may have left it. */
    app?: string | null;
    rewrite: () => Promise<boolean>;
  }): Promise<boolean>;
  /** Changes the selected text in place, if the words ask for that. Resolves true if it has replied. */
  typedRewrite(question: Question): Promise<boolean>;
  typedTaskVerdict(
    answer: string,
    typedWords: string,
    turnId: string,
    app?: string | null,
  ): string | Promise<string>;
  createTaskTagHold(emit: (text: string) => void): { push(piece: string): void; end(): void };
  /** Classifies the question: its talk lane and the kind of mark that it asks for. */
  typedIntent(question: Question): Promise<{ intent: string; mark?: string | null }>;
  effortForIntent(intent: string, options: { typed: true }): string | undefined;
  /** Present only when lessons are planned before they are drawn. */
  planTypedLesson(
    provider: ProviderHandle,
    lesson: {
      question: Question;
      image: string | null;
      context: string;
    },
  ): Promise<{ intent: string; effort?: string; meterFeature: string | null; plan: string }>;

  /** Called when the question is over, answered or not, and before the next one is asked. */
  questionEnded(question: Question): void;
  heard(source: "typed", words: string): unknown;
  releaseSpeakingHold(): void;
  setActivity(name: "thinking"): void;
  /**
   * Shows the answer as a card. With `canWait`, an answer that comes while a question is on the card is shown after it.
   * `to`: the question.
   */
  showTypedAnswer(answer: string, how?: { canWait: boolean; to?: string }): void;
  /** Draws and says the answer. `text` still has its tags and its drawing script. */
  deliver(answer: TypedAnswer): void;
  /** Reports the failure on every surface, including `answer:error`. */
  tellTypedFailure(error: unknown): unknown;
  /** True if the answer is read aloud. The turn log then stays open until speech ends. */
  isSpoken(answer: string): boolean;
}

interface Deps {
  send: Send;
  clock: Pick<Clock, "after" | "now">;
  /** Shared by every way of asking. */
  questions?: Pick<Questions, "open" | "begin" | "onBegin" | "stop" | "answering" | "history">;
  state: {
    busy: boolean;
    activeRun: Pick<AbortController, "abort"> | null;
    cueRun: AbortController | null;
  };
  /** Signals user activity. */
  poke: () => void;
  turnLog: TurnLog;
  settings: () => Settings;
  createProvider: CreateProvider;
  parts: Partial<TypedTurnParts>;
}

interface Asked extends AskOptions {
  feature: "ask" | "moxel";
  question: Question;
}

interface Turn extends Asked {
  settings: Settings;
  typedWords: string;
}

type Outcome =
  /** The question was a task, which produced its own reply. */
  | { kind: "taken" }
  | { kind: "done"; text: string; lane: string | null; isOffer: boolean }
  | { kind: "stopped"; text: string }
  | { kind: "failed"; error: unknown };

interface Plan {
  intent: string | null;
  effort: string;
  meterFeature: string | null;
  lessonPlan: string | null;
}

/** Lanes that change how an answer is drawn. */
const DRAWING_LANES = new Set(["point", "teach", "teach-draw", "guide"]);

export function createAnswerLane(deps: Deps): { answerLane: AnswerLane; onAnswer: OnAnswer } {
  const { send, state, turnLog, parts, questions = createQuestions(deps.clock) } = deps;
  const searchLog = createSearchLog();
  const listeners: ((event: AnswerEvent, question: string) => void)[] = [];
  const emit = (event: AnswerEvent, question: string): void => {
    for (const listener of listeners) attempt(() => listener(event, question));
  };
  // A queued question that has no answer yet is not the current one, which `begin` aborts.
  questions.onBegin(({ by }) => by !== "typing" && state.activeRun?.abort());

  const answerLane: AnswerLane = async (feature, userText, options = {}) => {
    if (feature === "cue" || feature === "brief") return;
    const isTyped = feature === "ask" || feature === "moxel";
    if (state.busy || !isTyped) {
      log.debug(`early-return: busy=${state.busy} feature=${feature} unknownFeature=${!isTyped}`);
      return;
    }
    const question = options.question ?? questions.open({ by: "typing", words: userText ?? "" });
    const { words, signal } = question;
    log.debug(`enter feature=${feature} textLen=${words.length}`);
    if (signal.aborted) return; // the user has asked again while the folder that it is about was being read
    state.busy = true;
    state.activeRun = { abort: () => questions.stop(question) };
    try {
      if (!options.waited) questions.begin(question);
      deps.poke();
      state.cueRun?.abort(); // the user's question takes priority
      const line = turnLog.begin({ via: "typed" });
      const firstWord = (): void => {
        questions.begin(question);
        turnLog.time("chat", line);
        emit("first-word", words);
      };
      const outcome = await answer({ ...options, feature, question }, firstWord);
      conclude(outcome, words);
      if (outcome.kind === "done" && !signal.aborted) attempt(() => parts.deliver?.(outcome));
      if (outcome.kind === "done" && attempt(() => parts.isSpoken?.(outcome.text))) return;
      turnLog.end(outcome.kind === "done" || outcome.kind === "taken" ? "done" : "stopped", line);
    } catch (error) {
      conclude({ kind: "failed", error }, words);
    } finally {
      state.busy = false;
      state.activeRun = null;
      attempt(() => parts.questionEnded?.(question));
      emit("ended", words);
    }
  };

  /** Does not end the turn, unless the question was a task. */
  async function answer(asked: Asked, firstWord: () => void): Promise<Outcome> {
    const { question } = asked;
    const { signal } = question;
    const pieces: string[] = [];
    /** The pieces without what may be, or may still become, a task tag. */
    const shown: string[] = [];
    const sendToken = (text: string): void => {
      shown.push(text);
      send("answer:token", { text });
    };
    const reveal = createDrip(sendToken, { enabled: false });
    const tags = parts.createTaskTagHold?.(reveal.push) ?? { push: reveal.push, end() {} };
    let isOpen = true;
    const take = (piece: string): void => {
      if (!isOpen || signal.aborted) return;
      if (!pieces.length) firstWord();
      pieces.push(piece);
      tags.push(piece);
    };
    const close = (force: boolean): void => {
      isOpen = false;
      if (!force) attempt(() => tags.end()); // an interrupted answer may end in half a tag
      reveal.flush({ force });
    };
    try {
      const turn = open(asked);
      // A task produces its own reply, so it is awaited even after a cancel.
      const isTask = parts.typedTaskTurn?.({
        question,
        makeFrom: turn.makeFrom,
        app: appLeft(turn),
        rewrite: async () => (await parts.typedRewrite?.(question)) === true,
      });
      if (await isTask?.catch(() => false)) return { kind: "taken" };
      const lane = await ask(turn, take);
      close(false);
      const text = finalizeAnswerText(pieces);
      // A model can spend all its tokens on thinking, and the notch would show nothing at all.
      if (!text.trim()) return { kind: "failed", error: new Error(ANSWER_FAILED) };
      const isOffer = trailingTaskSpan(text) !== null;
      return { kind: "done", text: await withoutTask(turn, text), lane, isOffer };
    } catch (error) {
      close(true);
      if (!signal.aborted) return { kind: "failed", error };
      return { kind: "stopped", text: finalizeAnswerText(shown) };
    }
  }

  function open(asked: Asked): Turn {
    const { feature, waited } = asked;
    const { id, words } = asked.question;
    const typedWords = parts.bindTypedWords?.(feature, words) ?? "";
    const settings = deps.settings();
    const userMoxel = feature === "ask" ? words : null;
    send("answer:start", { feature, userMoxel, turnId: id, ...(waited && { waited }) });
    if (feature === "moxel") attempt(() => parts.heard?.("typed", words));
    attempt(() => parts.releaseSpeakingHold?.());
    attempt(() => parts.setActivity?.("thinking"));
    return { ...asked, settings, typedWords };
  }

  /** Streams the model's answer. Returns the lane that it is drawn in. */
  async function ask(turn: Turn, onToken: (piece: string) => void): Promise<string | null> {
    const { feature, question, settings, folder, typedWords } = turn;
    const { words, signal, id: turnId } = question;
    const provider = deps.createProvider(settings);
    const gathered = await raceAbort(gatherContext(parts, question), signal);
    const { context, user, refusal } = gathered;
    if (refusal) {
      onToken(refusal);
      return null;
    }
    const image = (provider.supportsImages && question.drawnOn.picture?.image) || null;
    const plan = await raceAbort(planAnswer(turn, provider, image, context), signal);
    question.user = user;
    if (folder) question.given = folder;
    const { transcript = null } = parts.account?.() ?? {};
    const prompt = answerPrompt(
      feature,
      { user, transcript, settings, userText: words, context, folder: folder ?? null },
      // A task that the model names starts only on words from the home surface's box. Elsewhere "I'll tell Tom" would be untrue.
      { lessonPlan: plan.lessonPlan, acting: settings.cua.enabled && typedWords !== "" },
    );
    const history = questions.history();
    const exchange = questions.answering(question);
    exchange.lane = plan.intent;

    const lookups: LookupItem[] = [];
    let answer = "";
    let isCut = false;
    let outcome = "failed";
    const analysis = scheduleAnalysis(parts, deps.clock, question.drawnOn);
    try {
      const streamed = streamKnownFields(provider, {
        feature,
        prompt: { ...prompt, history },
        image,
        intent: plan.intent,
        effort: plan.effort,
        meterFeature: plan.meterFeature,
        turnId,
        signal,
        onToken(piece) {
          analysis.runNow(); // the first beat needs the page map
          answer += piece;
          if (signal.aborted) return;
          exchange.written += piece;
          onToken(piece);
        },
        onUsage: (report) =>
          routeUsage(report, {
            searches: (items) => lookups.push(...items),
            usage: ({ truncated }) => void (isCut ||= truncated === true),
          }),
      });
      await raceAbort(streamed, signal);
      // The other lane's answer is a script, where more words would be drawn.
      if (isCut && feature === "ask") onToken(cutShort(answer));
      outcome = "done";
    } finally {
      analysis.cancel();
      const entry = searchLog.record({ feature, turnId, searches: lookups, outcome });
      lookupLog.debug(formatSearchEntry(entry));
    }
    return plan.intent && DRAWING_LANES.has(plan.intent) ? plan.intent : null;
  }

  async function planAnswer(
    { feature, question }: Turn,
    provider: ProviderHandle,
    image: string | null,
    context: string,
  ): Promise<Plan> {
    const plain = { intent: null, effort: ASK_EFFORT, meterFeature: null, lessonPlan: null };
    const wanted = feature === "moxel" ? await parts.typedIntent?.(question) : null;
    if (!wanted) return plain;
    const { intent, mark = null } = wanted;
    question.mark = mark;
    if (intent === "teach" && parts.planTypedLesson) {
      const lesson = { question, image, context };
      const { plan, ...route } = await parts.planTypedLesson(provider, lesson);
      return { ...plain, ...route, lessonPlan: plan || null };
    }
    const effort = parts.effortForIntent?.(intent, { typed: true }) ?? ASK_EFFORT;
    return { ...plain, intent, effort };
  }

  /** Strips the closing task tag. The tag may start a task only if the user typed the question. */
  async function withoutTask(turn: Turn, text: string): Promise<string> {
    const { feature, typedWords, question } = turn;
    if (feature !== "moxel" || !trailingTaskSpan(text)) return text;
    try {
      const verdict = await parts.typedTaskVerdict?.(text, typedWords, question.id, appLeft(turn));
      return verdict ?? withoutTrailingTask(text);
    } catch {
      return withoutTrailingTask(text);
    }
  }

  function conclude(outcome: Outcome, words: string): void {
    if (outcome.kind === "taken") return;
    if (outcome.kind === "stopped") {
      return send("answer:done", { text: outcome.text, aborted: true });
    }
    if (outcome.kind === "done") {
      const { text, lane, isOffer } = outcome;
      send("answer:done", { text, ...(lane && { lane }) });
      // "Click Run it to start" would be untrue once its question is answered.
      attempt(() => parts.showTypedAnswer?.(text, { canWait: !isOffer, to: words }));
      return;
    }
    const { error } = outcome;
    emit("failed", words);
    try {
      if (parts.tellTypedFailure) return void parts.tellTypedFailure(error);
    } catch {
      // reported to the page below
    }
    send("answer:error", errorPayload(error));
  }

  return {
    answerLane,
    onAnswer: (listener) => void listeners.push(listener),
  };
}

/** By the time that a queued question is asked, the user may be in another app than the one that it is about. */
function appLeft({ waited, question }: Pick<Turn, "waited" | "question">): string | null {
  return (waited && question.work?.app) || null;
}

/** Rejects as soon as the signal aborts, without waiting for `work` to settle. */
function raceAbort<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((settle, fail) => {
    const cut = (): void => fail(abortError());
    if (signal.aborted) cut();
    signal.addEventListener("abort", cut, { once: true });
    work.then(settle, fail);
  });
}
