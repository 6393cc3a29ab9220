/**
 * NAME     chord-release: settles the words of a hold that has ended, and hands them to the routing
 * PURPOSE  A bad hearing is reported in one notice, and words that were heard are answered all the same.
 * SCOPE    createRelease, which also ends the turns that the engine does not answer.
 * NOTES    A release that a newer turn has overtaken shows nothing: that turn owns the band and the voice.
 */
import type { TurnLog } from "#main/diagnostics/turn-log.ts";
import type { ResidentFeed } from "#main/overlay/resident-feed.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import { attempt, errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { SpokenLanguage } from "#main/speech/language-memory.ts";
import {
  MIN_HOLD_VOICED_MS,
  type TalkStt,
  type TalkSttResult,
} from "#main/speech/talk-stt/index.ts";
import type { TalkSupport } from "#main/speech/talk-support.ts";
import type { TurnState } from "../turn-state.ts";
import type { EndHandledTurn, HeardTurn, RouteTurn } from "./heard-turn.ts";
import { HOLD_WORDS } from "./hold-words.ts";

const log = createLog("talk");

/** A hold whose microphone has closed. */
export interface ReleasedHold extends Pick<
  HeardTurn,
  "heldSince" | "releasedAt" | "durationMs" | "logTurn"
> {
  stt: Pick<TalkStt, "finish">;
  micTrouble: "micRefused" | "noMicrophone" | "noSound" | "noFrames" | null;
  /** The microphone missed a part of the hold that may have held words. */
  lostSound: boolean;
  /** Attaches what the user dragged over during the hold to the turn. Never rejects. */
  pinDrawing: (isStale: () => boolean) => Promise<void>;
}

export interface Release {
  settle: (hold: ReleasedHold) => Promise<void>;
  endHandledTurn: EndHandledTurn;
  /** True while the words of a hold that has ended are not known yet. */
  isTranscribing: () => boolean;
}

export interface ReleaseDeps {
  turn: Pick<TurnState, "talkTurnGen">;
  questions: Pick<Questions, "current">;
  talkSupport: Pick<TalkSupport, "noteRefusal" | "noteAnswer">;
  spokenLanguage: SpokenLanguage;
  residentFeed: Pick<ResidentFeed, "turn" | "heard">;
  turnLog: Pick<TurnLog, "mark" | "end">;
  /** The id of the app that is in front, other than ours. */
  lastApp: () => string | null;
  holdThinking: () => void;
  /** Ends the thinking hold and idles the status band. */
  idle: () => void;
  armTurn: (question: Question, heard: string | null) => void;
  /** Drops the turn's screenshots. */
  discardOpenPhase: () => void;
  /** Drops the pinned area as well. */
  discardTurn: () => void;
  showTranscript: (heard: { transcript: string; durationMs: number }) => void;
  /** Tells the main window that no answer in words will follow. */
  endAnswer: () => void;
  /** `isAnswered`: some words were heard, and their answer follows. */
  notice: (message: string, kind: "info" | "warning", isAnswered: boolean) => void;
  /** Shows a refusal's card, or `fallback` for any other error. */
  tellSpokenFailure: (error: unknown, fallback: string) => void;
  /** Keeps the words of a turn that failed, so that the user need not say them again. "" drops the kept ones. */
  giveBack: (words: string) => void;
  routeTurn: RouteTurn;
  releaseRun: () => void;
  /** Stops the live runs if these words say so. They are from a hold that a newer turn has overtaken. */
  hearLateStop: (words: string) => void;
}

type Hearing = { result: TalkSttResult } | { error: unknown; isUnsupported: boolean };

export function createRelease(deps: ReleaseDeps): Release {
  const { turn, talkSupport, spokenLanguage, residentFeed, turnLog } = deps;
  /** Holds whose words are not known yet. */
  let unheard = 0;

  async function settle(hold: ReleasedHold): Promise<void> {
    const { heldSince, releasedAt, durationMs, logTurn } = hold;
    const gen = turn.talkTurnGen;
    const question = deps.questions.current();
    const isStale = () => turn.talkTurnGen !== gen;
    const overApp = attempt(deps.lastApp) ?? null; // the user may leave it before the words are known
    attempt(deps.holdThinking);
    unheard += 1;
    const hearing = await hear(hold.stt);
    unheard -= 1;
    const result = "result" in hearing ? hearing.result : null;
    const words = result?.text ?? "";
    if (isStale()) {
      attempt(() => deps.hearLateStop(words));
      return turnLog.end("stopped", logTurn);
    }

    const language = result && spokenLanguage.turnLanguage(result);
    if (question) question.words = words;
    deps.showTranscript({ transcript: words, durationMs });
    residentFeed.heard("chord", words);
    attempt(() => tellHearing(hearing, hold));
    if (words) await hold.pinDrawing(isStale);
    if (isStale() || !question) return turnLog.end("stopped", logTurn);

    const timing = { heldSince, releasedAt, durationMs, overApp, logTurn };
    const isIncomplete = !!(result?.partial || result?.truncated || hold.lostSound);
    await route({ question, ...timing, isIncomplete, isStale }, language);
  }

  async function hear(stt: ReleasedHold["stt"]): Promise<Hearing> {
    try {
      const result = await stt.finish();
      spokenLanguage.observe({ ...result, source: result.languageSource });
      if (!result.skipped) spokenLanguage.noteTalkEngine(result.engine);
      if (wasUploaded(result)) talkSupport.noteAnswer();
      return { result };
    } catch (error) {
      if (!isAbort(error)) log.warn("the hold was not transcribed:", errorCode(error));
      return { error, isUnsupported: talkSupport.noteRefusal(error) };
    }
  }

  function tellHearing(hearing: Hearing, hold: ReleasedHold): void {
    if ("error" in hearing) {
      // Nothing that the user could do mends an old gateway. The next hold uses the stream.
      if (hearing.isUnsupported) deps.notice(HOLD_WORDS.unheard, "warning", false);
      else if (!isAbort(hearing.error)) deps.tellSpokenFailure(hearing.error, HOLD_WORDS.unheard);
      return;
    }
    const trouble = hold.micTrouble ?? troubleWith(hearing.result, hold.lostSound);
    if (!trouble) return;
    const kind = trouble === "truncated" ? "info" : "warning";
    deps.notice(HOLD_WORDS[trouble], kind, hearing.result.text !== "");
  }

  async function route(heard: HeardTurn, language: string | null): Promise<void> {
    try {
      deps.armTurn(heard.question, language);
      await deps.routeTurn(heard);
      if (heard.isStale()) return;
      if (heard.question.words) attempt(() => deps.giveBack(""));
      else endWithoutWords(heard);
    } catch (error) {
      if (heard.isStale()) return;
      if (!isAbort(error)) {
        log.error("the turn failed:", error);
        attempt(() => deps.tellSpokenFailure(error, HOLD_WORDS.unanswered));
        attempt(() => deps.giveBack(heard.question.words));
      }
      attempt(deps.releaseRun);
      endHandledTurn();
      residentFeed.turn("error", { src: "chord" });
    }
  }

  /** Keeps a pinned area: the user may have marked it just before, and will ask again. */
  function endWithoutWords({ logTurn }: HeardTurn): void {
    // An earlier hold may have said "stop". Without its words, the pause ends by itself.
    if (unheard === 0) attempt(deps.releaseRun);
    attempt(deps.idle);
    attempt(deps.discardOpenPhase);
    turnLog.end("stopped", logTurn);
  }

  const endHandledTurn: EndHandledTurn = (taken, reason) => {
    if (taken) attempt(() => turnLog.mark({ route: taken, ...(reason && { reason }) }));
    attempt(deps.endAnswer);
    attempt(() => residentFeed.turn("done", { src: "chord" }));
    attempt(deps.idle);
    attempt(deps.discardTurn);
  };

  return { settle, endHandledTurn, isTranscribing: () => unheard > 0 };
}

function troubleWith(
  result: TalkSttResult,
  lostSound: boolean,
): "unheard" | "partial" | "truncated" | null {
  const hasFailed = result.engine.endsWith("-failed") || wasUploaded(result);
  // A stream's `durationMs` is the voice in it.
  const mayHaveSpoken = hasFailed || lostSound || result.durationMs >= MIN_HOLD_VOICED_MS;
  if (!result.text && mayHaveSpoken) return "unheard";
  if (result.partial) return "partial";
  return result.truncated ? "truncated" : null;
}

function wasUploaded({ engine, skipped }: TalkSttResult): boolean {
  return engine === "hosted-batch" && !skipped;
}

function isAbort(error: unknown): boolean {
  return error instanceof Error && error.name === "AbortError";
}
