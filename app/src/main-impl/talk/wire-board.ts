/**
 * NAME     wire-board: connects the teaching board to the talk turn, the overlays and the input
 * PURPOSE  A lesson that has no room on the screen is drawn on a board that the user can dismiss.
 * SCOPE    The `board` feature.
 */
import { createTeachingBoard, type TeachingBoard } from "#main/moxel/talk/teaching-board/index.ts";
import { platform } from "#main/platform/index.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = ["input", "talk", "tts"] as const;

export function wire(core: Core, { input, talk, tts }: Needs<typeof needs>): TeachingBoard {
  const { fleet, scenes } = core.overlays;
  const board = createTeachingBoard({
    turn: talk.turn,
    clock: core.clock,
    escape: input.escape,
    fillsDisplay: (window, display) => platform().overlay.fillsDisplay(window, display),
    overlayFor: (display) => fleet.overlayForDisplay(display)?.win ?? null,
    send(win, message) {
      if (message.op === "open") fleet.sendOverlayEvent(win, "overlay:board", message);
      else fleet.informOverlay(win, "overlay:board", message);
    },
    armPointerHold: () => core.cards.cardHoldArm(),
    forgetScreenPixels: () => scenes.setTurnFrame(null),
    endLesson(win) {
      talk.cancelTurn();
      tts.speech.hush();
      fleet.tellOverlay(win, "overlay:clear", { keepAct: true });
    },
  });
  talk.parts.contribute({
    boardAfterPlan: board.boardAfterPlan,
    boardSceneFor: board.boardSceneFor,
    closeBoard: () => board.boardClose("new-turn"),
  });
  core.overlays.parts.contribute({ teachingBoard: board });
  core.cards.parts.contribute({ boardHotRects: board.boardHotRects });
  tts.onSpeech(board.boardCap);
  core.onAccountMove("forget", () => board.boardClose("account"));
  return board;
}
