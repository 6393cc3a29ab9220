/**
 * NAME     sources: gives a turn the selected text or the folder that its words refer to
 * PURPOSE  Runs before the model checks, so that an answer to "Which one?" is not read as a request.
 * SCOPE    sourcesStep
 */
import type { Step } from "../turn/routed-turn.ts";
import type { TurnLines } from "../turn/turn-lines.ts";
import type { AskedTurn, SourcesStep } from "../turn/turn-selection.ts";

export interface SourcesStepDeps extends Pick<TurnLines, "stageSelectionUnread"> {
  turnSourcesStep: (turn: AskedTurn) => Promise<SourcesStep>;
  cancelFolderRead: () => void;
}

export function sourcesStep(deps: SourcesStepDeps): Step {
  return async (turn) => {
    const { question, app } = turn;
    const { signal } = question;
    signal.addEventListener("abort", deps.cancelFolderRead);
    const found = await deps
      .turnSourcesStep({ question, app, intent: turn.verdict })
      .finally(() => signal.removeEventListener("abort", deps.cancelFolderRead));
    if (found.declined || turn.isStale()) return { route: "sources", reason: "declined" };

    turn.verdict = found.intent;
    if (found.source) question.given = found.source;
    if (found.makeFrom) turn.makeFrom = found.makeFrom;
    if (found.candidate) turn.candidate = found.candidate;
    deps.stageSelectionUnread(found, app);
    return null;
  };
}
