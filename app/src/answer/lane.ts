/**
 * NAME     lane: a typed question, from its words to the end of its answer
 * PURPOSE  the answer appears as it is written, ends exactly once, and leaves the lane free whatever happened on the way
 * SCOPE    createAnswerLane for `answer/wire.ts`; TypedTurnParts, what other domains bring to a typed turn
 * NOTES    one answer at a time; a question that comes meanwhile is dropped here, the notch keeps its own in a queue
 */
import { randomUUID } from "node:crypto";
import type { PageMap } from "#bridge/types/overlay.ts";
import { createDrip } from "./drip.ts";
import { finalizeAnswerText } from "./gates/final-text.ts";
import { ASK_EFFORT } from "./gates/warm-target.ts";
import { answerPrompt, type PromptMaterial, type PromptTurn } from "./prompt.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { TurnLog } from "#main/diagnostics/turn-log.ts";
import { abortError } from "#main/providers/human-error.ts";
import type { RegionBox } from "#main/moxel/grounding/region-select.ts";
import type { CreateProvider, LookupItem, ProviderHandle } from "#main/providers/index.ts";
import { settleWithin } from "#main/providers/ixo/questions.ts";
import { createSearchLog, formatSearchEntry, routeUsage } from "#main/providers/search-log.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { trailingTaskSpan, withoutTrailingTask } from "#page/lib/moxel/script/beats/index.ts";
import { _errorPayload } from "./refusal-payload.ts";
import type { State } from "#main/main-impl/state.ts";

export interface AskOptions {
  /** Of a document that was dropped for this one turn. */
  dropChunks?: readonly string[] | undefined;
  /** What was read of a folder that the user named. */
  folder?: UnknownRecord | undefined;
  /** The folder's read makes something instead of answering. */
  makeFrom?: { folder: UnknownRecord; intent: unknown } | undefined;
  /** It waited behind the answer that has just ended, whose ink is only now on its way to the screen. */
  waited?: true;
}

export type AnswerLane = (
  feature: string,
  userText: string | null | undefined,
  options?: AskOptions,
) => Promise<void>;

/** The display under the pointer, as the model is shown it. */
export interface AskPicture {
  /** A data URL. */
  image: string;
  /** Native pixels for each of its pixels. */
  resizeScale: number;
  displayId: number;
}

/** What the user marked on the screen to ask about. */
export interface MarkedArea {
  /** The area alone, as a data URL. */
  picture: string;
  /** Native pixels of its display. */
  box: RegionBox;
  displayId: number;
}

/** What the drawing of a typed answer goes by: the picture that its model was shown, and what the words asked for. */
export interface TypedTurnView {
  /** 1 without a picture. */
  getAskCoordScale(): number;
  getAskLightBg(): boolean | null;
  getAskPage(): PageMap | null;
  getAskAsked(): string | null;
  /** The display that the picture was made of. */
  getAskDisplay(): number | null;
  /** Hears how each answer goes. After "ended" the lane is free. */
  onAnswer(heard: (moment: AnswerMoment) => void): void;
}
export type AnswerMoment = "first-word" | "failed" | "ended";

/** Each is filled in by the domain that has it; an absent one is a feature that is off. */
export interface TypedTurnParts {
  /** Rejects when the screen may not be recorded. */
  captureAskPicture(): Promise<AskPicture | null>;
  noticeScreenPermissionOnce(): void;
  /** The model is shown this in place of the whole display; no other turn is given it again. */
  takeMarkedArea(): MarkedArea | null;
  /** Reads the app in front; then lists its elements, one a line, in the pixels of a picture of that scale. */
  screenInventory(words: string): Promise<(imageScale: number) => string>;
  _frameLight(image: string): boolean | null;
  _framePage(image: string, resizeScale: number): PageMap | null;

  /** The passages of the user's documents that bear on the words. */
  knowledgeExcerpts(words: string): Promise<string>;
  account(): Pick<PromptTurn, "knowledgeText" | "transcript"> &
    Pick<PromptMaterial, "persona" | "meetingContext">;

  bindTypedWords(feature: string, words: string): string;
  /** True when it took the turn and has answered it. */
  _typedTaskTurn(
    feature: string,
    words: string,
    turn: { signal: AbortSignal; turnId: string; makeFrom?: AskOptions["makeFrom"] },
  ): Promise<boolean>;
  _typedTaskVerdict(answer: string, typedWords: string, turnId: string): string | Promise<string>;
  createTaskTagHold(emit: (text: string) => void): { push(piece: string): void; end(): void };
  /** The talk lane of words for the character, and the kind of mark they ask for. */
  typedIntent(words: string): { intent: string; mark?: string | null };
  effortForIntent(intent: string, options: { typed: true }): string | undefined;
  /** There while lessons are planned before they are drawn. */
  planTypedLesson(
    provider: ProviderHandle,
    lesson: {
      userText: string;
      image: string | null;
      context: string;
      signal: AbortSignal;
      turnId: string;
    },
  ): Promise<{ intent: string; effort?: string; meterFeature: string | null; plan: string }>;

  heard(source: "typed", words: string): unknown;
  releaseSpeakingHold(): void;
  setActivity(name: "thinking"): void;
  /** Shows the answer as a card where cards are the app's home. */
  _showTypedAnswer(answer: string): void;
  /** Tells the failure everywhere, `answer:error` included. */
  _tellTypedFailure(error: unknown): unknown;
  _rememberAnswerTurn(turnId: string): void;
  /** The answer is read aloud; the turn's diagnostics go on until it has been. */
  _isSpoken(answer: string): boolean;
  /** The lane is free again. */
  answerEnded(): void;
}

interface Deps {
  send: Send;
  state: Pick<State, "busy" | "activeRun" | "cueRun">;
  /** Somebody is here. */
  poke: () => void;
  turnLog: TurnLog;
  settings: () => Settings;
  createProvider: CreateProvider;
  parts: Partial<TypedTurnParts>;
}

interface Turn extends AskOptions {
  feature: "ask" | "moxel";
  words: string;
  id: string;
  signal: AbortSignal;
  settings: Settings;
  typedWords: string;
  marked: MarkedArea | null;
  drawnOn: DrawnOn;
}

/** This turn's own: a picture that comes after a cancel must not count for the next question. */
interface DrawnOn {
  scale: number;
  display: number | null;
  light: boolean | null;
  page: PageMap | null;
  mark: string | null;
}

type Outcome =
  /** The words were a task, which has answered for itself. */
  | { kind: "taken" }
  | { kind: "done"; text: string; lane: string | null }
  | { kind: "stopped"; text: string }
  | { kind: "failed"; error: unknown };

interface Plan {
  intent: string | null;
  effort: string;
  meterFeature: string | null;
  lessonPlan: string | null;
}

/** What is not there by then is left out. */
const GATHER_MS = 3_000;
/** An answer about the screen is a guess without its picture, and a busy computer takes seconds to make one. */
const PICTURE_MS = 10_000;
const DROPPED_MAX_LENGTH = 60_000;
/** Lanes that change how an answer is drawn. */
const DRAWING_LANES = new Set(["point", "teach", "teach-draw", "guide"]);

export function createAnswerLane(deps: Deps): { answerLane: AnswerLane; view: TypedTurnView } {
  const { send, state, turnLog, parts } = deps;
  const searchLog = createSearchLog();
  const hearers: ((moment: AnswerMoment) => void)[] = [];
  const tell = (moment: AnswerMoment): void => {
    for (const heard of hearers) attempt(() => heard(moment));
  };
  let drawnOn = noPicture();

  const answerLane: AnswerLane = async (feature, userText, options = {}) => {
    if (feature === "cue" || feature === "brief") return;
    const isTyped = feature === "ask" || feature === "moxel";
    if (state.busy || !isTyped) {
      console.log(
        `[ask] early-return: busy=${state.busy} feature=${feature} unknownFeature=${!isTyped}`,
      );
      return;
    }
    const words = userText ?? "";
    console.log(`[ask] enter feature=${feature} textLen=${words.length}`);
    const run = new AbortController();
    state.busy = true;
    state.activeRun = run;
    try {
      deps.poke();
      state.cueRun?.abort(); // the user has the floor
      const line = turnLog.begin({ via: "typed" });
      const firstWord = (): void => {
        turnLog.time("chat", line);
        tell("first-word");
      };
      const outcome = await answer({ feature, words, options, signal: run.signal, firstWord });
      conclude(outcome);
      if (outcome.kind === "done" && attempt(() => parts._isSpoken?.(outcome.text))) return;
      turnLog.end(outcome.kind === "done" || outcome.kind === "taken" ? "done" : "stopped", line);
    } catch (error) {
      conclude({ kind: "failed", error });
    } finally {
      state.busy = false;
      state.activeRun = null;
      attempt(() => parts.answerEnded?.());
      tell("ended");
    }
  };

  /** Never ends the turn by itself, unless the words were a task. */
  async function answer({
    feature,
    words,
    options,
    signal,
    firstWord,
  }: Pick<Turn, "feature" | "words" | "signal"> & {
    options: AskOptions;
    firstWord: () => void;
  }): Promise<Outcome> {
    const pieces: string[] = [];
    const reveal = createDrip((text) => send("answer:token", { text }), { enabled: false });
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
      attempt(() => tags.end());
      reveal.flush({ force });
    };
    try {
      const turn = open(feature, words, options, signal);
      const { id: turnId, makeFrom } = turn;
      // A task answers for itself, so it is waited for even after a cancel.
      const isTask = parts._typedTaskTurn?.(feature, words, { signal, turnId, makeFrom });
      if (await isTask?.catch(() => false)) return { kind: "taken" };
      const lane = await ask(turn, take);
      close(false);
      drawnOn = turn.drawnOn;
      return { kind: "done", text: await withoutTask(turn, finalizeAnswerText(pieces)), lane };
    } catch (error) {
      close(true);
      if (!signal.aborted) return { kind: "failed", error };
      return { kind: "stopped", text: finalizeAnswerText(pieces) };
    }
  }

  function open(
    feature: Turn["feature"],
    words: string,
    options: AskOptions,
    signal: AbortSignal,
  ): Turn {
    const id = randomUUID();
    attempt(() => parts._rememberAnswerTurn?.(id));
    const typedWords = parts.bindTypedWords?.(feature, words) ?? "";
    const marked = parts.takeMarkedArea?.() ?? null;
    const { waited } = options;
    const own = noPicture();
    if (!waited) drawnOn = own;
    const settings = deps.settings();
    const userMoxel = feature === "ask" ? words : null;
    send("answer:start", { feature, userMoxel, turnId: id, ...(waited && { waited }) });
    if (feature === "moxel") attempt(() => parts.heard?.("typed", words));
    attempt(() => parts.releaseSpeakingHold?.());
    attempt(() => parts.setActivity?.("thinking"));
    return { ...options, feature, words, id, signal, settings, typedWords, marked, drawnOn: own };
  }

  /** Streams the model's answer; answers the lane it is drawn in. */
  async function ask(turn: Turn, onToken: (piece: string) => void): Promise<string | null> {
    const { feature, words, signal, settings, id: turnId, folder } = turn;
    const provider = deps.createProvider(settings);
    const { picture, context } = await untilCut(look(turn), signal);
    const shown = turn.marked?.picture ?? picture?.image;
    const image = (provider.supportsImages && shown) || null;
    const plan = await untilCut(planAnswer(turn, provider, image, context), signal);
    const material = parts.account?.() ?? {};
    const prompt = answerPrompt(
      feature,
      { ...material, settings, userText: words, context, folder: folder ?? null },
      { ...material, lessonPlan: plan.lessonPlan, acting: settings.cua.enabled },
    );

    const lookups: LookupItem[] = [];
    let outcome = "failed";
    try {
      const streamed = provider.stream({
        feature,
        prompt,
        image,
        intent: plan.intent,
        effort: plan.effort,
        meterFeature: plan.meterFeature,
        turnId,
        signal,
        onToken,
        onUsage: (report) => routeUsage(report, { searches: (items) => lookups.push(...items) }),
      });
      if (picture) readPicture(picture, turn.drawnOn); // while the question is on its way
      await untilCut(streamed, signal);
      outcome = "done";
    } finally {
      const entry = searchLog.record({ feature, turnId, searches: lookups, outcome });
      if (!isRealPackaged()) console.log(`[search] ${formatSearchEntry(entry)}`);
    }
    return plan.intent && DRAWING_LANES.has(plan.intent) ? plan.intent : null;
  }

  async function capture(on: DrawnOn): Promise<AskPicture | null> {
    const pending = parts.captureAskPicture?.().catch(() => {
      attempt(() => parts.noticeScreenPermissionOnce?.());
      return null;
    });
    const picture = pending ? await settleWithin(pending, PICTURE_MS) : null;
    if (picture) {
      on.scale = picture.resizeScale;
      on.display = picture.displayId;
    }
    return picture;
  }

  function readPicture({ image, resizeScale }: AskPicture, on: DrawnOn): void {
    attempt(() => {
      on.light = parts._frameLight?.(image) ?? null;
      on.page = parts._framePage?.(image, resizeScale) ?? null;
    });
  }

  /** All that the model is shown and told; a dropped document leads, then the user's own, then what is on the screen. */
  async function look(turn: Turn): Promise<{ picture: AskPicture | null; context: string }> {
    const { words, marked, dropChunks = [] } = turn;
    const inTime = async <T>(pending: Promise<T> | undefined): Promise<T | null> =>
      pending ? settleWithin(pending, GATHER_MS) : null;
    const [picture, excerpts, inventory] = await Promise.all([
      capture(turn.drawnOn),
      inTime(parts.knowledgeExcerpts?.(words)),
      inTime(parts.screenInventory?.(words)),
    ]);
    const dropped = cutText(dropChunks.join("\n"), DROPPED_MAX_LENGTH);
    const onScreen = inventory?.(picture?.resizeScale ?? 1);
    const area = marked && tellArea(marked, picture);
    return { picture, context: [dropped, excerpts, onScreen, area].filter(Boolean).join("\n\n") };
  }

  async function planAnswer(
    { feature, words, signal, id: turnId, drawnOn: on }: Turn,
    provider: ProviderHandle,
    image: string | null,
    context: string,
  ): Promise<Plan> {
    const plain = { intent: null, effort: ASK_EFFORT, meterFeature: null, lessonPlan: null };
    const wanted = feature === "moxel" ? parts.typedIntent?.(words) : null;
    if (!wanted) return plain;
    const { intent, mark = null } = wanted;
    on.mark = mark;
    if (intent === "teach" && parts.planTypedLesson) {
      const lesson = { userText: words, image, context, signal, turnId };
      const { plan, ...route } = await parts.planTypedLesson(provider, lesson);
      return { ...plain, ...route, lessonPlan: plan || null };
    }
    const effort = parts.effortForIntent?.(intent, { typed: true }) ?? ASK_EFFORT;
    return { ...plain, intent, effort };
  }

  /** The closing tag of a task never shows; with words that the user typed himself it may start one. */
  async function withoutTask({ feature, typedWords, id }: Turn, text: string): Promise<string> {
    if (feature !== "moxel" || !trailingTaskSpan(text)) return text;
    try {
      return (await parts._typedTaskVerdict?.(text, typedWords, id)) ?? withoutTrailingTask(text);
    } catch {
      return withoutTrailingTask(text);
    }
  }

  function conclude(outcome: Outcome): void {
    if (outcome.kind === "taken") return;
    if (outcome.kind === "stopped") {
      return send("answer:done", { text: outcome.text, aborted: true });
    }
    if (outcome.kind === "done") {
      const { text, lane } = outcome;
      send("answer:done", { text, ...(lane && { lane }) });
      attempt(() => parts._showTypedAnswer?.(text));
      return;
    }
    const { error } = outcome;
    tell("failed");
    try {
      if (parts._tellTypedFailure) return void parts._tellTypedFailure(error);
    } catch {
      // the page is told below
    }
    send("answer:error", _errorPayload(error));
  }

  return {
    answerLane,
    view: {
      getAskCoordScale: () => drawnOn.scale,
      getAskLightBg: () => drawnOn.light,
      getAskPage: () => drawnOn.page,
      getAskAsked: () => drawnOn.mark,
      getAskDisplay: () => drawnOn.display,
      onAnswer: (heard) => void hearers.push(heard),
    },
  };
}

const noPicture = (): DrawnOn => ({
  scale: 1,
  display: null,
  light: null,
  page: null,
  mark: null,
});

/** The elements are listed in the whole display's pixels, and so is the ink: the model has to know where its picture lies. */
function tellArea({ box, displayId }: MarkedArea, whole: AskPicture | null): string {
  const about = "[SELECTED_AREA] The user asks about this area, and the picture shows it alone.";
  if (whole && whole.displayId !== displayId) return about;
  const [x, y, w, h] = [box.x, box.y, box.w, box.h].map((side) =>
    Math.round(side / (whole?.resizeScale ?? 1)),
  );
  return `${about} Among the elements above, and for anything drawn, it lies at bounds=${x},${y},${w}x${h}`;
}

/** Rejects at once on a cancel, however long the work itself takes to notice. */
function untilCut<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((settle, fail) => {
    const cut = (): void => fail(abortError());
    if (signal.aborted) cut();
    signal.addEventListener("abort", cut, { once: true });
    work.then(settle, fail);
  });
}
