/**
 * NAME     routing-gates: the editing lane as the routing of turns sees it
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { isShowEditorWords } from "#main/editing/gates/spoken-turns/editor-words.ts";
import { spokenTarget } from "#main/editing/gates/spoken-turns/spoken-target.ts";
import {
  isNewEditAsk,
  isVideoEditorApp,
  keptEditChange,
  videoTurnKind,
} from "#main/editing/gates/video-turn/index.ts";
import type { EditingLane } from "#main/editing/lane/index.ts";
import { spokenAnswer } from "#main/jobs/gates/spoken-answer/index.ts";
import type {
  EditingGates,
  EditingLane as LaneForRouting,
} from "#main/moxel/routing/neighbours.ts";
import { laneLanguage } from "#main/moxel/routing/talk-intent/hindi/words.ts";

const gates: EditingGates = {
  spokenTarget,
  videoAnswerOf: (words, kind, options) => spokenAnswer(words, kind, options),
  videoTurn: videoTurnKind,
  editorDoRequest: (words, front) => videoTurnKind(words, front) !== null,
  keptEditChange,
  isNewEditAsk,
  isShowEditorWords,
  isEditorAppWords: (words) => /\b(?:final cut|premiere|resolve)\b/i.test(words),
  isVideoEditorApp,
};

/** The editor that keeps edits is not built yet, so no edit can be opened or changed in it. */
export function laneForRouting(
  lane: EditingLane,
  sayVideoLine: (line: string) => unknown,
): LaneForRouting {
  const languageOf = (words: string) => laneLanguage(words);
  return {
    context: ({ heldSince }) => lane.context({ heldSince }),
    answer: (transcript, hold) => lane.answer(transcript, hold),
    forgo: (hold) => lane.forgo(hold),
    overlapped: (hold) => lane.overlapped(hold),
    turn: (transcript, options) => lane.turn(transcript, options),
    enter: ({ entry, text, scene, turnId }) =>
      lane.enter({
        entry,
        text,
        scene,
        app: scene?.app ?? null,
        language: languageOf(text),
        ...(turnId && { turnId }),
      }),
    revise: async (_runId, words) => ({
      ok: false,
      line: linesFor(languageOf(words)).reviseBlocked(),
    }),
    editorTarget: () => null,
    showInEditor: async () => ({ ok: false }),
    keptInEditor: () => false,
    parkedLine: (words) => lane.parkedLine(languageOf(words)),
    linesOf: (words) => linesFor(languageOf(words)),
    sayVideoLine,
    gates,
  };
}
