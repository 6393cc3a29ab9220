/**
 * NAME     board: the teaching board, a sheet under the ink
 * PURPOSE  Carries a lesson for which the screen has no free room.
 * SCOPE    startBoard; boardRect, boardFitArrive, asArrived and onFigure for the painters. Native pixels.
 * NOTES    The main process decides where the board lies. It is told only of closes that it did not request.
 */
import type { BoardMessage } from "#bridge/types/overlay.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";
import { createLog } from "#page/lib/common/log.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { api, sendToMain } from "../bridge.ts";
import { inkScale } from "../coordinates.ts";
import { hasArea } from "../geometry/boxes.ts";
import { pieces } from "../registry.ts";
import { reducedMotion, sceneRoot } from "../page-state.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { nextFrame } from "../scene/timing.ts";
import { createFigure, type Figure, type FitHooks } from "./figure-fit.ts";
import { type Capture, closeButton, drawCopy, drawSheet, type Sheet } from "./sheet.ts";

const log = createLog("moxel-board");

/** The length of the style sheet's fold, and a little more. */
const BOARD_REMOVE_MS = 240;

interface Board {
  readonly sheet: Sheet;
  readonly svg: SVGSVGElement;
  readonly copyGroup: SVGGElement;
  readonly button: HTMLElement | null;
  readonly slot: Box | null;
  readonly capture: Capture | null;
  figure: Figure | null;
}
let board: Board | null = null;

export function startBoard(): void {
  pieces.boardHolds = () => board !== null;
  pieces.boardSceneFaded = () => boardClose("done");
  pieces.boardClose = boardClose;
  api()?.on("overlay:board", (message) => {
    try {
      if (message.op === "open") boardOpen(message);
      else if (message.op === "copy") boardCopy(message.box);
      else if (message.op === "close") boardClose(message.why, { quiet: true });
    } catch (error) {
      log.error(`${message.op} failed`, error);
    }
  });
}

function boardOpen(message: Extract<BoardMessage, { op: "open" }>): void {
  const { rect, view, shot, image } = message;
  if (!hasArea(rect) || !(view.w > 0 && view.h > 0)) return;
  boardClose("reopen", { quiet: true, now: true });
  const k = inkScale(view);
  const close = hasArea(message.close) ? message.close : null;
  const sheet: Sheet = { theme: message.theme === "ink" ? "ink" : "paper", rect, close, view, k };
  const { svg, copyGroup } = drawSheet(sheet);
  svg.classList.add("is-small");
  sceneRoot().before(svg);
  nextFrame(() => nextFrame(() => svg.classList.remove("is-small")));

  const button = close && closeButton(close, k);
  if (button) {
    button.addEventListener("click", () => boardClose("close"));
    sceneRoot().after(button);
  }
  const slot = hasArea(message.copy) ? message.copy : null;
  const capture =
    shot?.startsWith("data:image/") && image.w > 0 && image.h > 0 ? { shot, image } : null;
  board = { sheet, svg, copyGroup, button, slot, capture, figure: null };
}

function boardCopy(box: Box): void {
  if (!board?.slot || !board.capture || !hasArea(box)) return;
  board.copyGroup.replaceChildren(...drawCopy(board.sheet, board.slot, board.capture, box));
}

function boardClose(why: string, { quiet = false, now = false } = {}): void {
  if (!board) return;
  const { svg, button } = board;
  board = null;
  button?.remove();
  if (now || reducedMotion()) svg.remove();
  else {
    svg.classList.add("is-folding");
    setTimeout(() => svg.remove(), BOARD_REMOVE_MS);
  }
  if (!quiet) sendToMain((ov) => ov.boardClosed({ why }));
}

/** Null while no board is open. */
export function boardRect(): Box | null {
  return board?.sheet.rect ?? null;
}

/** Call just before a lesson's beat is queued. It may move the beat, and the figure drawn so far. */
export function boardFitArrive(beat: InkBeat | TextBeat, layer: SceneLayer): FitHooks | null {
  if (!board) return null;
  if (board.figure?.layer !== layer) board.figure = createFigure(layer, board.sheet.rect);
  return board.figure.arrive(beat);
}

/** Returns a shape where the model placed it, which is where the model also expects it to be. */
export function asArrived<Beat extends { kind: string }>(beat: Beat): Beat {
  const coords = beat.kind === "shape" && board?.figure?.arrivedPoints(beat);
  return coords ? { ...beat, coords } : beat;
}

/** Returns a point beat moved along with the figure that it shows. */
export function onFigure<Beat extends Point>(beat: Beat, layer: SceneLayer): Beat {
  const figure = board?.figure;
  return figure?.layer === layer ? { ...beat, ...figure.movedPoint(beat) } : beat;
}
