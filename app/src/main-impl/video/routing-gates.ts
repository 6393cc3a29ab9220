/**
 * NAME     routing-gates: the editing lane as the routing of turns sees it
 */
import { linesFor } from "#main/editing/cards/index.ts";
import type { EditingLane } from "#main/editing/lane/index.ts";
import { answerFor, answerTo } from "#main/editing/lane/spoken-turns/answers.ts";
import { KNOWN_IDS } from "#main/jobs/editor-app.ts";
import { isStopDuringRun } from "#main/moxel/gates/after-stop/index.ts";
import { laneLanguage } from "#main/moxel/routing/talk-intent/hindi/words.ts";
import type { EditingLane as LaneForRouting } from "./turns/lane.ts";

export function laneForRouting(
  lane: EditingLane,
  sayVideoLine: (line: string) => unknown,
  /** The ids of the runs that drive the input now. */
  liveRuns: () => readonly string[],
): LaneForRouting {
  const languageOf = (words: string) => laneLanguage(words);
  const typedChange: LaneForRouting["typedChange"] = (words, scene) => {
    const finalCutFront = scene !== null && KNOWN_IDS.finalcut.includes(scene.app);
    const front = (finalCutFront && (scene.docTitle || scene.windowTitle)) || null;
    return lane.typedChange(words, { front, finalCutFront, scene, language: languageOf(words) });
  };
  return {
    ...lane,
    answer: (transcript, hold) =>
      lane.answer(transcript, { ...hold, language: languageOf(transcript) }),
    turn: (transcript, options) =>
      lane.turn(transcript, {
        ...options,
        language: languageOf(transcript),
        inputRuns: liveRuns(),
      }),
    typedCommand: (words, over) =>
      lane.typedCommand(words, {
        ...over,
        mustName: liveRuns().length > 0,
        language: languageOf(words),
      }),
    // A change could not be made while a run holds the input.
    typedChange: async (words, scene) =>
      liveRuns().length > 0 ? { handled: false } : typedChange(words, scene),
    async enter({ entry, text, scene, turnId }) {
      const app = scene?.app ?? null;
      if (entry === "typed") {
        const change = await typedChange(text, scene);
        if (change.handled) return change;
      }
      const language = languageOf(text);
      return lane.enter({ entry, text, scene, app, language, ...(turnId && { turnId }) });
    },
    revise: (runId, words, { via }) =>
      lane.revise(runId, words, { via, language: languageOf(words) }),
    linesOf: (words) => linesFor(languageOf(words)),
    sayVideoLine,
    answerIn(words, asked, options) {
      // A stop is for what drives the input, and answers no question.
      if (!options.named && liveRuns().length > 0 && isStopDuringRun(words)) return null;
      // Another question may have been heard since, and the words may answer that one.
      const heard = lane.questions().filter((question) => question.heard);
      const answers = [
        answerFor(asked, words, options),
        ...heard.map((question) => answerTo(question, words, options)),
      ];
      return answers.find((answer) => answer !== null) ?? null;
    },
  };
}
