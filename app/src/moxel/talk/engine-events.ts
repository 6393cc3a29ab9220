/**
 * NAME     engine-events: delivers what the talk engine emits
 * PURPOSE  Ink goes to the overlay, text to the main window, and words to the voice.
 * SCOPE    attachEngineEvents, called once by the talk wire
 * NOTES    Each delivery is separate: one that fails stops neither the others nor the turn.
 */
import type { EventEmitter } from "node:events";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { TurnLog } from "#main/diagnostics/turn-log.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import { NARRATE_TEXT_MAX } from "#main/overlay/ipc/narrate.ts";
import type { ResidentFeed } from "#main/overlay/resident-feed.ts";
import type { SceneDelivery, SceneOptions } from "#main/overlay/scene-delivery/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { splitTtsText } from "#main/tts/managed.ts";
import { toSpeech } from "#main/tts/speech-text.ts";
import { type AnswerSpeech, createAnswerSpeech, type TurnVoice } from "./answer-speech.ts";
import { speakLanguage } from "./reply-language.ts";
import { restAfterLead } from "./talk-mode/early-speech.ts";
import { planLineForSpeech, splitNarrateSentences } from "./talk-mode/index.ts";
import { withOpening } from "./talk-mode/read-reply.ts";
import type { TalkModeEvents, TalkShow } from "./talk-mode/types.ts";
import type { TurnState } from "./turn-state.ts";
import { pageWithControls } from "./turn-view.ts";

const log = createLog("talk-mode");

/** How long an answer's narration may take to begin before "thinking" goes away without it. */
export const NARRATION_START_MS = 8000;

/** A show's beats as they are to be painted, and the options that differ from the turn's. */
export interface MappedScene extends Pick<TalkShow, "beats" | "paintedCount"> {
  sceneOpts?: SceneOptions;
}

export interface EngineEventDeps {
  clock: Pick<Clock, "after">;
  turn: TurnState;
  questions: Pick<Questions, "current">;
  send: Send;
  turnLog: Pick<TurnLog, "time">;
  residentFeed: Pick<ResidentFeed, "turn">;
  voice: TurnVoice;
  showScene: SceneDelivery["showOverlayScene"];
  /** Moves a show onto the teaching board when one is open. Null: nothing to paint. */
  boardSceneFor: (show: TalkShow) => MappedScene | null;
  caption: (text: string, spoken: boolean) => void;
  releaseThinkingHold: () => void;
  endTalkTurnStage: () => void;
}

/** Returns the voice of the answers, for one that no engine writes. */
export function attachEngineEvents(
  engine: Pick<EventEmitter<TalkModeEvents>, "on">,
  deps: EngineEventDeps,
): AnswerSpeech {
  const { turn, questions, send, residentFeed, showScene } = deps;
  /** The generation of the last turn whose scene has spoken lines. */
  let narratedGen = -1;
  /** What the last such turn has said before its drawing. */
  let opening = { gen: -1, text: "" };
  const speech = createAnswerSpeech({ ...deps, narrateAfterScene });
  const warn = (error: unknown): void => log.warn("speech failed:", error);

  engine.on("overlay:show", (show) => {
    if (!show.streamed) attempt(() => send("moxel:talk:answer:point", show));
    try {
      paint(show);
    } catch (error) {
      log.warn("overlay show failed:", error);
    }
  });
  engine.on("token", (text) => {
    attempt(() => deps.turnLog.time("chat"));
    attempt(() => send("moxel:talk:answer:token", { text }));
    attempt(() => residentFeed.turn("composing", { src: "chord" }));
  });
  engine.on("tts:first", speech.onFirst);
  engine.on("tts:rest", (answer) => void speech.onRest(answer).catch(warn));
  engine.on("tts:speak", (answer) => void speech.onSpeak(answer).catch(warn));
  engine.on("plan-line", (line) => attempt(() => sayOverview(line)));
  engine.on("answer:done", ({ lint, said, spoken }) => {
    attempt(() => send("moxel:talk:answer:done", { lint, text: said }));
    attempt(() => residentFeed.turn("done", { src: "chord" }));
    if (spoken === "none") releaseThinking();
    attempt(deps.endTalkTurnStage);
  });
  return speech;

  /** The lines of a scene are said while it is drawn, after the turn. Until then Moxel is still busy. */
  function releaseThinking(): void {
    const gen = turn.talkTurnGen;
    if (!turn.talkTurnSpoken || narratedGen !== gen) return attempt(deps.releaseThinkingHold);
    const release = (): void => {
      if (turn.talkTurnGen === gen) attempt(deps.releaseThinkingHold);
    };
    deps.clock.after(NARRATION_START_MS, release);
    questions.current()?.signal.addEventListener("abort", release, { once: true });
  }

  function paint(show: TalkShow): void {
    const mapped = deps.boardSceneFor(show);
    if (!mapped) return;
    const { paintedCount, sceneOpts } = mapped;
    const { lane, asked, streamed = false } = show;
    const lines = openingLines(show);
    const beats = withOpening(mapped.beats, lines);
    const drawnOn = questions.current()?.drawnOn;
    turn.stageHeld = streamed;
    showScene(
      {
        beats,
        append: show.append === true || turn.ackLive,
        // Only a reply's first step streams. Its ink stays while the rest is still being written.
        ...(streamed && { holdForTurn: true }),
        ...(paintedCount !== undefined && {
          paintedCount: paintedCount && paintedCount + lines.length,
        }),
        ...(lane && { lane }),
        ...(asked && { asked }),
      },
      {
        coordScale: drawnOn?.picture?.resizeScale ?? 1,
        spoken: turn.talkTurnSpoken,
        lightBg: drawnOn?.light ?? null,
        occupancy: drawnOn ? pageWithControls(drawnOn) : null,
        ...sceneOpts,
      },
    );
    if (beats.some(({ kind }) => kind === "narrate")) narratedGen = turn.talkTurnGen;
  }

  /** Only the roadmap's first line is said. Its steps are narrated as they are drawn. */
  function sayOverview({ text, kind, lang }: TalkModeEvents["plan-line"][0]): void {
    if (!turn.talkTurnSpoken || turn.planOverviewSpoken) return;
    const line = planLineForSpeech(text, kind);
    if (!line) return;
    turn.planOverviewSpoken = true;
    // Without a named language, the voice detects it from the line's own words.
    const { replyLanguage, lineLanguage } = questions.current() ?? {};
    const named = lang || replyLanguage?.language;
    const language = named && speakLanguage(named, lineLanguage);
    showScene(
      {
        beats: [{ kind: "narrate", text: line, ...(language && { lang: language }) }],
        append: turn.ackLive,
        holdForTurn: true,
      },
      { coordScale: 1, spoken: true },
    );
    turn.ackLive = true;
    narratedGen = turn.talkTurnGen;
  }

  function openingLines({ opening: said }: TalkShow): SceneBeat[] {
    if (!said || !turn.talkTurnSpoken) return [];
    opening = { gen: turn.talkTurnGen, text: said.text };
    return narratedProse(said.text, speakLanguage(said.lang, questions.current()?.lineLanguage));
  }

  function narrateAfterScene(prose: string, lang: string): boolean {
    if (narratedGen !== turn.talkTurnGen) return false;
    const rest = opening.gen === narratedGen ? restAfterLead(prose, opening.text) : null;
    const beats = narratedProse(rest ?? prose, lang);
    if (beats.length > 0) showScene({ beats, append: true }, { coordScale: 1, spoken: true });
    return true;
  }
}

/** The lines that say an answer's prose after its drawing. */
export function narratedProse(prose: string, lang: string) {
  // Made speakable as a whole, since a code block cut into sentences would be read out.
  const speakable = toSpeech(prose, { maxLen: Number.MAX_SAFE_INTEGER, language: lang });
  const lines = splitNarrateSentences(speakable).flatMap((sentence) =>
    splitTtsText(sentence, NARRATE_TEXT_MAX),
  );
  return lines.map((text) => ({ kind: "narrate", text, lang }) as const);
}

/** A show as it is painted without a teaching board, where a copy beat has nowhere to go. */
export function sceneOffBoard({ beats, paintedCount, streamed }: TalkShow): MappedScene | null {
  const kept = beats.filter(({ kind }) => kind !== "copy");
  if (streamed && kept.length === 0) return null;
  if (paintedCount === undefined) return { beats: kept };
  const painted = beats.filter(({ kind }) => kind !== "step").slice(0, paintedCount);
  return { beats: kept, paintedCount: painted.filter(({ kind }) => kind !== "copy").length };
}
