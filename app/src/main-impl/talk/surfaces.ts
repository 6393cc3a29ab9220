/**
 * NAME     surfaces: connects a talk turn to the status band and the overlay windows
 * PURPOSE  However a turn ends, "thinking" goes away and its scene is free to fade.
 * SCOPE    createTurnSurfaces, for the talk wire
 */
import type { TurnState } from "#main/moxel/talk/turn-state.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";
import type { Tts } from "../tts/contract.ts";

export function createTurnSurfaces(core: Core, { speech: { band } }: Tts, turn: TurnState) {
  const { screen } = core.shell;
  const { fleet, scenes, residentFeed } = core.overlays;

  function holdThinking(): void {
    turn.talkThinkingHold = true;
    band.isVoice = false;
    band.set("thinking");
  }

  function releaseThinkingHold(): void {
    if (turn.talkThinkingHold && !band.isVoice) band.set("idle");
    turn.talkThinkingHold = false;
  }

  /** Any appended scene without `holdForTurn` ends the hold, even an empty one. */
  function endTalkTurnStage(): void {
    if (!turn.ackLive && !turn.stageHeld) return;
    scenes.showOverlayScene({ beats: [], append: true }, { spoken: turn.talkTurnSpoken });
  }

  function caption(text: string, spoken: boolean): void {
    const display =
      scenes.turnSceneDisplay() ?? screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
    const win = fleet.overlayForDisplay(display)?.win ?? fleet.ensureMoxelOverlay();
    if (win && !win.isDestroyed()) fleet.sendOverlayEvent(win, "overlay:caption", { text, spoken });
  }

  function clearOverlays(how: { keepAct: boolean }): void {
    fleet.forEachMoxelOverlay((win) => attempt(() => fleet.tellOverlay(win, "overlay:clear", how)));
  }

  function endUnanswered(why: "stopped" | "failed"): void {
    attempt(() => core.send("moxel:talk:answer:done", {}));
    attempt(() => residentFeed.turn(why === "failed" ? "error" : "done", { src: "chord" }));
    attempt(releaseThinkingHold);
    attempt(endTalkTurnStage);
    core.turnLog.end("stopped");
  }

  return {
    holdThinking,
    releaseThinkingHold,
    endTalkTurnStage,
    caption,
    clearOverlays,
    endUnanswered,
  };
}
