/**
 * NAME     contract: what the talk feature offers to the hold, the routing and the voice
 * PURPOSE  Every spoken turn starts, is answered and ends through one engine and one turn record.
 * SCOPE    Types only; the `talk` feature.
 * NOTES    A turn runs: bargeInNewTurn, openTurn, armTurn, then answerTurn or discardTurn.
 */
import type { TurnLines } from "#main/moxel/routing/turn/turn-lines.ts";
import type {
  AskedTurn,
  SourcesDeps,
  SourcesStep,
} from "#main/moxel/routing/turn/turn-selection.ts";
import type { AnswerSpeech } from "#main/moxel/talk/answer-speech.ts";
import type { PlannedLesson, TurnAnswerer } from "#main/moxel/talk/answer-turn.ts";
import type { BeginOptions } from "#main/moxel/question/questions.ts";
import type { MappedScene } from "#main/moxel/talk/engine-events.ts";
import type { TalkEngine, TalkShow } from "#main/moxel/talk/talk-mode/types.ts";
import type { TurnState } from "#main/moxel/talk/turn-state.ts";
import type { TurnView } from "#main/moxel/talk/turn-view.ts";
import type { RegionAsk } from "#main/overlay/draw-mode.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { Question, UserFacts } from "#main/moxel/question/question.ts";
import type { Parts } from "../core/parts.ts";

/** What a question is about. */
export interface About {
  /** The app in front when the user asked. */
  front: { app?: string; url?: string } | null;
  /** What of the user's documents goes along. */
  documents: string;
}

export interface Talk extends TurnLines, TurnAnswerer {
  readonly turn: TurnState;
  readonly engine: TalkEngine;
  readonly view: Pick<TurnView, "settle">;
  /** Begins a spoken question. Follow it with `openTurn`. */
  readonly bargeInNewTurn: (how?: BeginOptions) => Question;
  /** What the gateway is told about the user, however the question is asked. Includes the attached documents. */
  readonly userFacts: (question: Question, front: About["front"]) => Promise<UserFacts>;
  /**
   * Starts the screenshots, the scene read and the selection read, and pins the turn's display: the one under the
   * pointer, or the main one with `mainLeads`.
   */
  readonly openTurn: (how?: { mainLeads: boolean }) => void;
  /** Decides the question's language, and whether its answer will be heard. `heard`: the language of the words. */
  readonly armTurn: (question: Question, heard?: string | null) => void;
  /** Asks for a change of the selected text. */
  readonly sideTurn: TalkEngine["sideTurn"];
  /** Drops the screenshots and the pinned area of a turn that another lane took. */
  readonly discardTurn: () => void;
  /** Finds the selected text or the named folder that the turn is answered from. */
  readonly turnSourcesStep: (turn: AskedTurn) => Promise<SourcesStep>;
  /** The pinned area in global points. Does not consume the pin. */
  readonly peekTalkRegionBoxDip: () => Box | null;
  readonly regionAsk: RegionAsk;
  /** Says the parts of the current question's answer as they are written. */
  readonly answerSpeech: AnswerSpeech;
  /** Shows "thinking" on the status band until speech starts or `releaseThinkingHold` is called. */
  readonly holdThinking: () => void;
  readonly releaseThinkingHold: () => void;
  readonly parts: Parts<TalkParts>;
}

export interface TalkParts extends Pick<SourcesDeps, "folderStep" | "isRewriteCandidate"> {
  /** Called first by every new turn, to record which running work it interrupts. */
  noteHoldOverWork: () => void;

  /** Called before a lesson is drawn. May replace its free-space block and its plan. */
  boardAfterPlan: (lesson: PlannedLesson) => { space?: string; plan?: string } | null;
  /** Maps every show of the engine. The default, `sceneOffBoard`, is for a turn without a board. */
  boardSceneFor: (show: TalkShow) => MappedScene | null;
  /** Called by every new turn. */
  closeBoard: () => void;

  activeSkillsInput: (slugs: readonly string[]) => readonly UnknownRecord[];
  /** Adds the user's own skill for this app or site, if there is one. */
  appSkillInput: (front: { bundle: string; url: string }) => UnknownRecord;
}
