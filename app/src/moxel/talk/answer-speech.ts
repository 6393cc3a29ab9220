/**
 * NAME     answer-speech: speaks and captions a talk turn's answer
 * PURPOSE  The first sentence is heard early, and no part of the answer is lost or said twice.
 * SCOPE    createAnswerSpeech, the handlers of the engine's three speech events
 */
import type { SpeakResult } from "#bridge/types/speech.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import { createLog } from "#main/shared/log.ts";
import type { PumpState, SpeakOptions } from "#main/tts/playback/pump.ts";
import type { PrefetchEntry } from "#main/tts/playback/rendered-audio.ts";
import { toSpeech } from "#main/tts/speech-text.ts";
import { plainAnswer } from "../gates/typed-answer.ts";
import { narrateLineWait } from "./narrate-wait.ts";
import { speakLanguage } from "./reply-language.ts";
import type { SpokenText, TalkModeEvents } from "./talk-mode/types.ts";
import type { TurnState } from "./turn-state.ts";

const log = createLog("talk-tts");

export interface TurnVoice {
  play(text: string, prefetched: PrefetchEntry | null, options: SpeakOptions): Promise<SpeakResult>;
  /** The generation of the line being spoken, and of the last interrupted and unheard ones. */
  generations(): Readonly<PumpState>;
  awaitPlaybackEnd(gen: number): Promise<void>;
  /** A lesson's line or an acknowledgement is being spoken. */
  isNarrating(): boolean;
  readOutputSilent(): Promise<boolean>;
  prefetch(text: string, language: string): PrefetchEntry | null;
  discardPrefetch(entry: PrefetchEntry): void;
}

interface Deps {
  turn: TurnState;
  questions: Pick<Questions, "current">;
  voice: TurnVoice;
  caption: (text: string, spoken: boolean) => void;
  /** Queues the text behind the turn's narration. Returns false when the turn has none. */
  narrateAfterScene: (text: string, language: string) => boolean;
}

export interface AnswerSpeech {
  /** Says the first sentence, while the rest is still being written. */
  readonly onFirst: (first: SpokenText) => void;
  /** Says what follows the first sentence. Resolves once it has been heard or shown. */
  readonly onRest: (answer: TalkModeEvents["tts:rest"][0]) => Promise<void>;
  /** Says a whole answer. Resolves as `onRest` does. */
  readonly onSpeak: (answer: SpokenText) => Promise<void>;
}

/** What remains to be said after the first sentence: the rest, the whole answer, or nothing. */
type Outcome = "rest" | "whole" | "stopped";

export function createAnswerSpeech(deps: Deps): AnswerSpeech {
  const { turn, questions, voice, caption: show, narrateAfterScene } = deps;
  let answerAhead: { text: string; turnGen: number; heard: Promise<Outcome> } | null = null;
  const languageOf = (lang: string | null): string =>
    speakLanguage(lang, questions.current()?.lineLanguage);
  const caption = (text: string, spoken: boolean): void =>
    attempt(() => show(plainAnswer(text), spoken));
  const isOver = (turnGen: number): boolean =>
    turnGen !== turn.talkTurnGen || questions.current()?.signal.aborted !== false;

  function onFirst({ text, lang }: SpokenText): void {
    answerAhead = null;
    if (!turn.talkTurnSpoken || voice.isNarrating()) return;
    const turnGen = turn.talkTurnGen;
    const heard = sayAhead(text, languageOf(lang), turnGen).catch((error: unknown) => {
      log.warn("the first sentence failed:", error);
      return "whole" as const;
    });
    answerAhead = { text, turnGen, heard };
  }

  async function sayAhead(text: string, language: string, turnGen: number): Promise<Outcome> {
    if (await voice.readOutputSilent().catch(() => false)) return "whole";
    if (isOver(turnGen)) return "stopped";
    const result = await voice.play(text, null, { language });
    const { gen } = voice.generations();
    if (result.reason === "stopped") return "stopped";
    if (await goesUnheard(result)) return "whole";
    return voice.generations().stoppedGen === gen ? "stopped" : "rest";
  }

  /** Waits for the end of the line that `result` belongs to. Resolves true if it made no sound. */
  async function goesUnheard(result: SpeakResult | null): Promise<boolean> {
    const wait = narrateLineWait(result);
    if (wait !== "playback") return wait === "dwell";
    const { gen } = voice.generations();
    await voice.awaitPlaybackEnd(gen);
    return voice.generations().unheardGen === gen;
  }

  async function onRest({ text, lang, ahead, rest }: TalkModeEvents["tts:rest"][0]): Promise<void> {
    const taken = answerAhead;
    answerAhead = null;
    if (taken?.text !== ahead || taken.turnGen !== turn.talkTurnGen) return onSpeak({ text, lang });

    const language = languageOf(lang);
    const prefetched = (rest && attempt(() => voice.prefetch(rest, language))) || null;
    try {
      const outcome = await taken.heard;
      // The overlay was cleared, or belongs to a newer turn, so not even the caption is sent.
      if (isOver(taken.turnGen)) return;
      if (outcome === "whole") return await onSpeak({ text, lang });
      caption(text, turn.talkTurnSpoken);
      if (outcome === "stopped") return;
      if (rest === null) caption(text, false);
      else if (rest) await say(rest, { whole: text, language, prefetched });
    } finally {
      if (prefetched) voice.discardPrefetch(prefetched);
    }
  }

  function onSpeak({ text, lang }: SpokenText): Promise<void> {
    log.debug(`speaking ${text.length} characters`);
    caption(text, turn.talkTurnSpoken);
    return say(text, { whole: text, language: languageOf(lang), prefetched: null });
  }

  async function say(
    text: string,
    line: { whole: string; language: string; prefetched: PrefetchEntry | null },
  ): Promise<void> {
    const { talkTurnSpoken: isExpected, talkTurnGen } = turn;
    // The model finishes long before a lesson does, and a new line would cut the narration off.
    if (isExpected && attempt(() => narrateAfterScene(text, line.language))) return;
    const options = { language: line.language, copyWhenMuted: text === line.whole };
    const result = await voice.play(text, line.prefetched, options).catch((error: unknown) => {
      log.warn("the answer could not be spoken:", error);
      return null;
    });
    if (!isExpected) return;
    const { gen } = voice.generations();
    const isUnheard = await goesUnheard(result);
    if (talkTurnGen !== turn.talkTurnGen) return;
    if (isUnheard) return caption(line.whole, false);
    const isStopped = result?.reason === "stopped" || voice.generations().stoppedGen === gen;
    const unsaid = isStopped ? "" : pastSpokenCap(text, line.language);
    if (unsaid) caption(unsaid, false);
  }

  return { onFirst, onRest, onSpeak };
}

/** Returns the end of a long text, which is not read aloud. */
function pastSpokenCap(text: string, language: string): string {
  const whole = toSpeech(text, { maxLen: Number.MAX_SAFE_INTEGER, language });
  return whole.slice(toSpeech(text, { language }).length).trim();
}
