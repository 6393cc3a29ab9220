/**
 * NAME     turns: connects video editing to what the user says and types
 * SCOPE    createVideoForRouting: the step of spoken turns, and the answers to what routing asks
 */
import type { TypedReply, VideoRequests } from "#main/moxel/routing/neighbours.ts";
import type { Step } from "#main/moxel/routing/turn/routed-turn.ts";
import { attempt } from "#main/shared/errors.ts";
import { isVideoEditorApp } from "#main/shared/video-request/apps.ts";
import { openEdit } from "./open-edit.ts";
import { createVideoTurns, type VideoTurns } from "./video-turns.ts";
import { createVideoStep, type VideoStepDeps } from "./step.ts";

export interface VideoForRouting {
  step: Step;
  requests: VideoRequests;
  turns: VideoTurns;
}

export function createVideoForRouting(
  deps: VideoStepDeps & { now: () => number },
): VideoForRouting {
  const { editing, studio, peekScene } = deps;
  const turns = createVideoTurns(deps);
  const isLive = (): boolean =>
    (attempt(() => editing.context({ front: null, heldSince: deps.now() }).live.length) ?? 0) > 0;

  function edit(words: string, turnId: string): TypedReply {
    const told = turns.toVideoTeam(words, { entry: "typed", scene: peekScene(), turnId });
    return told === null
      ? { line: editing.linesOf(words).typed, card: true }
      : { line: told, card: false };
  }

  return {
    turns,
    step: createVideoStep(deps, turns),
    requests: {
      isLive,
      asks: (words, app) => turns.isVideoTurn(words, { app }),
      isAsking: (heldSince) => editing.context({ front: null, heldSince }).pending !== null,

      mayBeMeant(task, app) {
        // No task acts in the Studio. One that undoes or deletes "that" would do so in the app behind it.
        if (attempt(() => studio.inFront()) && !deps.openPermit(task, "")?.app) return true;
        // In its editor, "delete that" may mean the edit in hand. In other apps, one can wait for days.
        return (app === "" || isVideoEditorApp(app)) && isLive();
      },

      takeTask(readings, { question, app, scene }) {
        if (!readings.some((words) => turns.isVideoTask(words, { app }))) return null;
        turns.toVideoTeam(question.words, { scene, turnId: question.id });
        return "video-team";
      },

      async typedCommand(words, app) {
        const elsewhere = turns.isElsewhere(app);
        const planInStudio = studio.inFront({ typed: true })?.mode === "plan";
        const { handled, line = "" } = await editing.typedCommand(words, {
          elsewhere,
          planInStudio,
        });
        return handled ? { line, card: false } : null; // without a line, the lane says what it did
      },

      async typedRequest(words, { app, isLeft = false, turnId }) {
        const opened = await openEdit(words, deps);
        if (opened !== null) return { line: opened, card: true };
        const isOverStudio = !isLeft && studio.inFront({ typed: true }) !== null;
        if (isOverStudio && turns.isVideoTurn(words, { studioFront: true }))
          return edit(words, turnId);
        const change = await editing.typedChange(words, peekScene());
        if (change.handled) {
          const done = change.ok ? editing.linesOf(words).typed : "";
          return { line: change.line ?? done, card: true };
        }
        return turns.isVideoTurn(words, { app, isTyped: true }) ? edit(words, turnId) : null;
      },

      typedTask(words, { app, turnId }) {
        const isEdit =
          turns.keptEditFor(words, { app }) !== null || turns.isVideoTask(words, { app });
        return isEdit ? edit(words, turnId) : null;
      },
    },
  };
}
